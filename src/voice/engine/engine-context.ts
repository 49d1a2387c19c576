import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import type { Observable } from "#platform/state/observable.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import type { Sound, SoundToStart } from "../playback/one-sound.ts";
import type {
  ActiveGlobalSpeaker, BotOutputAudioFeatures, ExpressionCues, Gesture, LiveSessionOptions, LocalVoiceState, PendingPlaybackMeta, SpeakOptions, SpeechBookmark,
  StepOutcome, TextPhonemeTarget, VoiceHardwareProfile, VoiceModeId, VoicePreset, VoiceStatus, VoiceStatusPatch,
} from "../voice-types.ts";

/**
 * The parts of the voice engine call each other in circles: a sentence that can't be spoken by one voice goes to the next,
 * a voice asks for the sentence after it. So each part is made with the whole engine, and never imports another part:
 *
 *     export function createAudioTurnLock(engine: VoiceEngine): AudioTurnMethods
 *
 * `voice-engine.ts` joins them. What only one part needs stays in that part.
 */
export interface VoiceEngineFields {
  /**
   * Counts every new utterance and every stop. Whoever waits for something notes it first, and goes on only while it is
   * still the same: nothing else cancels speech.
   */
  speechAbortId: number;
  /** How often somebody has wanted silence. Who waits for his turn to speak then gives up. */
  silenceCount: number;
  /** Sentences of the reply that streams in, not yet spoken. */
  streamingSentenceQueue: string[];
  /** Of a text that was given whole, what comes after the sentence that sounds. */
  restOfText: readonly string[];
  isProcessingSentenceQueue: boolean;
  /** The end of what this reply has let the owner hear. */
  heardOfReply: string;
  /** Renderings under way, by the keys of `prefetch-keys.ts`; null where one has failed. */
  prefetchedAudioMap: Map<string, Promise<Blob | null>>;
  /** Renderings in this turn that the owner pays for. */
  uncachedCloudCallsInCurrentTurn: number;
  pendingPlaybackMeta: PendingPlaybackMeta | null;
  pendingVocalGesture: string | null;
  /** The end of what the reply wants spoken has been read. */
  spokenTagCompleted: boolean;

  /** On the clock of `performance.now()`. */
  sentenceStartedAtMs: number;

  activeBotId: string;
  activeBotVoiceProfile: BotVoiceProfile | null;
  /** Left by who has borrowed the voice for what he says: anything else is spoken in the bot's own. */
  giveBackVoice: (() => void) | null;
  /** One reply keeps one local voice and speed, whatever its emotions. */
  lockedTurnKokoroVoice: string | null;
  lockedTurnKokoroSpeed: number | null;
  activeSpokenEmotion: string;
  activeGesture: Gesture;
  activeVoiceMode: VoiceModeId;
  /** The mode holds for this turn, and ends by itself. */
  isVoiceModeEphemeral: boolean;

  instructionalStepsQueue: string[];
  instructionalCurrentStepIdx: number;
  instructionalContinuousOverride: boolean;
  instructionalExtractedForCurrentTurn: boolean;
  pausedQueueSnapshot: SpeechBookmark | null;

  hardwareProfile: VoiceHardwareProfile;
  kokoroState: LocalVoiceState;
  humanExpressionsEnabled: boolean;

  isLiveSession: boolean;
  isMicMuted: boolean;
  /** The owner teaches the studio his voice, or how his room sounds. */
  isRecording: boolean;
}

/** engine/speaking-pipeline.ts, engine/sentence-chain.ts */
export interface SpeakingMethods {
  /** Finishes when the text has been spoken, passed over or stopped. */
  speak(text: string, settings: AppSettings, options?: SpeakOptions): Promise<void>;
  enqueueLiveSentence(sentence: string, settings: AppSettings): void;
  processLiveSentenceQueue(settings: AppSettings): Promise<void>;
  triggerLookaheadPrefetch(settings: AppSettings, abortId: number): void;
  /** Without sentences of its own, those of the reply that come next. */
  triggerLookaheadPrefetchForKokoro(
    voiceOverride: string | undefined, settings: AppSettings, abortId: number, next?: { sentences: readonly string[]; emotion: string },
  ): void;
  speakSingleSentence(sentence: string, settings: AppSettings, abortId: number): Promise<void>;
  /** Every way of playing calls this when the sound begins. */
  commitPendingPlaybackStart(): void;
  playExpressiveVocalSound(gesture: string): void;
  /** Silence at once, and nothing follows, unless it is only to make room for something else. */
  stopSpeaking(options?: { makesRoom?: boolean }): void;
}

/** engine/stream-reader.ts */
export interface StreamReaderMethods {
  /** Takes the whole text of a reply that still streams in, again and again. */
  feedStreamingText(text: string, settings: AppSettings, isFinal: boolean): void;
  /** The next text is a new one. */
  startNewStepSpeech(): void;
}

