/*
 * Turns one finished click or entry into what is kept of a site. A step passes the check for
 * walls, gets a label fit to keep, and is recorded as part of a route; only a labelled step goes
 * on to the sub-tabs, the missed trigger and the learned way. What is thrown on the way is
 * swallowed, so learning can't make the step itself fail.
 */
import { aimToKeep } from "#knowledge/playbooks/impersonal-words.ts";
import { captureSubTabCandidate, keepStepsApart, recordRouteCandidateStep } from "#knowledge/playbooks/route-candidates.ts";
import { isAuthOrChallengeWall } from "#knowledge/sites/auth-wall.ts";
import { namePlaceholder } from "#knowledge/sites/learned-text.ts";
import { parseSiteUrl } from "#knowledge/sites/site-address.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf } from "#projects/hub/project-records.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import type { LearningMethods, PressedStep } from "../session-memory-contract.ts";
import { followLearnedWay } from "./learned-way.ts";

/** What the agent's own clicks and entries teach of a site. */
export function makeStepLessons(agent: DockedBrowserAgent): Pick<LearningMethods, "learnFromStep"> {
  return {
    learnFromStep(step) {
      const { tool, key, urlBefore: url, urlAfter, wasShown } = step;
      try {
        if (agent.isWebviewChallengeScreen() || isAuthOrChallengeWall({ url })) return;
        // Only a click has its label reworked, with the prompt and the company names at hand;
        // other tools keep theirs as it is.
        const aim = tool === "click" ? aimToKeep(step.label, url, urlAfter, agent.lastUserPromptText, projectHub.getState().projects.map(companyNameOf)) : { exactText: step.label };
        const label = aim.exactText;
        keepStepsApart(agent.taskMemory);
        // An entry that ends with a key becomes two steps. The first stays on the old address,
        // since the move to urlAfter belongs to the key press recorded next.
        if (tool !== "press_key") recordRouteCandidateStep({ url, urlAfter: key ? url : urlAfter, wasShown, action: tool, ...aim, description: `${tool} "${label}"` });
        if (key) recordRouteCandidateStep({ url, urlAfter, wasShown, action: "press_key", key });
        if (!label) return;
        if (label !== namePlaceholder && isSubTab(step)) captureSubTabCandidate({ tabLabel: label, rawUrl: url });
        if (label !== namePlaceholder) noteRecovery(label, url);
        followLearnedWay(agent, { ...step, label });
      } catch {
        // The step is done, whatever is learned from it.
      }
    },
  };

  function isSubTab({ tool, label, urlBefore, urlAfter }: PressedStep): boolean {
    // Path patterns are compared, not whole addresses, so a click that changes only the query can
    // still count as a sub-tab.
    const [before, now] = [urlBefore, urlAfter].map((address) => parseSiteUrl(address).urlPathPattern);
    return tool === "click" && before === now && agent.currentActiveSubTabs.includes(label);
  }

  function noteRecovery(label: string, url: string): void {
    // The first label that works on the address of the miss is kept; later ones don't replace it.
    const { missedTrigger } = agent.taskMemory;
    if (missedTrigger?.url === url && !missedTrigger.recoveredBy) agent.taskMemory.missedTrigger = { url, recoveredBy: label };
  }
}
