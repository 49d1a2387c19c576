import type { SitePlaybook } from "#knowledge/playbooks/playbook-types.ts";
import type { ActivityLogEntry } from "../core/contract.ts";
import type { CapturedApiKeyHandle } from "../vault/vault-contract.ts";

/** What the agent keeps of a video that it has watched. */
export interface WatchedVideoDetail {
  url: string;
  title?: string;
  /** The notes stand in the project's state file. */
  notesSaved: boolean;
  [field: string]: unknown;
}

/** A key or secret that was typed into a page's form, or the saving that followed. */
export interface KeyFormReceipt {
  url: string;
  /** What the page calls the field or the button. */
  label: string;
  at: number;
}

/** Whether the model may call its task done. */
export interface FinishClaimVerdict {
  allowed: boolean;
  /** What the model reads when it may not. */
  reason: string;
  /** The refusal rests on signs, not on proof: there is no second one like it in the task. */
  silentSaveHoldIssued: boolean;
}

interface DemonstratedStep {
  action: "click" | "type";
  url?: string;
  /** The address to which it led. */
  leadsTo?: string;
  pageTitle?: string;
  label?: string;
  cssSelector?: string;
}

interface StepRepair {
  rawUrl: string;
  repairedLabel: string;
  repairedCssSelector?: string;
  stepIndex?: number;
  confirmationSignal: string;
}

interface StepHealResult {
  staged: boolean;
  promoted: boolean;
  escalateToCloudTeacher: boolean;
}

/** How far a turn has come on a learned way. */
export interface LearnedWay {
  playbookHash: string;
  /** The first step that is still ahead. */
  next: number;
  /** "broken": a step of it was sought in vain. "repaired": another has taken its place. */
  state: "good" | "broken" | "repaired";
  /** What was pressed where a step's own button is gone. Later steps show whether it led on. */
  repair: { stepIndex: number; repairedLabel: string; rawUrl: string; isAtEnd: boolean } | null;
}

/** What was seen and done for the task at work, over all its turns. Another task begins with a new record. */
export interface TaskMemory {
  /** The newest last. */
  sessionObservedTextChunks: readonly string[];
  sessionVisitedUrls: Set<string>;
  keyFormWriteReceipts: readonly KeyFormReceipt[];
  keyFormSaveReceipts: readonly KeyFormReceipt[];
  keySilentSaveHoldUsed: boolean;
  /** Why a key or secret was last refused. */
  lastKeyBlockReason: string;
  recentCapturedApiKeyHandles: readonly CapturedApiKeyHandle[];
  /** Of steps in learned workflows. */
  sessionStepRepairCount: number;
  /** So much has changed on a site that its workflow should be learned anew. */
  pendingCloudTeacherRemapEscalation: boolean;
  learnedWay: LearnedWay | null;
  /** The known way through this page could not begin, and this was pressed instead. */
  missedTrigger: { url: string; recoveredBy: string } | null;
  /** With their domains, as patterns. */
  failedPages: Set<string>;
  /** Those that the site has not found. */
  missingPages: Set<string>;
  /** Where a step has last shown a result, such as a download. */
  lastProof: { url: string; pageTitle: string; signal: string } | null;
}

export interface SessionMemoryFields {
  taskMemory: TaskMemory;
  /** The owner's last request that was no mere "go on". */
  lastUserPromptText: string;
  activeSessionPinnedRequirements: readonly string[];
  watchedVideoKeys: Set<string>;
  watchedVideoLabels: Set<string>;
  watchedVideoDetails: Map<string, WatchedVideoDetail>;
  /** Each gets one try. */
  draftedAddonDomainsInSession: Set<string>;
  /** Drafts that no step has proved yet, by host. */
  pendingAddonCandidatesByDomain: Map<string, SitePlaybook>;
}

/** What was asked for, and where that leads. `goal`: what a prompt goes on with that is but an answer. */
export interface RequestMemoryMethods {
  /** Called with every prompt of the chat, before the model is. */
  setSessionPinnedRequirements(requirements: readonly string[], prompt?: string, goal?: string): void;
  /** Takes the owner's words as the request at work; what they name may be opened. */
  recordUserPromptUrls(prompt: string, goal?: string): void;
  refreshScopeLockFromUserPrompt(prompt: string): void;
}

export interface VideoMemoryMethods {
  loadPersistedWatchedVideos(): void;
  persistWatchedVideos(): void;
  /** "" for an address that is no video. */
  extractCanonicalVideoKey(url: string): string;
  rememberWatchedVideo(video: { url: string; title: string }): void;
}

/** What was seen and done for the task at work. */
export interface TaskMemoryMethods {
  recordSessionObservedText(text: string): void;
  recordSessionVisitedUrl(url: string): void;
  /** Called with every turn: what was done in another chat meanwhile is none of its task. */
  resumeTaskOf(sessionId: string): void;
  /** A new task begins. */
  resetTaskLoopGuards(): void;
  validateFinishTaskClaim(summary: string, goal?: string): FinishClaimVerdict;
}

/** A step of the agent that has reached its element. */
export interface PressedStep {
  tool: string;
  /** What the page calls the element; "" for a mere key. */
  label: string;
  /** What was pressed, also after typing. */
  key?: string;
  urlBefore: string;
  urlAfter: string;
  /** Whether something of this name could be used there before. */
  wasShown: (name: string) => boolean;
}

export interface LearningMethods {
  /** Called once the page has been read again. */
  learnFromStep(step: PressedStep): void;
  /** Called at the end of a turn. */
  endLearnedWay(hasSucceeded: boolean): void;
  /** Called with every entry of the log. */
  learnFromActivity(entry: Pick<ActivityLogEntry, "actionType" | "summary" | "url" | "status">): void;
  /** Learns from what the owner does by hand. */
  recordUserDemonstratedStep(step: DemonstratedStep): void;
  attemptUniversalPlaybookStepHeal(repair: StepRepair): Promise<StepHealResult>;
  /** Called with every page that was read: has a first workflow written for a site that nobody knows yet. */
  maybeDraftColdAddonCandidate(url: string, snapshotText: string, furtherText: string): void;
}

export interface SessionMemoryMethods extends RequestMemoryMethods, VideoMemoryMethods, TaskMemoryMethods, LearningMethods {}
