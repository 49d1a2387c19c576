import type { RightDockOpenRequest, RightDockTab } from "#platform/windows/dock-request.ts";
import { isDockTab } from "./dock-panels.ts";
import type { DockState, DockTab } from "./dock-state.ts";

type Rule = (request: Exclude<RightDockOpenRequest, RightDockTab>, dock: DockState) => Partial<DockState>;

const otherNames: Partial<Record<string, DockTab>> = { code: "vyra_ide" };
const ideSubTabs: readonly DockState["ideSubTab"][] = ["code", "plans_reviews", "diffs"];

/** What a request changes in the dock beyond the tab, for the tabs that read more of it than their name. */
const rules: { [Tab in DockTab]?: Rule } = {
  vyra_ide: ({ subTab }, dock) => ({ ideSubTab: ideSubTabs.find((name) => name === subTab) ?? dock.ideSubTab }),
  platform: ({ platformId, forceSplit, splitMode }, dock) => ({
    platformId: platformId ? String(platformId) : dock.platformId,
    isSplit: forceSplit === true || (dock.isSplit && splitMode !== "off"),
  }),
  atlas: ({ openFourPlans }, dock) => ({ fourPlansRequests: dock.fourPlansRequests + Number(openFourPlans === true) }),
};

/** What a request makes of the dock; null when it is meant for somebody else. */
export function answerDockRequest(dock: DockState, detail: RightDockOpenRequest): DockState | null {
  const request = typeof detail === "object" && detail !== null ? detail : { tab: detail };
  // These are for the avatar on its stage.
  if ((request.tab as string) === "face" || (request.tab as string) === "orb" || "stageViewMode" in request) return null;

  const name = otherNames[String(request.tab)] ?? request.tab;
  const tab = isDockTab(name) ? name : "screen";
  const { preferSplitIfPlatformActive, forceSplit } = request as { preferSplitIfPlatformActive?: boolean; forceSplit?: boolean };
  if (tab === "screen" && dock.tab === "platform" && preferSplitIfPlatformActive) return { ...dock, isSplit: dock.isSplit || forceSplit === true };
  return { ...dock, tab, ...rules[tab]?.(request, dock) };
}
