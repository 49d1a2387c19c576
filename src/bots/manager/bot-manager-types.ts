import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import type { Observable } from "#platform/state/observable.ts";
import type { TaskPlan } from "./active-task.ts";
import type { ActiveTaskArtifact } from "./active-task-record.ts";
import type { BotDuties } from "./bot-duties.ts";
import type { BotRecord } from "./bot-records.ts";
import type { Checklist, ChecklistStep } from "./checklist.ts";
import type { BotPersonalityTraits } from "./personality-traits.ts";
import type { PlatformStudioBridge } from "./platform-studio.ts";
import type { MarketPublishResult } from "../market/market-publishing.ts";
import type { BotWorkspaceUiRequest, OpenedWorkspaceUi } from "../apps/workspace-app-builder.ts";
import type { FaceOperations } from "../faces/face-types.ts";
import type { GameCompanion } from "../game/game-companion.ts";
import type { GameState } from "../game/game-state.ts";
import type { SavedCustomVoice } from "../voices/saved-voices.ts";

/**
 * Everything the bot manager can do, group by group. Groups are made by `create…Operations(core)` and
 * reach each other through the manager, never by import; `bot-manager.ts` joins them.
 */
export interface BotManager
  extends Observable<BotManagerState>,
    RegistryOperations,
    PinOperations,
    RefreshOperations,
    BotAppOperations,
    ImageOperations,
    FaceOperations,
    ProgrammingOperations,
    ToolSandboxOperations,
    AlertOperations,
    BotVoiceOperations,
    MarketOperations,
    GameOperations,
    ActiveTaskOperations {
  /** Brings back what is stored, and follows what other windows store. Gives back what ends that. */
  start(): () => void;
  /** From now on, what changes the face or the voice of a coding program goes there. */
  registerPlatformStudioBridge(bridge: PlatformStudioBridge): void;
}

export interface BotManagerState extends GameState {
  /** In the order in which screens show them. */
  bots: readonly BotRecord[];
  /** "" when no bot is active. */
  activeBotId: string;
  /** Bots that are not to come back. */
  deletedBotIds: readonly string[];
  /** When, by their ids: another browser of the owner may have such a bot still, or again. */
  deletedBotsAt: Readonly<Record<string, number>>;
  /** As the market returns them. */
  pendingBountySubmissions: readonly unknown[];
  activeTaskArtifact: ActiveTaskArtifact | null;
}

/** What another device tells of a bot. */
export type ToldBot = Pick<BotRecord, "id" | "name" | "icon" | "category" | "shortDescription"> & { facePresetId?: string | undefined; pinnedToSidebar?: boolean | undefined };

export interface RegistryOperations {
  getActiveBot(): BotRecord | undefined;
  /** Takes an id, or "active". An unknown id means the active bot. */
  resolveTargetBot(idOrActive: string): BotRecord;
  /** Selecting the active bot again turns the selection off, unless forced. */
  selectBot(botId: string, applyPersonality?: (personalityId: string) => void, isForced?: boolean): Promise<void>;
  setBotConversationId(botId: string, sessionId: string): Promise<void>;
  /** On a phone, the bots of its computer have the names that they have there. */
  takeBotsOfComputer(bots: readonly ToldBot[]): Promise<void>;
  /** Puts bots that the owner has saved in the place of those here that have their ids. */
  bringBackBots(bots: readonly BotRecord[]): Promise<void>;
  /** Puts the bot on the left rail, where it stays until the owner takes it off. */
  dockBotToSidebar(botId: string): Promise<void>;
  /** Takes the bot off the left rail, but keeps it. */
  undockBotFromSidebar(botId: string): Promise<void>;
  /** Sets the bot back to how it was at first. */
  deleteBotAndPurgeFiles(botId: string): Promise<{ deletedDiskFilesCount: number; deletedDiskFiles: string[]; problem?: string }>;
  /** Takes one of the owner's own bots away. Until `forget`, all that it had is still there. */
  deleteOwnBot(botId: string): Promise<{ restore: () => Promise<void>; forget: () => Promise<void> } | undefined>;
}

export interface PinOperations {
  /** Whether the owner works with a bot for a business. */
  hasBusinessScaffoldActive(): boolean;
  /** Puts bots on the left rail, with those of the skill packs. Takes none off. */
  pinStarterBotIds(botIds: readonly string[], installedSkillPacks?: readonly string[]): Promise<void>;
  /** Keeps the bots of the owner's ways of working on the left rail, and those of the skill packs as long as he has them. */
  syncPinnedBotsForExperienceModes(experienceModes: readonly string[], installedSkillPacks: readonly string[]): Promise<void>;
}

