import { isReadOnlyIntent, withoutNegatedClauses } from "#common/guards/prompt-cues.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { evaluateFinishClaim } from "./finish-claim.ts";
import type { TaskMemoryMethods } from "./session-memory-contract.ts";

const mostChunks = 10;
const longestChunk = 6000;

const saveRequest = phrasePattern("click [\"`*\\x27]*\\s*(?:save|apply|submit|update|enable)", "enable/check", "save changes");

export function makeTaskMemory(agent: DockedBrowserAgent): TaskMemoryMethods {
  return {
    recordSessionObservedText(text) {
      const chunk = firstCharacters(text.trim(), longestChunk);
      if (!chunk || chunk === agent.sessionObservedTextChunks.at(-1)) return;
      agent.sessionObservedTextChunks = [...agent.sessionObservedTextChunks, chunk].slice(-mostChunks);
    },

    recordSessionVisitedUrl(url) {
      if (url && url !== "about:blank") agent.sessionVisitedUrls.add(url);
    },

    resetTaskLoopGuards() {
      agent.sessionVisitedUrls.clear();
      agent.sessionObservedTextChunks = [];
      agent.keyFormWriteReceipts = [];
      agent.keyFormSaveReceipts = [];
      agent.recentCapturedApiKeyHandles = [];
      agent.keySilentSaveHoldUsed = false;
      agent.lastKeyBlockReason = "";
      agent.sessionStepRepairCount = 0;
      agent.pendingCloudTeacherRemapEscalation = false;
    },

    validateFinishTaskClaim(finishSummary, goal) {
      const pinnedGoalContext = agent.activeSessionPinnedRequirements.join(" ");
      const userGoal = goal || agent.lastUserPromptText;
      agent.recordSessionVisitedUrl(agent.currentUrl);
      const verdict = evaluateFinishClaim({
        userGoal,
        pinnedGoalContext,
        currentUrl: agent.currentUrl,
        visitedUrls: [...agent.sessionVisitedUrls],
        visibleAlerts: agent.currentVisibleAlerts,
        visiblePageText: agent.currentVisibleFullPageText || agent.currentVisibleSectionHint,
        observedTextCorpus: agent.sessionObservedTextChunks.join("\n"),
        finishSummary,
        writes: agent.keyFormWriteReceipts,
        saves: agent.keyFormSaveReceipts,
        ...(agent.lastKeyBlockReason && { unresolvedBlockReason: agent.lastKeyBlockReason }),
        silentSaveHoldAlreadyIssued: agent.keySilentSaveHoldUsed,
        isReadOnlyTask: isReadOnlyTask(userGoal, pinnedGoalContext),
      });
      if (verdict.silentSaveHoldIssued) agent.keySilentSaveHoldUsed = true;
      return verdict;
    },
  };
}

function isReadOnlyTask(goal: string, pinnedContext: string): boolean {
  if (isReadOnlyIntent(goal) || isReadOnlyIntent(pinnedContext)) return true;
  const isLookup = getSessionIntentClassification(getTurnSessionId())?.kind === "web_read_only_lookup";
  return isLookup && !saveRequest.test(withoutNegatedClauses(goal));
}
