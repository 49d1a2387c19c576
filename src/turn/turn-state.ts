import type { InflightTaskRecord } from "#conversation/session/inflight-task.ts";
import { observable } from "#platform/state/observable.ts";
import type { DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import type { RoutedMessage } from "./routed-message.ts";
import type { RouteMode } from "./send-chat-options.ts";

/** The owner chooses who gets a message that could be meant for either. */
export interface RouteClarificationCard extends Pick<RoutedMessage, "text" | "attachments" | "options"> {
  id: string;
  /** The owner may have turned to another one by the time he answers. */
  platform: DirectPlatform;
  reason: string;
  noRouterOnline: boolean;
}

/** A docked platform has not confirmed a message. */
export interface DirectSendRetryCard {
  platform: DirectPlatform;
  message: RoutedMessage;
  /** The program's question that it answers. */
  inReplyToId: string | undefined;
  summary: string;
}

/** A coding program has yet to answer the owner, or was stopped before it could. */
interface PlatformTaskProgress {
  platformId: string;
  shortName: string;
  focus: string;
  isStopped?: boolean;
}

export interface UnsentPrompt extends Pick<RoutedMessage, "attachments" | "options"> {
  sessionId: string;
  /** What the owner gets back of it. */
  text: string;
}

/** Waits for the running turn to end. */
export interface WaitingPrompt extends UnsentPrompt {
  id: string;
}

export interface TurnState {
  /** A task that a crash cut off, offered to the owner. */
  crashRecovery: InflightTaskRecord | null;
  waitingPrompts: readonly WaitingPrompt[];
  /** Were taken back while another chat was on screen. */
  givenBack: readonly UnsentPrompt[];
  routeClarification: RouteClarificationCard | null;
  directSendRetry: DirectSendRetryCard | null;
  platformProgress: PlatformTaskProgress | null;
  pinnedRouteMode: RouteMode;
}

const state = observable<TurnState>({
  crashRecovery: null,
  waitingPrompts: [],
  givenBack: [],
  routeClarification: null,
  directSendRetry: null,
  platformProgress: null,
  pinnedRouteMode: "auto",
});

export const turnState = {
  getState: state.getState,
  subscribe: state.subscribe,
  patch: (change: Partial<TurnState>): void => state.update((current) => ({ ...current, ...change })),
};
