/** What all parts of the voice engine speak of. */

export type TtsEngineId = "gemini" | "elevenlabs" | "f5tts" | "kokoro" | "system";

export type VoiceModeId =
  | "concise" | "storyteller" | "verbatim_reader" | "instructional" | "podcast_host" | "brainstorm"
  | "whisper_companion" | "tactical_brief" | "project_director" | "copilot_silent" | "navigator_live" | "architect_review";

/** A movement of the head. */
export type Gesture = "none" | "nod_yes" | "shake_no" | "shrug" | "wink" | "sigh";

export type LocalVoiceState = "idle" | "loading" | "ready" | "error";

export interface VoiceHardwareProfile {
  /** False until the machine has been looked at. */
  checked: boolean;
  canRunLocalNeural: boolean;
  recommendedTier: "ultra_fp32" | "high_q8" | "lite_q4" | "cloud_live_fallback";
  hardwareTier: "tier1_lite_mobile" | "tier2_flagship_mobile" | "tier3_desktop_q8" | "tier4_workstation_fp32";
  deviceModel: string;
  installedPackLabel: string;
  mobileQ4Installed: boolean;
  precision: "fp32" | "q8" | "q4";
  cpuCores: number;
  cpuModel: string;
  totalMemoryGb: number;
  hasWebGpu: boolean;
  badgeText: string;
}

/** What the screens see of speech. Plain data: windows send it to each other. */
export interface VoiceStatus {
  isLiveSession: boolean;
  isMicMuted: boolean;
  isListening: boolean;
  isTranscribing: boolean;
  isSpeaking: boolean;
  /** Something is said, or about to be: the first word may take seconds, and between two sentences it is quiet. */
  isSpeechUnderWay: boolean;
  /** The microphone's, 0 to 1. */
  audioLevel: number;
  liveInterimText: string;
  kokoroState: LocalVoiceState;
  kokoroProgress: number;
  statusMessage: string;
  activeEmotion: string;
  userFrustrated: boolean;
  currentSpokenSentence: string;
  activeGesture: Gesture;
  lastInteractionAt: number;
  hardwareProfile: VoiceHardwareProfile;
  humanExpressionsEnabled: boolean;
  activeVoiceMode: VoiceModeId;
  isVoiceModeEphemeral: boolean;
  /** From 1, while a walkthrough has steps. */
  instructionalStepIndex?: number;
  instructionalTotalSteps?: number;
  hasBookmarkedSpeech: boolean;
  bookmarkedMode?: VoiceModeId;
  bookmarkedRemainingCount?: number;
}

/** What `emitStatus` takes; the rest follows from other fields. */
export type VoiceStatusPatch = Partial<Omit<
  VoiceStatus,
  "hardwareProfile" | "humanExpressionsEnabled" | "instructionalStepIndex" | "instructionalTotalSteps" | "hasBookmarkedSpeech" | "bookmarkedMode" | "bookmarkedRemainingCount"
>> & {
  /** Stands in for `activeEmotion` until the next sentence, or the end of the speech. */
  sentenceEmotion?: string;
};

export interface SpeakOptions {
  /** Speaks nothing while another bot does. */
  respectActiveSpeaker?: boolean;
  speakerBotId?: string;
  /** A long first sentence may begin with its first clause. */
  splitFirstClauseForLowLatency?: boolean;
  /** Called once the first sentence is on its way. */
  onStart?: () => void;
  /** Called when everything has been spoken or there was nothing to speak; not after a stop. */
  onEnd?: () => void;
}

/** A sentence's cues for the voice, and what is to be heard of it. */
export interface ExpressionCues {
  spokenText: string;
  wantsWhisper: boolean;
  wantsGrin: boolean;
  wantsSigh: boolean;
  wantsGasp: boolean;
  wantsIntakeBreath: boolean;
  /** "giggle", "sigh", "gasp" and others. */
  primaryVocalGesture: string | null;
}

/** What the status shows as soon as the next sentence sounds. */
export interface PendingPlaybackMeta {
  spokenText: string;
  emotion: string;
  gesture: Gesture;
  vocalGesture: string | null;
  /** "" leaves the line as it is. */
  statusMessage: string;
}

export interface VocalGestureDetail {
  gesture: string;
  intensity: number;
  durationMs: number;
  timestamp: number;
}

/** Speech that was put aside, to go on with later. */
export interface SpeechBookmark {
  sentences: string[];
  mode: VoiceModeId;
  emotion: string;
  instructionalSteps?: string[];
  instructionalIdx: number;
  timestamp: number;
}

export type StepOutcome =
  | { ok: false }
  | { ok: true; stepNumber: number; totalSteps: number; spokenText: string; completedAll?: boolean };

export interface ActiveGlobalSpeaker {
  holderBotId: string;
  windowId: string;
}

/** Where the mouth should be, by the letter that is being spoken. */
export interface TextPhonemeTarget {
  targetOpenY: number;
  targetFormX: number;
  isBilabialStop: boolean;
  isSibilant: boolean;
  textPitchAccent: number;
}

export interface BotOutputAudioFeatures {
  active: boolean;
  rms: number;
  mouthOpenY: number;
  mouthFormX: number;
  pitchAccent: number;
}

export interface LiveSessionOptions {
  selectedMicId?: string;
  /** The owner holds a button while he speaks, and all of that is one message: `finishLiveVoiceSession` says that he has let go. */
  isPushToTalk?: boolean;
  /**
   * Called with each thing that was said to the studio, whether it is certain that the owner has (by his voice, his hand or the studio's name), and
   * when he began to, on the clock of `Date.now()`.
   */
  onLiveSentence: (text: string, isOwners: boolean, begunAt: number) => void;
  /** The session has ended with it. */
  onError: (message: string) => void;
}

export interface VoicePreset {
  id: string;
  name: string;
  category: string;
  stability: number;
  similarityBoost: number;
  modelId: string;
  badge?: string;
  previewUrl?: string;
}
