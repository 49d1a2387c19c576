import type { ReviewGate } from "#plans/reviews/review-types.ts";

export type WebAiProviderId = "gemini" | "aistudio" | "chatgpt" | "claude" | "perplexity" | "grok" | "deepseek";

/** An AI chat that the owner has open in a docked tab. */
export type WebAiTabInfo =
  | { open: false }
  | {
      open: true;
      tabId: string;
      url: string;
      provider: WebAiProviderId;
      hasExistingConversationThread: boolean;
    };

export interface ConsultOutcome {
  ok: boolean;
  error?: string;
  /** The whole answer; also of one that was cut off. */
  markdown?: string;
  /** What is there of an answer that never came to its end. */
  isPartial?: boolean;
}

export interface ConsultOptions {
  /** The review that the answer streams into. Without one, a new review begins. */
  reviewIdOverride?: string;
  gateOverride?: ReviewGate;
  titleOverride?: string;
  userQuestion?: string;
  /** The question must not go to an API instead when the page fails. */
  disableSurgicalFailover?: boolean;
  preserveNonWebAiActiveTab?: boolean;
  targetPinnedTabId?: string;
  includeWorkspaceDigest?: boolean;
  planMarkdownHint?: string;
  /** Only the tabs of this company are looked at. */
  companyEntityId?: string;
  sessionId?: string;
  /** A council keeps its answers itself. */
  keepsNoReview?: boolean;
  signal?: AbortSignal;
  /** The page wants to see its owner: he has to sign in, or to show that he is no robot. False once it goes on. */
  onWaitingForOwner?: (isWaiting: boolean) => void;
  onOutcome?: (outcome: ConsultOutcome) => void;
}

export interface WebAiFollowUpRequest {
  question: string;
  providerHint?: string;
  sessionId?: string;
  companyEntityId?: string;
  reviewIdOverride?: string;
  /** Sends plan and files again into a conversation that has begun. */
  forceAttachContext?: boolean;
  priorContext?: string;
  contextFiles?: readonly string[];
  includeWorkspaceDigest?: boolean;
  planMarkdownHint?: string;
  signal?: AbortSignal;
}

/** Answers when the whole consultation has ended, which takes minutes; its review stands from the beginning. */
export type ConsultWebAiArchitectFollowUp = (request: WebAiFollowUpRequest) => Promise<{ ok: boolean; reviewId?: string; error?: string }>;

export type GetOpenWebAiTabInfo = (providerHint?: string, companyEntityId?: string) => WebAiTabInfo;

/** Asks an AI chat in a docked tab; gives the text for the model. */
export type ExecuteConsultWebAi = (
  action: { question?: string; prompt?: string; contextFiles?: readonly string[]; siteName?: string },
  options?: ConsultOptions,
) => Promise<string>;
