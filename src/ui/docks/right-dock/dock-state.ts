import { observable } from "#platform/state/observable.ts";
import type { RightDockTab } from "#platform/windows/dock-request.ts";

export type DockTab = Exclude<RightDockTab, "code">;

/** What the right dock shows, as long as this window stands. */
export interface DockState {
  tab: DockTab;
  ideSubTab: "map" | "code" | "diffs" | "release" | "plans_reviews";
  /** Each further one asks the atlas for its view of the four plans. */
  fourPlansRequests: number;
  /** The coding program of the tab "platform"; "" for whichever is there. */
  platformId: string;
  /** The browser stands beside that program. */
  isSplit: boolean;
}

export const dockState = observable<DockState>({
  tab: "screen",
  ideSubTab: "map",
  fourPlansRequests: 0,
  platformId: "",
  isSplit: false,
});
