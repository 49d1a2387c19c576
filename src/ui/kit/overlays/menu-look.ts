export const menuLook =
  "animate-float overflow-y-auto rounded-control border border-line-strong bg-raised p-1 shadow-menu outline-none";

/** Of a menu that opens from a button or a place; one that belongs to a field is as wide as the field. */
export const freeMenuLook = `${menuLook} max-h-(--radix-popper-available-height) max-w-80 min-w-44`;

export const menuItemLook =
  "flex min-h-control items-center gap-2 rounded-inner px-2 outline-none select-none data-highlighted:bg-strong/8 data-disabled:opacity-40";
