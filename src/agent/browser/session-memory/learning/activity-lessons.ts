import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { publishPendingAddonCandidate } from "#knowledge/hive/addon-candidate.ts";
import { stageSelfHealedTrigger } from "#knowledge/playbooks/playbook-healing.ts";
import { markRouteFailureForLearning, markRoutePlaybooksFailed } from "#knowledge/playbooks/playbook-outcomes.ts";
import { promoteRouteCandidate } from "#knowledge/playbooks/route-candidates.ts";
import { isAuthOrChallengeWall } from "#knowledge/sites/auth-wall.ts";
import { parseSiteUrl } from "#knowledge/sites/site-address.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { routeOf } from "../../navigation-guards/page-route.ts";
import type { LearningMethods } from "../session-memory-contract.ts";
import { keepDataCall } from "./data-calls.ts";
import { publishLearned } from "./publish-learned.ts";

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
  return {
    learnFromActivity({ actionType, summary, url, status }) {
      if (!url) return;
      const host = routeOf(url)?.host ?? "";
      const type = actionType.toLowerCase();
      try {
        // What a rule refuses, or another tool can't do, is no fault of the page.
        if (status === "failed" && Object.hasOwn(browserToolFacts, type)) {
          agent.pendingAddonCandidatesByDomain.delete(host);
          noteFailure(url);
        }
        const saysSo = !storingSteps.has(type) && confirmingWords.test(ownWordsOf(summary));
        if (status === "completed" && (confirmingSteps.has(type) || saysSo)) confirmWorkflow(summary, url, host);
      } catch {
        // The step is done and in the log, whatever is learned from it.
      }
    },
  };

  /** Once a task: models try again what has failed, and two failures hide all that is known of the page. */
  function noteFailure(url: string): void {
    const { domain, urlPathPattern } = parseSiteUrl(url);
    const { failedPages } = agent.taskMemory;
    if (failedPages.has(domain + urlPathPattern)) return;
    failedPages.add(domain + urlPathPattern);
    markRoutePlaybooksFailed(url);
    markRouteFailureForLearning(url);
  }

  /** A page proves nothing by its title, nor by a button that it calls "Saved". */
  function ownWordsOf(summary: string): string {
    return summary.replaceAll(agent.currentTitle, "").replace(/"[^"]*"/g, "");
  }

  function confirmWorkflow(summary: string, url: string, host: string): void {
    const pageTitle = agent.currentTitle;
    if (agent.isWebviewChallengeScreen() || isAuthOrChallengeWall({ url, pageTitle })) return;
    const signal = /toast/i.test(summary) ? "toast_confirmed" : /download/i.test(summary) ? "download_started" : "table_extracted";
    const playbook = promoteRouteCandidate(url, signal);
    if (playbook) publishLearned(playbook, signal, url);
    agent.taskMemory.lastProof = { url, pageTitle, signal };
    keepDataCall(agent, url).catch(() => {});

    const candidate = agent.pendingAddonCandidatesByDomain.get(host);
    if (candidate) {
      agent.pendingAddonCandidatesByDomain.delete(host);
      const proof = { verifiedAt: new Date().toISOString(), httpStatus: 200, domProgressed: true, confirmationSignal: signal };
      publishPendingAddonCandidate(candidate, { ...proof, observedUrlAfter: url }).catch(() => {});
    }
    repairTrigger(signal, summary);
  }

  function repairTrigger(confirmationSignal: string, summaryText: string): void {
    const { url: rawUrl = "", recoveredBy: label = "" } = agent.taskMemory.missedTrigger ?? {};
    if (!label) return;
    agent.taskMemory.missedTrigger = null;
    const repairedStep = { action: "click", exactText: label, ariaName: label, description: `Self-healed Stage-1 trigger "${label}"` };
    const { healedMacro } = stageSelfHealedTrigger({ rawUrl, repairedStep, confirmationSignal, pageTitle: agent.currentTitle, summaryText });
    if (healedMacro) publishLearned(healedMacro, confirmationSignal, rawUrl);
  }
}
