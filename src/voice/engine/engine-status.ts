/*
 * Joins two sources into the one status that screens observe: fields kept in this closure, and
 * fields of the engine. A patch is first split between the two, then the whole status is built
 * anew and published. A change made directly to an engine field therefore shows only after the
 * next `emitStatus`, which may be called without a patch for just that.
 */
import { withoutUndefined } from "#common/without-undefined.ts";
import { observable } from "#platform/state/observable.ts";
import type { VoiceStatus, VoiceStatusPatch } from "../voice-types.ts";
import { createActiveVoiceProfile } from "./active-voice-profile.ts";
import type { StatusMethods, VoiceEngine } from "./engine-context.ts";
import { createHardwareProfile } from "./hardware-profile.ts";

/**
 * Both patterns expect lower-case text and match whole words only.
 */
const soundsUpset = /\b(?:ugh|wtf|damn|dammit|broken|not working|annoying|frustrated|angry|stupid|fix this|wrong|hate)\b/;
const soundsPleased = /\b(?:thanks|thank you|awesome|great|love|cute|sweet|perfect|nice)\b/;

/** What only the status tells; the rest of it stands in the engine's fields. */
type OwnFields = Pick<
  VoiceStatus,
  | "isListening" | "isTranscribing" | "isSpeaking" | "isSpeechUnderWay" | "audioLevel" | "liveInterimText" | "kokoroProgress" | "statusMessage" | "userFrustrated"
  | "currentSpokenSentence" | "lastInteractionAt"
>;

export function createEngineStatus(engine: VoiceEngine): StatusMethods {
  let own: OwnFields = {
    isListening: false,
    isTranscribing: false,
    isSpeaking: false,
    isSpeechUnderWay: false,
    audioLevel: 0,
    liveInterimText: "",
    kokoroProgress: 0,
    statusMessage: "",
    userFrustrated: false,
    currentSpokenSentence: "",
    lastInteractionAt: 0,
  };
  // Covers the engine's emotion in the published status while it isn't empty, and leaves the
  // engine's own field as it was.
  let sentenceEmotion = "";
  // Builds a status at once, so the engine's fields, above all the list of steps, must be filled
  // before this part is created.
  const status = observable(wholeStatus());

  return {
    status,
    getStatus: status.getState,
    subscribe: status.subscribe,
    emitStatus(patch = {}) {
      take(patch);
      status.update(wholeStatus());
    },
    ...createHardwareProfile(engine),
    ...createActiveVoiceProfile(engine),
  };

  /** What the patch says itself holds over what follows from the owner's words. */
  function take(patch: VoiceStatusPatch): void {
    // What is named here belongs to the engine or to `sentenceEmotion`; whatever is left over goes
    // into `own`.
    const { isLiveSession, isMicMuted, kokoroState, activeEmotion, activeVoiceMode, isVoiceModeEphemeral, activeGesture, sentenceEmotion: emotionNow, ...ownPatch } = patch;
    const { liveInterimText, currentSpokenSentence } = patch;
    // An empty interim text counts as activity too, whereas `isListening: false` alone doesn't.
    const isActive = patch.isListening || patch.isSpeaking || liveInterimText !== undefined;
    const mood = moodOf(liveInterimText);
    // Has to come before `own` is replaced, since it compares with the old sentence. The same
    // sentence sent again doesn't restart its clock.
    if (currentSpokenSentence !== undefined && currentSpokenSentence !== own.currentSpokenSentence) engine.sentenceStartedAtMs = performance.now();
    // Later spreads win: a `userFrustrated` in the patch beats the mood, and a key that is present
    // but undefined erases nothing.
    own = { ...own, ...(isActive && { lastInteractionAt: Date.now() }), ...(mood && { userFrustrated: mood.userFrustrated }), ...withoutUndefined(ownPatch) };

    engine.isLiveSession = isLiveSession ?? engine.isLiveSession;
    engine.isMicMuted = isMicMuted ?? engine.isMicMuted;
    engine.kokoroState = kokoroState ?? engine.kokoroState;
    engine.activeSpokenEmotion = activeEmotion ?? mood?.activeEmotion ?? engine.activeSpokenEmotion;
    // A new general emotion or the end of speaking also clears the sentence's emotion, unless the
    // same patch brings another. Other patches leave it alone.
    if (emotionNow !== undefined || activeEmotion !== undefined || patch.isSpeaking === false) sentenceEmotion = emotionNow ?? "";
    engine.activeVoiceMode = activeVoiceMode ?? engine.activeVoiceMode;
    engine.isVoiceModeEphemeral = isVoiceModeEphemeral ?? engine.isVoiceModeEphemeral;
    engine.activeGesture = activeGesture ?? engine.activeGesture;
  }

  // Steps are counted from 0 in the engine and from 1 here: index 0 of three steps is shown as 1
  // of 3. Without steps or a bookmark, their keys are absent instead of zero.
  function wholeStatus(): VoiceStatus {
    const { instructionalStepsQueue: steps, pausedQueueSnapshot: bookmark } = engine;
    return {
      ...own,
      isLiveSession: engine.isLiveSession,
      isMicMuted: engine.isMicMuted,
      kokoroState: engine.kokoroState,
      activeEmotion: sentenceEmotion || engine.activeSpokenEmotion || "flirty_pro",
      activeGesture: engine.activeGesture,
      hardwareProfile: engine.hardwareProfile,
      humanExpressionsEnabled: engine.humanExpressionsEnabled,
      activeVoiceMode: engine.activeVoiceMode,
      isVoiceModeEphemeral: engine.isVoiceModeEphemeral,
      ...(steps.length > 0 && { instructionalStepIndex: engine.instructionalCurrentStepIdx + 1, instructionalTotalSteps: steps.length }),
      hasBookmarkedSpeech: (bookmark?.sentences.length ?? 0) > 0,
      ...(bookmark && { bookmarkedMode: bookmark.mode, bookmarkedRemainingCount: bookmark.sentences.length }),
    };
  }
}

/**
 * Null means that the words tell no mood, and the caller then keeps the last one. Upset words are
 * tested first.
 */
function moodOf(words = ""): { userFrustrated: boolean; activeEmotion: string } | null {
  const said = words.toLowerCase();
  if (soundsUpset.test(said)) return { userFrustrated: true, activeEmotion: "empathetic" };
  return soundsPleased.test(said) ? { userFrustrated: false, activeEmotion: "flirty_pro" } : null;
}
