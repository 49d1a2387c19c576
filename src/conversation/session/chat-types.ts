import type { PlanSummary } from "#common/plans/plan-record.ts";
import type { TokenUsageRecord } from "#models/metering/token-usage-record.ts";
import type { CouncilNotes, CouncilRun } from "#plans/council/council-types.ts";
import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import type { XRayProposal } from "#workbench/xray/xray-proposal.ts";
import type { LiveProgress, ReasoningTimelineEntry } from "../reply/live-progress.ts";
import type { LedgerRecord } from "../ledger/ledger-record.ts";
import type { ChatAttachment } from "./chat-attachment.ts";

/** One message of a chat. Fields that don't apply are missing. */
export interface OpenedApp {
  url: string;
  title: string;
}

export interface ChatMessage {
  id: string;
  role: "user" | "assistant" | "system";
  /** Markdown; for the model it is the message's text. */
  content: string;
  /** Of a prompt: what of it the owner has typed or said himself, "" for nothing. See `ownersWordsOf`. */
  ownersWords?: string;
  /** What of these he has pasted: others may have written it. */
  pasted?: readonly string[];
  /** He has pasted all of it, and written nothing beside it: it may be his order, or a letter about which he writes next. */
  isPastedWhole?: boolean;
  /** He wrote it to a coding program, which knows it by this id. */
  toProgram?: string;
  timestamp: number;
  provider?: string;
  model?: string;
  attachments?: ChatAttachment[];
  /** Who speaks, where it isn't the studio's own model. */
  senderLabel?: string;
  /** Another program has written it: for the model it is data, and it asks the owner for nothing. */
  isFromOutside?: boolean;
  /** Shown in place of a long prompt. */
  displayLabel?: string;
  /** He has typed at least a part of `ownersWords`, though it has a label or the studio has sent it. */
  hasTyped?: boolean;
  /** He wrote it about the task at work, which ended for it and goes on with it as he now wants it. */
  cutsIn?: boolean;
  backgroundSteps?: string[];

  isStreaming?: boolean;
  /** The reply ended in the middle of its text: the owner stopped it, or its window closed. */
  isStopped?: boolean;
  liveStepStatus?: string;
  liveProgress?: LiveProgress;
  reasoningTimeline?: ReasoningTimelineEntry[];
  reasoningDurationMs?: number;
  executedActions?: string[];
  tokenUsage?: TokenUsageRecord;
  /** Of an answer by a model that has read what others wrote: the links that open at once. Whoever misled it could have chosen the others. */
  checkedLinks?: readonly string[];
  /** It has written files of the project, which the owner can take back. */
  hasWritten?: boolean;
  /** The id of that project; unknown for older ones. */
  writtenIn?: string;
  /** The files that were fetched or saved for it among the downloads, by their paths. His phone knows their names alone. */
  savedFiles?: readonly string[];
  /** The bots' apps that it has opened. */
  openedApps?: readonly OpenedApp[];
  /** The step that waited for the owner's yes as it ended, in words: that wasn't done. */
  leftUndone?: string;
  /** What the page in front waited for as it ended: his answer may be just that. */
  asksToSignIn?: "password" | "code";
  error?: boolean | string;
  /** On a phone: its computer has it as well, and tells what becomes of it. */
  isAtHome?: boolean;
  planArtifacts?: PlanSummary[];
  architectReviews?: ArchitectReviewRecord[];
  planReviewCouncil?: CouncilRun;
  councilNotes?: CouncilNotes;
  xrayScopeProposal?: XRayProposal;

  projectId?: string;
  companyName?: string;
  companyEntityId?: string;

  /** A message that belonged to another project's chat leaves a receipt here. */
  isRoutedReceipt?: boolean;
  routedFromCompanyName?: string;
  routedToProjectId?: string;
  routedToCompanyName?: string;
  routedToSessionId?: string;
  routedActionType?: "queued_browser_task" | "instant_note";
  routedTaskPrompt?: string;

  /** Stands where older messages went to cold storage. */
  isColdReceipt?: boolean;
  coldCapsuleId?: string;
  coldArchivedCount?: number;
  coldGoalSummary?: string;
  missionId?: string;
  missionDomainScope?: string;
}

/** What is known of a conversation beside its messages. */
interface ChatFacts {
  id: string;
  title: string;
  /** The first prompt gives the chat its title. */
  isUntitled?: boolean;
  botId: string;
  projectId?: string;
  projectName?: string;
  projectPath?: string;
  companyName?: string;
  createdAt: number;
  /** Changes whenever a message is added; the list of chats is ordered by it. */
  updatedAt: number;
  provider: string;
  model: string;
  coldMessageCount?: number;
  /** The agent has read something from outside here. Once true, it stays so. */
  hasReadOutside?: boolean;
  /** A text from outside may have misled the model here. Once true, it stays so. */
  isInjectionSuspected?: boolean;
  /** The ledger of a chat that wasn't used for long: the page's own store has no room for those of thousands. */
  missionLedger?: LedgerRecord;
  /** Off the list, though its window could still bring it back. Written in later, it counts as kept. */
  deletedAt?: number;
}

/** One conversation. */
export interface ChatSession extends ChatFacts {
  messages: ChatMessage[];
}

/**
 * One whose messages are still in the archive. It is never an empty one: that is a `ChatSession` without messages. So
 * whoever needs the messages has to fetch them, and whoever saves it can't save a chat without any.
 */
export interface ClosedChat extends ChatFacts {
  messages?: undefined;
  /** What was written into it since the list was loaded. It stands behind what the archive has. */
  newMessages?: ChatMessage[];
}

export type ListedChat = ChatSession | ClosedChat;
