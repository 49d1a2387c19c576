import type { RightDockOpenRequest, RightDockTab } from "#platform/windows/dock-request.ts";
import { isDockTab } from "./dock-panels.ts";
import type { DockState, DockTab } from "./dock-state.ts";

type Rule = (request: Exclude<RightDockOpenRequest, RightDockTab>, dock: DockState) => Partial<DockState>;

const ideSubTabs: readonly DockState["ideSubTab"][] = ["code", "plans_reviews", "diffs"];

/** What a request changes in the dock beyond the tab, for the tabs that read more of it than their name. */
const rules: { [Tab in DockTab]?: Rule } = {
  screen: (request, dock) => {
    const leavesPlatform = !request.preferSplitIfPlatformActive || dock.tab !== "platform";
    return leavesPlatform ? {} : { tab: "platform", splitMode: splitAsAsked(request, dock) };
  },
  vyra_ide: ({ subTab }, dock) => ({ ideSubTab: ideSubTabs.find((name) => name === subTab) ?? dock.ideSubTab }),
  atlas: ({ openFourPlans }, dock) => ({ fourPlansRequests: dock.fourPlansRequests + Number(openFourPlans === true) }),
  platform: (request, dock) => ({
    platformId: request.platformId ? String(request.platformId) : dock.platformId,
    splitMode: !request.forceSplit && request.splitMode === "off" ? "off" : splitAsAsked(request, dock),
  }),
};

/** What a request makes of the dock; null when it is meant for somebody else. */
export function answerDockRequest(dock: DockState, detail: RightDockOpenRequest): DockState | null {
  const request = typeof detail === "object" && detail !== null ? detail : { tab: detail };
  // These are for the avatar on its stage.
  if ((request.tab as string) === "face" || (request.tab as string) === "orb" || "stageViewMode" in request) return null;

  const name = request.tab === "code" ? "vyra_ide" : request.tab;
  const tab = isDockTab(name) ? name : "screen";
  return { ...dock, tab, ...rules[tab]?.(request, dock) };
}

function splitAsAsked({ forceSplit }: { forceSplit?: boolean }, { splitMode }: DockState): DockState["splitMode"] {
  return forceSplit && splitMode === "off" ? "side_by_side" : splitMode;
}
