import { observable } from "#platform/state/observable.ts";
import type { RightDockOpenRequest, RightDockTab } from "#platform/windows/dock-request.ts";

type DockTab = Exclude<RightDockTab, "code">;
type IdeSubTab = "code" | "plans_reviews" | "diffs";

/** What the right dock shows, as long as this window stands. */
export interface DockState {
  tab: DockTab;
  ideSubTab: IdeSubTab;
  platformId: string | null;
  /** How platform and browser share the dock. */
  splitMode: "off" | "side_by_side" | "stacked";
  /** Each further one asks the atlas for its view of the four plans. */
  fourPlansRequests: number;
}

export const dockState = observable<DockState>({
  tab: "screen",
  ideSubTab: "code",
  platformId: null,
  splitMode: "off",
  fourPlansRequests: 0,
});

export interface DockAnswer {
  dock: DockState;
  /** How wide a closed dock opens. */
  opensAs: "compact" | "expanded";
}

const wideTabs: readonly DockTab[] = ["mission", "system", "checkpoints", "xray", "settings", "bridge", "atlas", "plans", "reviews"];
const narrowTabs: readonly DockTab[] = ["vault", "memory", "log"];
const ideSubTabs: readonly IdeSubTab[] = ["code", "plans_reviews", "diffs"];

/** What a request makes of the dock; null when it is meant for somebody else. */
export function answerDockRequest(dock: DockState, detail: RightDockOpenRequest): DockAnswer | null {
  const request = typeof detail === "object" && detail !== null ? detail : { tab: detail };
  // These are for the avatar on its stage.
  if ((request.tab as string) === "face" || (request.tab as string) === "orb" || "stageViewMode" in request) return null;
  const { tab } = request;

  if (tab === "vyra_ide" || tab === "code") {
    const ideSubTab = ideSubTabs.find((name) => name === request.subTab) ?? dock.ideSubTab;
    return { dock: { ...dock, tab: "vyra_ide", ideSubTab }, opensAs: "expanded" };
  }
  const wide = wideTabs.find((name) => name === tab);
  if (wide) {
    const asksForPlans = wide === "atlas" && request.openFourPlans === true;
    return { dock: { ...dock, tab: wide, fourPlansRequests: dock.fourPlansRequests + Number(asksForPlans) }, opensAs: "expanded" };
  }
  const narrow = narrowTabs.find((name) => name === tab);
  if (narrow) return { dock: { ...dock, tab: narrow }, opensAs: "compact" };

  const splitMode = request.forceSplit && dock.splitMode === "off" ? "side_by_side" : dock.splitMode;
  if (tab === "platform") {
    const platformId = request.platformId ? String(request.platformId) : dock.platformId;
    const endsSplit = !request.forceSplit && request.splitMode === "off";
    return { dock: { ...dock, tab, platformId, splitMode: endsSplit ? "off" : splitMode }, opensAs: "expanded" };
  }
  if (request.preferSplitIfPlatformActive && dock.tab === "platform") return { dock: { ...dock, splitMode }, opensAs: "expanded" };
  return { dock: { ...dock, tab: "screen" }, opensAs: "compact" };
}
