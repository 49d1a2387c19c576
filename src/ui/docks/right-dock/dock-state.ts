import { observable } from "#platform/state/observable.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import type { RightDockTab } from "#platform/windows/dock-request.ts";

/** Of the dock, beside a coding program. */
export const browserShares = { least: 0.25, most: 0.78 };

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
  /** How much of the dock it takes there. */
  browserShare: number;
}

const shareKey = "daravor_ide_browser_split_ratio_v1";

export const dockState = observable<DockState>({
  tab: "screen",
  ideSubTab: "map",
  fourPlansRequests: 0,
  platformId: "",
  isSplit: false,
  browserShare: boundedShare(Number(keyValueStore.read(shareKey)) || 0.5),
});

export function setBrowserShare(share: number): void {
  const browserShare = boundedShare(share);
  dockState.update((dock) => ({ ...dock, browserShare }));
  keyValueStore.write(shareKey, String(browserShare));
}

function boundedShare(share: number): number {
  return Math.min(browserShares.most, Math.max(browserShares.least, Math.round(share * 1000) / 1000));
}
