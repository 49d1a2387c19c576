import type { ReviewGate } from "#plans/reviews/review-types.ts";
import type { WebAiProviderId } from "#settings/web-ai-providers.ts";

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
  /** The plan that is to be reviewed. */
  planId?: string;
  targetPinnedTabId?: string;
  /** A conversation that has begun gets the bare question. Which one it is shows only when it is put. */
  sendsContextOnce?: boolean;
  includeWorkspaceDigest?: boolean;
  planMarkdownHint?: string;
  /** The folder that the question is about, "" for none. Without it, that of the project at work. */
  projectPath?: string;
  /** Only the tabs of this company are looked at. */
  companyEntityId?: string;
  sessionId?: string;
  /** A council keeps its answers itself. */
  keepsNoReview?: boolean;
  signal?: AbortSignal;
  /** After that, whoever asks waits no longer: what is there of the answer by then has to do. */
  longestMs?: number;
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
  /** The plan that is to be reviewed. */
  planId?: string;
  /** Sends plan and files again into a conversation that has begun. */
  forceAttachContext?: boolean;
  priorContext?: string;
  contextFiles?: readonly string[];
  includeWorkspaceDigest?: boolean;
  planMarkdownHint?: string;
  projectPath?: string;
  signal?: AbortSignal;
}

/** Answers when the whole consultation has ended, which takes minutes; its review stands from the beginning. */
export type ConsultWebAiArchitectFollowUp = (request: WebAiFollowUpRequest) => Promise<{ ok: boolean; reviewId?: string; error?: string }>;

export type GetOpenWebAiTabInfo = (providerHint?: string, companyEntityId?: string) => WebAiTabInfo;

export interface ConsultRequest {
  question?: string;
  /** What came before the question. */
  prompt?: string;
  /** Relative to the project. */
  contextFiles?: readonly string[];
  /** The name of a provider, or the address of its page. */
  siteName?: string;
}

/** Asks an AI chat in a docked tab; gives the text for the model. Tools find it as `runConsultWebAi` in their context. */
export type ExecuteConsultWebAi = (request: ConsultRequest, options?: ConsultOptions) => Promise<string>;
