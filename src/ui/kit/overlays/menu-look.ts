export const menuLook =
  "animate-float overflow-y-auto rounded-control border border-line-strong bg-raised p-1 shadow-menu outline-none";

export const menuItemLook =
  "flex min-h-control items-center gap-2 rounded-inner px-2 outline-none select-none data-highlighted:bg-strong/8 data-disabled:opacity-40";