/** engine/audio-turn-lock.ts */
export interface AudioTurnMethods {
  getActiveGlobalSpeaker(): ActiveGlobalSpeaker | null;
  acquireGlobalAudioTurnLock(botId?: string): void;
  /** Who waits for the end of this speech doesn't begin after a stop. */
  releaseGlobalAudioTurnLock(isStopped?: boolean): void;
  /** Another bot, or another window. "main" asks for the studio itself. */
  isAnotherBotSpeaking(botId: string): boolean;
  isAnotherWindowSpeaking(): boolean;
  /** Another window has begun to speak at that time: of two voices, the newer one is heard. */
  leaveFloorTo(beganAt: number): void;
}

/** engine/engine-status.ts, engine/hardware-profile.ts, engine/active-voice-profile.ts */
export interface StatusMethods {
  /** For screens: `useServiceState(botVoiceEngine.status, …)`. */
  readonly status: Observable<VoiceStatus>;
  getStatus(): VoiceStatus;
  subscribe(listener: (status: VoiceStatus) => void): () => void;
  emitStatus(patch?: VoiceStatusPatch): void;
  assessHardwareCapability(): Promise<VoiceHardwareProfile>;
  installMobileQ4VoicePack(): void;
  setActiveBotVoiceProfile(profile: BotVoiceProfile | null, botId?: string): void;
}

/** engine/delivery-modes.ts */
export interface DeliveryModeMethods {
  setVoiceDeliveryMode(mode: VoiceModeId, isEphemeral: boolean): void;
  revertToDefaultVoiceMode(): void;
  /** Takes emotion, mode and gesture from what a reply wants spoken. */
  triggerEmotionAndTextGesture(text: string): void;
  detectGestureFromText(text: string, emotion?: string): Gesture;
  /** A mode that was taken for one reply ends soon after all of that has been heard, or was stopped. */
  endModeOfTurn(): void;
  /** What the model is told about how it will be heard; "" in a short summary. */
  getDynamicVoiceModePromptInjection(ownersWords: string): string;
}

/** engine/step-and-bookmark-speech.ts */
export interface StepSpeechMethods {
  speakProjectDirectorCallout(text: string, settings: AppSettings, options?: { isBlockerOrFinalVerdict?: boolean }): void;
  advanceInstructionalStep(settings?: AppSettings): StepOutcome;
  repeatInstructionalStep(settings?: AppSettings): StepOutcome;
  /** With `makesRoom`, for somebody else who speaks. False where nothing is left to say. */
  bookmarkCurrentSpeechQueue(stop?: { makesRoom: boolean }): boolean;
  resumeBookmarkedSpeech(settings?: AppSettings): boolean;
}

/** engine/turn-voice.ts, text/…, synthesis/breath-sounds.ts */
export interface TurnVoiceMethods {
  /** What is to be heard of a text, by the active mode; maybe nothing. It may go on with what stood `before`. */
  cleanTextForSpeech(text: string, before?: string): string;
  /** The pace is the bot's: the owner's comes on top of it when it sounds. */
  getEmotionalVoiceParams(settings: AppSettings): { rate: number; pitch: number };
  getLockedKokoroParams(settings: AppSettings, preferredVoice?: string): { voice: string; speed: number };
  prependAcousticBreathOrSighToWav(wav: ArrayBuffer, cues: ExpressionCues, wordCount: number): ArrayBuffer;
  /** A new reply begins. */
  resetStreamingSpeech(): void;
}

/** playback/studio-audio.ts, playback/lip-sync.ts */
export interface PlaybackMethods {
  /** Ends with the sound, at a stop, or when the id is stale. Never rejects. */
  playAudioBlob(blob: Blob, abortId: number, rate?: number, emotion?: string, wantsGrin?: boolean): Promise<void>;
  /** Every way of speaking calls this before it begins: one voice sounds at a time, and `silencePlayback` ends it. */
  startSound(sound: SoundToStart): Sound;
  silencePlayback(): void;
  /** A reply that begins while something else is spoken lets that finish its sentence. */
  waitForSilence(): Promise<void>;
  scheduleStudioCtxIdleSuspend(): void;
  evaluateTextPhonemeTarget(timeMs: number): TextPhonemeTarget;
  getBotOutputAudioFeatures(phase?: number): BotOutputAudioFeatures;
}

/** synthesis/system-voice.ts */
export interface SystemVoiceMethods {
  speakSentenceWithSystemPromise(text: string, settings: AppSettings, abortId: number): Promise<void>;
  getAvailableVoices(): SpeechSynthesisVoice[];
}

