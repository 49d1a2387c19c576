import { projectAtWork } from "#agent/task/take-task-facts.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { isStepMessage } from "./compact-request-history.ts";
import { buildDynamicContext } from "./dynamic-context.ts";
import { buildLightSystemPrompt } from "./light-prompt.ts";
import { buildSystemPrompt } from "./system-prompt.ts";
import { resolveTurnContext } from "./turn-context.ts";

/** What a model is told beside the conversation. */
export interface RequestContext {
  /** Stays the same from step to step, so that providers can cache it. */
  systemPrompt: string;
  /** What is true at this moment: browser, ledger, project. */
  dynamicContext: string;
  /** What the owner wants in this turn, in the owner's words. */
  pinnedGoal: string;
  /** The request feeds results back instead of a new prompt. */
  isContinuation: boolean;
  /** How the active project has its code written. */
  projectExecutionMode?: string;
}

export function buildRequestContext(settings: AppSettings, messages: readonly ChatMessage[]): RequestContext {
  const projectExecutionMode = projectAtWork()?.workspaceState?.executionMode;
  const project = projectExecutionMode && { projectExecutionMode };
  if (!isOfTurn(messages)) {
    const prompt = messages.at(-1)?.content ?? "";
    const systemPrompt = buildLightSystemPrompt(settings, prompt);
    return { systemPrompt, dynamicContext: "", pinnedGoal: prompt, isContinuation: false, ...project };
  }

  const isContinuation = messages.some(isStepMessage);
  const turn = resolveTurnContext(messages);
  const { resolvedTurnSessionId: sessionId, fullPinnedUserPrompt: goal } = turn;
  return {
    systemPrompt: buildSystemPrompt(settings, { sessionId, goal, isContinuation }),
    dynamicContext: [buildDynamicContext(messages), turn.consolidatedReconDigestForTurn]
      .filter(Boolean)
      .join("\n\n"),
    pinnedGoal: goal,
    isContinuation,
    ...project,
  };
}

/** A connection test or a note to another chat wants one short answer: no turn stands behind it that could act. */
function isOfTurn(messages: readonly ChatMessage[]): boolean {
  const newest = messages.at(-1);
  return getRunningTurn()?.conversation.some(({ id }) => id === newest?.id) ?? false;
}
