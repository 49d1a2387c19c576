import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { observable } from "#platform/state/observable.ts";
import { sidebarAfterDrag, sidebarBounds } from "./pane-sizes.ts";

/** Where the dock is. It stays mounted in all of them, so that its pages go on. */
export type DockMode = "closed" | "compact" | "expanded" | "fullscreen" | "inline_chat";

export interface FrameLayout {
  dockMode: DockMode;
  /** The dock stands between sidebar and chat. */
  isPaneSwapped: boolean;
  isSidebarCollapsed: boolean;
  sidebarWidth: number;
  /** Of the compact dock, once the owner has dragged it. */
  dockWidth: number | null;
  inlineDockHeight: number | null;
  /** On phones and tablets the whole sidebar slides over the chat. */
  isSidebarSheetOpen: boolean;
}

const keys = {
  isPaneSwapped: "daravor_pane_swapped_v1",
  isSidebarCollapsed: "daravor_sidebar_collapsed",
  sidebarWidth: "daravor_sidebar_width",
  dockWidth: "daravor_browser_drawer_width_v1",
  inlineDockHeight: "daravor_inline_chat_browser_height_v1",
} as const;

const layout = observable<FrameLayout>({
  dockMode: "closed",
  isPaneSwapped: keyValueStore.read(keys.isPaneSwapped) === "true",
  isSidebarCollapsed: keyValueStore.read(keys.isSidebarCollapsed) === "true",
  sidebarWidth: readSize(keys.sidebarWidth) ?? sidebarBounds.start,
  dockWidth: readSize(keys.dockWidth),
  inlineDockHeight: readSize(keys.inlineDockHeight),
  isSidebarSheetOpen: false,
});

/** The panes of this window. What the owner dragged or chose is kept for the next start. */
export const frameLayout = {
  getState: layout.getState,
  subscribe: layout.subscribe,

  setDockMode(dockMode: DockMode): void {
    layout.update((current) => ({ ...current, dockMode }));
  },

  setPaneSwapped(isPaneSwapped: boolean): void {
    keep({ isPaneSwapped });
  },

  setSidebarCollapsed(isSidebarCollapsed: boolean): void {
    keep({ isSidebarCollapsed });
  },

  openSidebarSheet(): void {
    layout.update((current) => ({ ...current, isSidebarSheetOpen: true }));
  },

  closeSidebarSheet(): void {
    layout.update((current) => ({ ...current, isSidebarSheetOpen: false }));
  },

  dragSidebarTo(x: number): void {
    const { isCollapsed, width } = sidebarAfterDrag(x);
    keep(width === undefined ? { isSidebarCollapsed: isCollapsed } : { isSidebarCollapsed: isCollapsed, sidebarWidth: width });
  },

  /** An expanded dock that is dragged takes the width it is given, and so is a compact one. */
  setDockWidth(dockWidth: number): void {
    keep({ dockWidth });
    frameLayout.setDockMode("compact");
  },

  setInlineDockHeight(inlineDockHeight: number): void {
    keep({ inlineDockHeight });
  },
};

function keep(change: Partial<Pick<FrameLayout, keyof typeof keys>>): void {
  layout.update((current) => ({ ...current, ...change }));
  for (const [name, value] of Object.entries(change)) keyValueStore.write(keys[name as keyof typeof keys], String(value));
}

function readSize(key: string): number | null {
  const size = Number.parseInt(keyValueStore.read(key) ?? "", 10);
  return Number.isFinite(size) && size > 0 ? size : null;
}