export interface RefreshOperations {
  refreshBotFromMarket(
    botId: string,
    reloadsApp?: boolean,
  ): Promise<{ ok: boolean; bot: BotRecord | undefined; summary: string }>;
  /** Answers how many there are. */
  refreshAllPinnedBotsFromMarket(): Promise<number>;
}

export interface BotAppOperations {
  /** Builds the bot's app anew and shows it in the docked browser. Null where there is no such bot. */
  openBotWorkspaceUi(botId: string, request?: Omit<BotWorkspaceUiRequest, "bot">): Promise<OpenedWorkspaceUi | null>;
  /** Shows what lies over a live stream, and gives OBS Studio a file of it. */
  openObsLiveOverlay(): Promise<OpenedWorkspaceUi>;
  /** The app that has an address; null for none. Forced, it is built anew. */
  getWorkspaceHtmlForUrl(url: string, isForced?: boolean): Promise<string | null>;
}

export interface MarketOperations {
  /** Takes over the market's listings, for these bots at once; answers how many there are. */
  syncGlobalBotMarketFromCloud(options?: { applyImmediatelyForBotId?: string }): Promise<number>;
  /** Offers one of the owner's bots to others, unless he stops it while it is being checked. */
  publishBotToCloudMarket(
    bot: BotRecord, geminiKey?: string, authorHandle?: string, options?: { ipRightsAssigned?: boolean; signal?: AbortSignal },
  ): Promise<MarketPublishResult>;
  reviewBountySubmission(botId: string, decision: string, reason?: string): Promise<{ ok: boolean; message: string }>;
  /** Closes a bot up for another installation. */
  exportBotAsSealedDaravor(botId: string): Promise<{ ok: true; sealedBase64: string; fileName: string } | { ok: false; error: string }>;
  importSealedDaravorPackage(packageText: string): Promise<{ ok: true; bot: BotRecord } | { ok: false; error: string }>;
  /** The owner's own choice: whether the bot may run programs and use the browser. */
  setBotSystemExecution(botId: string, isAllowed: boolean): Promise<void>;
}

export interface GameOperations {
  /** It loads with the first one that plays; there is one in each window. */
  openGameCompanion(): Promise<GameCompanion>;
}

export interface ImageOperations {
  /** Hands a large inline image to the shell and answers its address there; any other text comes back as it is. */
  externalizeSingleDataUrlIfPossible(image: string, botId: string, slotKey: string): Promise<string>;
  /** The same for all pictures of a face. */
  externalizeFrames<Face extends Readonly<Record<string, unknown>>>(face: Face, botId: string): Promise<Face>;
  migrateResidualBase64AvatarsToVyraAssetScheme(): Promise<void>;
}

export interface BotProgram {
  name: string;
  id?: string;
  icon?: string;
  badge?: string;
  category?: string;
  shortDescription?: string;
  personalityId?: string;
  systemPrompt?: string;
  newFeatures?: readonly string[];
  trustedUrls?: readonly string[];
  pinnedToSidebar?: boolean;
  /** Only the owner's own choice: it lifts the bot's sandbox. */
  allowSystemExecution?: boolean;
  stateMarkdown?: string;
  criticRules?: string;
  autonomousChecklist?: readonly Partial<ChecklistStep>[];
  /** A model wants it that has read something from outside. */
  hasReadOutside?: boolean;
}

interface ChecklistUpdate {
  ok: true;
  botName: string;
  checklist: Checklist;
  /** For the model. */
  summary: string;
}

export interface ProgrammingOperations {
  /** Makes the bot, or teaches the one of that id or name more; it becomes the active one. */
  programOrUpgradeBot(program: BotProgram): Promise<BotRecord>;
  updateBotStateMarkdown(
    bot: string,
    text: string,
    appends?: boolean,
    hasReadOutside?: boolean,
  ): Promise<{ ok: boolean; botName: string; stateMarkdown: string }>;
  /** Takes over the steps, and moves those that the key names to the status. */
  updateBotChecklist(
    bot: string,
    steps?: readonly Partial<ChecklistStep>[],
    stepKey?: string,
    status?: ChecklistStep["status"],
  ): Promise<ChecklistUpdate>;
  programBotAutonomy(
    bot: string,
    program: { stateMarkdown?: string; checklist?: readonly Partial<ChecklistStep>[]; criticRules?: string; hasReadOutside?: boolean },
  ): Promise<{ ok: true; botName: string; message: string }>;
  /** Takes over what its owner has rewritten of what the bot is told. */
  correctBot(botId: string, duties: Partial<BotDuties>): Promise<void>;
}

