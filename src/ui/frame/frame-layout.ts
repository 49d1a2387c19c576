import { observable } from "#platform/state/observable.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { botOfWindow } from "#platform/windows/main-window.ts";
import { getViewport } from "../kit/hooks/use-viewport.ts";
import { clamp, sidebarWidths } from "./pane-sizes.ts";

/** Where the dock stands beside or above the chat; "expanded" is the wide one. */
export type DockPlace = "compact" | "expanded" | "inline_chat";
export type DockMode = "closed" | DockPlace | "fullscreen";

/** On a phone one of these fills the window. "cockpit": what the computer does that works for it. */
export type PhoneTab = "chat" | "map" | "bots" | "system" | "cockpit";

export interface FrameLayout {
  /** The window of one bot has none. */
  hasSidebar: boolean;
  dockMode: DockMode;
  /** Where the dock opens, and where it returns to from over the chat. */
  dockPlace: DockPlace;
  /** The dock stands between sidebar and chat. */
  isPaneSwapped: boolean;
  isSidebarCollapsed: boolean;
  sidebarWidth: number;
  /** Of the compact dock, once the owner has dragged it. */
  dockWidth: number | null;
  inlineDockHeight: number | null;
  /** On phones and tablets the whole sidebar slides over the chat. */
  isSidebarSheetOpen: boolean;
  phoneTab: PhoneTab;
  isProjectsScreenOpen: boolean;
}

const keys = {
  isPaneSwapped: "daravor_pane_swapped_v1",
  isSidebarCollapsed: "daravor_sidebar_collapsed",
  sidebarWidth: "daravor_sidebar_width",
  dockWidth: "daravor_browser_drawer_width_v1",
  inlineDockHeight: "daravor_inline_chat_browser_height_v1",
} as const;

const windowBot = botOfWindow();

const layout = observable<FrameLayout>({
  hasSidebar: windowBot === null,
  dockMode: "closed",
  dockPlace: "compact",
  isPaneSwapped: keyValueStore.read(keyOf("isPaneSwapped")) === "true",
  isSidebarCollapsed: keyValueStore.read(keyOf("isSidebarCollapsed")) === "true",
  sidebarWidth: readSize("sidebarWidth") ?? sidebarWidths.start,
  dockWidth: readSize("dockWidth"),
  inlineDockHeight: readSize("inlineDockHeight"),
  isSidebarSheetOpen: false,
  phoneTab: "chat",
  isProjectsScreenOpen: false,
});

/** The panes of this window. What the owner dragged or chose is kept for the next start. */
export const frameLayout = {
  getState: layout.getState,
  subscribe: layout.subscribe,

  setDockMode(dockMode: DockMode): void {
    const isPlace = dockMode !== "closed" && dockMode !== "fullscreen";
    layout.update((current) => ({ ...current, dockMode, dockPlace: isPlace ? dockMode : current.dockPlace }));
  },

  /** Opens the dock where it stood last, and takes it back there from over the chat. */
  openDock(): void {
    frameLayout.setDockMode(layout.getState().dockPlace);
  },

  closeDock(): void {
    frameLayout.setDockMode("closed");
  },

  setPaneSwapped(isPaneSwapped: boolean): void {
    keep({ isPaneSwapped });
  },

  setSidebarCollapsed(isSidebarCollapsed: boolean): void {
    keep({ isSidebarCollapsed });
  },

  /** Unfolds it, or lets it slide over the chat where there is little room. */
  openSidebar(): void {
    if (getViewport() === "desktop") keep({ isSidebarCollapsed: false });
    else layout.update((current) => ({ ...current, isSidebarSheetOpen: true }));
  },

  closeSidebarSheet(): void {
    layout.update((current) => ({ ...current, isSidebarSheetOpen: false }));
  },

  showProjects(isProjectsScreenOpen: boolean): void {
    layout.update((current) => ({ ...current, isProjectsScreenOpen }));
  },

  showPhoneTab(phoneTab: PhoneTab): void {
    layout.update((current) => ({ ...current, phoneTab }));
  },

  /** Takes away what lies over the chat: else a chat that is chosen would open unseen. */
  uncoverChat(): void {
    layout.update((current) => ({
      ...current,
      phoneTab: "chat",
      isSidebarSheetOpen: false,
      dockMode: current.dockMode === "fullscreen" ? current.dockPlace : current.dockMode,
    }));
  },

  dragSidebarTo(x: number): void {
    if (x < sidebarWidths.railBelow) keep({ isSidebarCollapsed: true });
    else keep({ isSidebarCollapsed: false, sidebarWidth: clamp(x, sidebarWidths.min, sidebarWidths.max) });
  },

  /** Dragging the wide dock makes it one of the width it is given. */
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
  for (const [name, value] of Object.entries(change)) keyValueStore.write(keyOf(name as keyof typeof keys), String(value));
}

/** Each bot's window has sizes of its own. */
function keyOf(name: keyof typeof keys): string {
  return windowBot === null ? keys[name] : `daravor_popout_${windowBot}_${name}`;
}

function readSize(name: keyof typeof keys): number | null {
  const size = Number.parseInt(keyValueStore.read(keyOf(name)) ?? "", 10);
  return size > 0 ? size : null;
}
