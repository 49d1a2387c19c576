/*
 * Keeps one record per chat of what was seen and done for its task, and judges from it whether the
 * task may end. agent.taskMemory is the record at work, and the same object is held under the
 * chat's id, so what is written to it during a turn is there when the chat resumes. resumeTaskOf
 * must run before anything is recorded in a turn, or it lands in another chat's record.
 */
import { isReadOnlyIntent, withoutNegatedClauses } from "#common/prompts/prompt-cues.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { getOthersWords, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { typedIn } from "../actions/second-look/steps-done.ts";
import type { WritableAgent } from "../core/contract.ts";
import { evaluateFinishClaim } from "./finish-claim.ts";
import type { SessionMemoryFields, TaskMemory, TaskMemoryMethods } from "./session-memory-contract.ts";

const mostChunks = 10;
const longestChunk = 6000;

const saveRequest = phrasePattern("click [\"`*\\x27]*\\s*(?:save|apply|submit|update|enable)", "enable/check", "save changes");

export function newTaskMemory(): TaskMemory {
  return {
    sessionObservedTextChunks: [],
    sessionVisitedUrls: new Set(),
    keyFormWriteReceipts: [],
    keyFormSaveReceipts: [],
    keySilentSaveHoldUsed: false,
    lastKeyBlockReason: "",
    recentCapturedApiKeyHandles: [],
    sessionStepRepairCount: 0,
    pendingCloudTeacherRemapEscalation: false,
    learnedWay: null,
    missedTrigger: null,
    failedPages: new Set(),
    missingPages: new Set(),
    lastProof: null,
  };
}

/**
 * Until the first resumeTaskOf, a reset files its record under the empty id.
 */
export function makeTaskMemory(agent: WritableAgent<SessionMemoryFields>): TaskMemoryMethods {
  let chatAtWork = "";
  const memories = chatFact<TaskMemory | undefined>(undefined, { mostChats: 10 });
  const keep = (memory: TaskMemory) => {
    agent.taskMemory = memory;
    memories.set(chatAtWork, memory);
  };

  return {
    recordSessionObservedText(text) {
      const chunk = firstCharacters(text.trim(), longestChunk);
      // Only the newest chunk is compared: a page read twice in a row is kept once, but A, B, A
      // gives three chunks.
      if (!chunk || chunk === agent.taskMemory.sessionObservedTextChunks.at(-1)) return;
      // The oldest fall out first: an eleventh chunk pushes out the first.
      agent.taskMemory.sessionObservedTextChunks = [...agent.taskMemory.sessionObservedTextChunks, chunk].slice(-mostChunks);
    },

    recordSessionVisitedUrl(url) {
      if (url && url !== "about:blank") agent.taskMemory.sessionVisitedUrls.add(url);
    },

    resumeTaskOf(sessionId) {
      chatAtWork = sessionId;
      // A chat without a record gets a new one, which is filed at once.
      keep(memories.get(sessionId) ?? newTaskMemory());
      // The owner has spoken since: he may have signed in where strangers find nothing, or have put it right.
      agent.taskMemory.missingPages.forEach(agent.forgetDeadRoute);
      agent.taskMemory.missingPages.clear();
    },

    // Puts a new record in place instead of emptying the old one, so every field starts afresh,
    // sets included.
    resetTaskLoopGuards: () => keep(newTaskMemory()),

    validateFinishTaskClaim(finishSummary, goal) {
      const pinnedGoalContext = agent.activeSessionPinnedRequirements.join(" ");
      const userGoal = goal || agent.lastUserPromptText;
      // Has to come before the verdict, so that the visited addresses include the page on which
      // the agent stands now.
      agent.recordSessionVisitedUrl(agent.currentUrl);
      const task = getTaskAtWork();
      const verdict = evaluateFinishClaim({
        userGoal,
        pinnedGoalContext,
        currentUrl: agent.currentUrl,
        visitedUrls: [...agent.taskMemory.sessionVisitedUrls],
        visibleAlerts: agent.currentVisibleAlerts,
        cover: agent.currentCover,
        visiblePageText: agent.currentVisibleFullPageText || agent.currentVisibleSectionHint,
        observedTextCorpus: agent.taskMemory.sessionObservedTextChunks.join("\n"),
        finishSummary,
        writes: agent.taskMemory.keyFormWriteReceipts,
        saves: agent.taskMemory.keyFormSaveReceipts,
        ...(agent.taskMemory.lastKeyBlockReason && { unresolvedBlockReason: agent.taskMemory.lastKeyBlockReason }),
        silentSaveHoldAlreadyIssued: agent.taskMemory.keySilentSaveHoldUsed,
        isReadOnlyTask: isReadOnlyTask(userGoal, pinnedGoalContext),
        passedOn: [...(task ? typedIn(task) : []), ...getOthersWords(getTurnSessionId())],
      });
      // The mark stays in the task's record and goes into the next verdict, which is how a second
      // claim learns that the hold was already issued.
      if (verdict.silentSaveHoldIssued) agent.taskMemory.keySilentSaveHoldUsed = true;
      return verdict;
    },
  };
}

/**
 * The goal or the pinned requirements can each settle it. Otherwise the chat must be classified as
 * a lookup and the goal must not ask for saving: a lookup whose goal also says "save changes" is
 * not read-only.
 */
function isReadOnlyTask(goal: string, pinnedContext: string): boolean {
  if (isReadOnlyIntent(goal) || isReadOnlyIntent(pinnedContext)) return true;
  const isLookup = getSessionIntentClassification(getTurnSessionId())?.kind === "web_read_only_lookup";
  return isLookup && !saveRequest.test(withoutNegatedClauses(goal));
}
