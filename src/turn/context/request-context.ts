import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { AppSettings } from "#settings/app-settings.ts";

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

// Not built yet.
export function buildRequestContext(_settings: AppSettings, _messages: readonly ChatMessage[]): RequestContext {
  return { systemPrompt: "", dynamicContext: "", pinnedGoal: "", isContinuation: false };
}