export interface ToolSandboxOperations {
  /** To be asked before every privileged tool. Without an id it judges the active bot. */
  canBotExecuteSystemOrBrowserTools(botId?: string): { allowed: boolean; botName: string; reason?: string };
}

export interface AlertOperations {
  /** The preview is spoken where there is no longer text to speak. */
  triggerBotAlert(botId: string, preview: string, alert: { reason: string; pendingSpokenText?: string }): Promise<void>;
  /** What the bot has to say to the owner; a second call has nothing. */
  consumePendingSpokenAlert(botId: string): { spokenText: string | null; reason: string | undefined };
}

/** How a bot comes across, and the colour of its voice. */
type TraitsAndMood = Partial<BotPersonalityTraits> &
  Pick<BotVoiceProfile, "femininity" | "masculinity" | "speed" | "pitch" | "breathinessLevel" | "accent" | "accentIntensity" | "speechImpediments" | "impedimentIntensity">;

interface VoiceClip {
  fileName: string;
  dataUrl: string;
  /** The mood that is heard in it; "default" for the voice as it always is. */
  emotionTag?: string;
  cloneWithElevenLabs?: boolean;
}

export interface BotVoiceOperations {
  /** Gives the bot a voice of its own, or changes it. It stays with the bot's face. */
  updateBotVoiceProfile(botId: string, change: BotVoiceProfile): Promise<void>;
  /** From now on the bot speaks as the owner's settings say. */
  forgetBotVoice(botId: string): Promise<void>;
  /** Gives each bot that has no voice of its own one that suits it and differs from the others'. Answers what was done, for the owner. */
  autoCreateAndInstallVoicesForAllBots(style?: string): Promise<string>;
  /** Takes back all of these that nobody has changed since. */
  takeBackVoicesForAllBots(): Promise<void>;
  updateBotTraitsAndMood(botId: string, change: TraitsAndMood): Promise<void>;
  /** Makes a voice for the character that is described, or installs the one that is named. */
  createAndInstallVoiceForBot(
    botId: string,
    description?: string,
    voice?: Pick<BotVoiceProfile, "geminiVoiceName" | "engine" | "kokoroVoiceId" | "elevenlabsVoiceId" | "persistentGeminiVoiceId" | "accent" | "speed" | "pitch">,
  ): Promise<{ ok: boolean; voiceProfile: BotVoiceProfile }>;
  /** Keeps a recording for the bot, whose voice speech servers can copy. */
  importOrCloneVoiceForBot(botId: string, clip: VoiceClip): Promise<{ ok: boolean; mediaUrl?: string; clonedVoiceId?: string; message: string }>;
  /** The voice that belongs to a face, else one that suits it. */
  getVoiceProfileForAvatarFace(bot: BotRecord, preset?: string, portrait?: string, characterPrompt?: string): Promise<BotVoiceProfile>;
  /** Newest first. Characters that the owner has described for a face have one, too. */
  getSavedCustomVoices(): Promise<readonly SavedCustomVoice[]>;
}

export interface ActiveTaskOperations {
  getActiveTaskArtifact(): ActiveTaskArtifact | null;
  /** Whether the prompt gave the open task, goes on with it, or answers what it asked. */
  concernsActiveTask(prompt: string): boolean;
  /** A prompt that concerns the open task becomes one of its refinements; any other pins a new task. */
  startOrRefineActiveTask(prompt: string, plan?: TaskPlan): Promise<ActiveTaskArtifact>;
  /** `updateBotChecklist` for the pinned task and the active bot together. Steps for a prompt that has no task yet pin one. */
  updateActiveTaskChecklist(
    steps?: readonly Partial<ChecklistStep>[],
    stepKey?: string,
    status?: ChecklistStep["status"],
  ): Promise<ChecklistUpdate>;
  /** Whether steps are left of the task at work, or else of the active bot's own plan. */
  hasIncompleteActiveTask(): boolean;
  isFollowUpOrMidTaskMessage(message: string): boolean;
  recordActiveTaskToolStep(tool: string, result?: string): Promise<void>;
  completeActiveTask(summary?: string): Promise<string>;
  /** Without a chat it is that of the running turn. */
  pauseActiveTaskForUser(question: string, sessionId?: string): Promise<string>;
  /** The owner doesn't want it any more. Without a chat it is the one at work, or on screen. */
  clearActiveTask(sessionId?: string): Promise<void>;
  /** The ACTIVE_TASK.md block for the model; "" when no task is open. */
  formatActiveTaskMarkdown(): string;
}