/** synthesis/local-neural-voice.ts */
export interface LocalVoiceMethods {
  /** False when the sentence must be spoken by another voice. */
  synthesizeWithKokoroAndPlay(sentence: string, voiceId: string, settings: AppSettings, abortId: number): Promise<boolean>;
  synthesizeKokoroSentenceBlob(
    sentence: string, voiceId: string, speed: number, emotion: string, abortId: number, priority?: "high" | "prefetch",
  ): Promise<Blob | null>;
  auditionLocalRustEmotionalVoice(text?: string, settings?: AppSettings, emotion?: string): Promise<void>;
}

/** worker/kokoro-synthesis.ts */
export interface SynthesisMethods {
  /** Loads the local voice where that isn't done; answers at once. After a failure it waits, unless the owner has asked for it. */
  initKokoroWorker(isOwnersWish?: boolean): void;
  waitForKokoroReady(longestMs: number): Promise<boolean>;
  generateKokoroWavInWorker(
    text: string, voiceId: string, speed: number, isWhisper?: boolean, emotion?: string, priority?: "high" | "prefetch",
  ): Promise<ArrayBuffer>;
  /** Nothing that still waits is rendered. */
  forgetWaitingRenderings(): void;
}

/** synthesis/gemini-voice.ts, lasting-voice.ts, elevenlabs-voice.ts, f5tts-voice.ts, paired-computer-voice.ts, emotion-audition.ts, spoken-reply.ts */
export interface CloudVoiceMethods {
  /** These three reject when the next voice has to speak. */
  speakWithGemini(sentence: string, settings: AppSettings, abortId: number): Promise<void>;
  speakWithElevenLabs(text: string, settings: AppSettings, abortId: number): Promise<void>;
  speakWithF5TTS(text: string, settings: AppSettings, abortId: number): Promise<void>;
  /** The owner's computer renders for his phone; false when it doesn't. */
  speakThroughPairedComputer(sentence: string, settings: AppSettings, abortId: number): Promise<boolean>;
  synthesizeGeminiWavBlob(sentence: string, settings: AppSettings, abortId: number): Promise<Blob | null>;
  /** Has Gemini make a voice of its own for the bot, after its profile. Who asks keeps the profile that comes back. */
  mintPersistentCloudVoiceForProfile(
    profile: BotVoiceProfile, options?: { botId?: string; botName?: string },
  ): Promise<{ ok: true; voiceId: string; updatedProfile: BotVoiceProfile } | { ok: false; error: string; updatedProfile: BotVoiceProfile }>;
  /** Nothing where there is no such voice, or its rendering is too large to send. Never rejects. */
  synthesizeRemoteVoiceReplyDataUrl(reply: string, settings: AppSettings): Promise<string | undefined>;
  fetchElevenLabsVoices(apiKey: string): Promise<{ ok: boolean; voices: readonly VoicePreset[]; message: string }>;
  testF5Server(address: string): Promise<{ ok: boolean; message: string }>;
  auditionBotEmotion(emotion: string, text: string, settings: AppSettings, profile?: BotVoiceProfile, botId?: string): Promise<void>;
}

/** listening/… */
export interface ListeningMethods {
  startLiveVoiceSession(options: LiveSessionOptions): Promise<void>;
  /** At once: what isn't understood yet is dropped. */
  stopLiveVoiceSession(): void;
  /** Ends it once what the owner has said so far is understood. */
  finishLiveVoiceSession(): Promise<void>;
  setMicMuted(isMuted: boolean): boolean;
  setMicPausedForBotSpeech(isPaused: boolean): void;
  /** In this window, to the studio or into a recording of his voice. */
  isOwnerTalking(): boolean;
  /** The owner may answer without calling the studio by its name. */
  openAttentionWindow(): void;
  /** "Next" goes on with the steps that are read out; false when his words are for the model. Only to be asked while there are steps. */
  obeyTypedCommand(words: string, lastReply: string): boolean;
  getAvailableMicrophones(): Promise<MediaDeviceInfo[]>;
  /** Lets the owner hear what he has said last, as the studio has heard it; nothing after the session. */
  playLastRecordedMicAudio(): Promise<void>;
  enrollOwnerVoiceprintInteractive(
    ownerLabel?: string, onProgress?: (message: string, step: number, count: number) => void,
  ): Promise<{ ok: true; utteranceCount: number } | { ok: false; error: string }>;
  calibrateNearFieldNoiseFloorInteractive(
    onProgress?: (message: string) => void,
  ): Promise<{ ok: true; ambientDbfs: number; recommendedThresholdDbfs: number } | { ok: false; error: string }>;
  /** "" where nothing is understood. */
  transcribeAudioFileOrBuffer(file: Blob): Promise<string>;
}

export interface VoiceEngine
  extends VoiceEngineFields, SpeakingMethods, StreamReaderMethods, AudioTurnMethods, StatusMethods, DeliveryModeMethods, StepSpeechMethods, TurnVoiceMethods,
    PlaybackMethods, SystemVoiceMethods, LocalVoiceMethods, SynthesisMethods, CloudVoiceMethods, ListeningMethods {}
