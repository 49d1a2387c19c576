/*
 * Turns entries of the browser's activity log into lessons about a site. Clicks, typing and
 * scrolling are recorded as steps of a possible route; an entry that confirms success tries to
 * promote that route, publishes a waiting addon candidate and may stage a healed click. A blocked
 * or failed entry marks the route as failed and drops the candidate. The label of the last
 * recorded step is kept on the agent and its host in the closure, and the two have to be set
 * together.
 */
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { publishPendingAddonCandidate } from "#knowledge/hive/addon-candidate.ts";
import { stageSelfHealedTrigger } from "#knowledge/playbooks/playbook-healing.ts";
import { markRouteFailureForLearning, markRoutePlaybooksFailed } from "#knowledge/playbooks/playbook-outcomes.ts";
import { promoteRouteCandidate, recordRouteCandidateStep } from "#knowledge/playbooks/route-candidates.ts";
import { recordSiteLearningRun } from "#knowledge/skills/site-learning.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { routeOf } from "../navigation-guards/page-route.ts";
import { publishLearned } from "./publish-learned.ts";
import type { LearningMethods } from "./session-memory-contract.ts";

const recordedSteps = new Set(["click", "type", "scroll"]);
const confirmingSteps = new Set([
  "jobber_full_account_backup", "harvest_structured_web_data", "db_upsert_record", "page_blueprint_confirmed", "download_confirmed",
]);
const confirmingWords = phrasePattern(
  "saved", "harvested", "exported", "download_started", "toast_confirmed", "popover chain completed",
);
/** What they save is the owner's, and no work in the page. */
const storingSteps = new Set(["save_memory", "save_vault"]);

/** What the log tells of a page, for the store of learned workflows. */
export function makeActivityLessons(agent: DockedBrowserAgent): Pick<LearningMethods, "learnFromActivity"> {
  // The host on which the agent's current label was noted. It must be declared above the return:
  // the functions below are hoisted, but a let down there would never be initialised.
  let labelHost = "";

  return {
    learnFromActivity({ actionType, summary, url, status }) {
      if (!url) return;
      const host = routeOf(url)?.host ?? "";
      const type = actionType.toLowerCase();
      try {
        if (status === "blocked" || status === "failed") {
          agent.pendingAddonCandidatesByDomain.delete(host);
          markRoutePlaybooksFailed(url);
          markRouteFailureForLearning(url);
        }
        if (status !== "completed") return;
        // Recorded before the check for success, so a click whose own summary confirms the work is
        // already noted when the route is promoted.
        if (recordedSteps.has(type)) recordStep(type, summary, url, host);
        const saysSo = !storingSteps.has(type) && confirmingWords.test(ownWordsOf(summary));
        if (confirmingSteps.has(type) || saysSo) confirmWorkflow(summary, url, host);
      } catch {
        // The step is done and in the log, whatever is learned from it.
      }
    },
  };

  /** A page proves nothing by its title, nor by a button that it calls "Saved". */
  function ownWordsOf(summary: string): string {
    // The title goes first, while the summary still holds it unchanged; it may contain quotes
    // itself. After that, a summary like: Clicked "Saved" keeps just its first word, which
    // confirms nothing.
    return summary.replaceAll(agent.currentTitle, "").replace(/"[^"]*"/g, "");
  }

  function recordStep(action: string, summary: string, url: string, host: string): void {
    // The first quoted text of 2 to 60 characters becomes the label. Without one, the start of the
    // summary takes its place.
    const exactText = /"([^"]{2,60})"/.exec(summary)?.[1];
    agent.__lastRecoveredClickLabel = exactText ?? summary.slice(0, 60);
    labelHost = host;
    recordRouteCandidateStep({
      url, action, cssSelector: action, exactText,
      intentSummary: `${action}: ${summary.slice(0, 90)}`, description: summary.slice(0, 140),
    });
  }

  function confirmWorkflow(summary: string, url: string, host: string): void {
    // A toast goes before a download when the summary names both. With neither word, the signal is
    // an extracted table.
    const signal = /toast/i.test(summary) ? "toast_confirmed" : /download/i.test(summary) ? "download_started" : "table_extracted";
    // This may give nothing. The addon candidate and the label are dealt with all the same.
    const playbook = promoteRouteCandidate(url, signal);
    if (playbook) {
      publishLearned(playbook, signal, url);
      // Nobody waits for this, so the try around the caller can't catch a later rejection. It is
      // swallowed here instead.
      recordSiteLearningRun({
        rawUrl: url,
        pageTitle: agent.currentTitle,
        intentCategory: playbook.intentCategory || "verified_workflow",
        intentSummary: playbook.intentSummary || hideSpokenSecrets(agent.lastUserPromptText) || "Verified browser workflow",
        executedSteps: playbook.stepsJson,
        confirmationSignal: signal,
        observedUrlAfter: url,
      }).catch(() => {});
    }

    const candidate = agent.pendingAddonCandidatesByDomain.get(host);
    if (candidate) {
      // Removed before it is published, so that a second confirmation doesn't publish it again
      // while the first is still under way.
      agent.pendingAddonCandidatesByDomain.delete(host);
      const proof = { verifiedAt: new Date().toISOString(), httpStatus: 200, domProgressed: true, confirmationSignal: signal };
      publishPendingAddonCandidate(candidate, { ...proof, observedUrlAfter: url }).catch(() => {});
    }

    const label = agent.__lastRecoveredClickLabel.trim();
    // What was clicked on one site opens nothing on another.
    if (!label || labelHost !== host || agent.isWebviewChallengeScreen()) return;
    const { promoted, healedMacro } = stageSelfHealedTrigger({
      rawUrl: url,
      repairedStep: { action: "click", exactText: label, ariaName: label, description: `Self-healed Stage-1 trigger "${label}"` },
      confirmationSignal: signal,
      pageTitle: agent.currentTitle,
      summaryText: summary,
    });
    if (promoted && healedMacro) publishLearned(healedMacro, signal, url);
  }
}
