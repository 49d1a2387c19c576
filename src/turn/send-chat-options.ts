import type { DraftContent } from "#conversation/session/composer-draft.ts";
import type { InflightTaskRecord } from "#conversation/session/inflight-task.ts";
import { pastesHere } from "#conversation/session/pastes-here.ts";
import type { DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";

/** How a prompt came about, and what follows from that. */
export interface SendChatOptions {
  /** The chat in which the owner pressed Enter; without one, the chat on screen. */
  sessionId?: string;
  /** What the prompt was made of. That goes back into the text field when the prompt is taken back. */
  composed?: Pick<DraftContent, "text" | "pills" | "pastes">;
  /** What of the prompt the owner has typed or said, "" for nothing. Without this, all of a prompt that he sends counts as his words. */
  ownersWords?: string;
  /** The passages of these that he has pasted beside words of his own: others may have written them. Without this, `pastesFor` tells. */
  pasted?: readonly string[] | undefined;
  /** All that he has pasted into the prompt, where another of his devices sends it. */
  pastes?: readonly string[] | undefined;
  /** He has typed at least a part of these, though the prompt has a label or the studio sends it. */
  hasTyped?: boolean | undefined;
  /** A panel or a bot's app sends it. Beside the owner's words it names texts, files and plans, which others may have written. */
  isFromPanel?: boolean;
  /** The part of the app that he has chosen has nothing to do with it, nor has that part's lock or folder. */
  isAboutWholeProject?: boolean | undefined;
  /** The studio itself sends it, not the owner. */
  hiddenSystemTrigger?: boolean;
  /** A task that was cut off, and that the prompt takes up again. */
  resumes?: InflightTaskRecord;
  /** Runs in the hidden session of the browser worker. */
  silentLiveIdeWorker?: boolean;
  /** An outside coding agent asks for it. */
  bridgeTaskId?: string;
  bridgeTaskTitle?: string;
  bridgeIntentHint?: string;
  bridgeReadOnly?: boolean;
  /** The outcome goes back to the agent that asked. */
  replyToBridge?: boolean;
  /** Steers the browser to where the prompt needs it, as soon as no other turn has it. */
  preparePage?: (signal: AbortSignal) => Promise<void>;
  /** Shown in the chat in place of a long prompt. */
  compactDisplayLabel?: string;
  backgroundSteps?: string[];
  suppressDesktopSpeaker?: boolean;
  /** Another of the owner's devices sends it: it stays here, and silent. */
  isRemoteIncoming?: boolean;
  /** Under which that device has it in its own chat. */
  messageId?: string | undefined;
  /** The owner has switched that device to planning. */
  isPlanOnly?: boolean | undefined;
  /** There, he wants to be asked before each step. */
  asksFirst?: boolean | undefined;
  /** Ends this turn alone, or takes it out of the queue. */
  signal?: AbortSignal | undefined;
  /** Who gets it, as the owner has said: the studio, or this coding program. */
  forcedRouteTarget?: "vyra_local" | DirectPlatform;
  /** The docked platform is to submit the text by itself. */
  forceDirectSend?: boolean;
}

/** Whatever he may have pasted into the prompt, also where he has written nothing beside it. */
export function pastesFor({ composed, pasted = [], pastes = pastesHere() }: SendChatOptions): readonly string[] {
  return composed ? (composed.pastes ?? []) : [...pasted, ...pastes];
}

export type RouteMode = "auto" | "vyra_local" | "docked_ide";

/** Cards and routing heed only what the owner wants: a panel may send a prompt in which no word is his. */
export function isOwnersPrompt({ hiddenSystemTrigger, bridgeTaskId, ownersWords }: SendChatOptions): boolean {
  return !hiddenSystemTrigger && !bridgeTaskId && ownersWords !== "";
}

/** Whether he has typed or said it. What a screen sends for him may say "If it fails, cancel the task" of a plan. */
export function isTypedPrompt(options: SendChatOptions): boolean {
  return isOwnersPrompt(options) && (options.composed !== undefined || options.compactDisplayLabel === undefined);
}

/** Whether his words may say more than the button that sends them. */
export function hasTypedWords(options: SendChatOptions): boolean {
  return options.hasTyped === true || isTypedPrompt(options);
}

/** What is open here may be something else than his other device shows. */
export function isTypedHere(options: SendChatOptions): boolean {
  return isTypedPrompt(options) && !options.isRemoteIncoming;
}

export function isSilent({ suppressDesktopSpeaker, isRemoteIncoming }: SendChatOptions): boolean {
  return suppressDesktopSpeaker === true || isRemoteIncoming === true;
}
