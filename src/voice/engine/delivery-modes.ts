/*
 * Switches the manner in which the bot talks, and shows emotion and head gestures to match. Modes
 * come from three sides: the owner's setting, the owner's words in a prompt, and the tags that
 * models write. Only the first is saved; the other two are marked as ephemeral and end after the
 * turn or when the owner goes on to something else. The mode lives on the shared engine, while the
 * timers and the owner's wish belong to this closure.
 */
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { ownersVoiceMode, voiceDeliveryModes } from "../catalogue/delivery-modes.ts";
import { headGesture } from "../text/head-gesture.ts";
import { voiceModePrompt } from "../text/mode-prompts.ts";
import { detectVoiceModeFromPrompt, normalizeVoiceDeliveryMode } from "../text/voice-mode-detection.ts";
import type { VoiceModeId } from "../voice-types.ts";
import type { DeliveryModeMethods, VoiceEngine } from "./engine-context.ts";

const gestureMs = 2_400;
const modeRevertDelayMs = 4_500;
const firstWords = 260;
/**
 * The closing tag may be missing, so a block that is still being streamed already matches. The
 * lookahead keeps longer tag names out.
 */
const speechBlock = /<vyra_speak(?![\w-])([^<>]*)>([^]*?)(?:<\/vyra_speak>|$)/i;
/** In these the text isn't the bot's own talk. */
const modesWithoutGestures: readonly VoiceModeId[] = ["storyteller", "verbatim_reader", "instructional"];

export function createDeliveryModes(engine: VoiceEngine): DeliveryModeMethods {
  let gestureEnd: ReturnType<typeof setTimeout> | undefined;
  let modeEnd: ReturnType<typeof setTimeout> | undefined;
  /** Asked for in a prompt. Models and call-outs take others for a while, which he hasn't chosen. */
  let ownersWish: VoiceModeId | null = null;

  return {
    setVoiceDeliveryMode(mode, isEphemeral) {
      // An ephemeral mode set here is no wish, so the owner's next words without a mode end it.
      ownersWish = null;
      engine.emitStatus({ activeVoiceMode: mode, isVoiceModeEphemeral: isEphemeral });
      if (!isEphemeral) keepMode(mode);
    },

    revertToDefaultVoiceMode() {
      ownersWish = null;
      engine.instructionalContinuousOverride = false;
      engine.instructionalStepsQueue = [];
      engine.instructionalCurrentStepIdx = 0;
      engine.instructionalExtractedForCurrentTurn = false;
      engine.stopSpeaking();
      engine.emitStatus({ activeVoiceMode: "concise", isVoiceModeEphemeral: false, statusMessage: "Reverted to Summary (Default) voice mode" });
      keepMode("concise");
    },

    triggerEmotionAndTextGesture(text) {
      const [, attributes = "", speech = ""] = speechBlock.exec(text) ?? [];
      const emotion = attributeOf(attributes, "emotion") || engine.activeSpokenEmotion;
      const mode = normalizeVoiceDeliveryMode(attributeOf(attributes, "mode"));
      // Models write "concise" into every tag: it ends no other mode.
      const isNewMode = mode !== null && mode !== "concise" && mode !== engine.activeVoiceMode;
      if (isNewMode) engine.emitStatus({ activeVoiceMode: mode, isVoiceModeEphemeral: true });
      // Without a block, or with an empty one, the text itself is searched.
      const gesture = engine.detectGestureFromText((speech.trim() || text).slice(0, firstWords), emotion);
      engine.emitStatus({ activeEmotion: emotion, lastInteractionAt: Date.now(), ...(gesture !== "none" && { activeGesture: gesture }) });
      if (gesture === "none") return;
      // A gesture at 0 ms and another at 2000 ms end together at 4400. The first timer would cut
      // the second gesture off at 2400.
      clearTimeout(gestureEnd);
      gestureEnd = setTimeout(() => engine.emitStatus({ activeGesture: "none" }), gestureMs);
    },

    detectGestureFromText(text, emotion = engine.activeSpokenEmotion) {
      return modesWithoutGestures.includes(engine.activeVoiceMode) ? "none" : headGesture(text, emotion);
    },

    endModeOfTurn() {
      // The turn is over only when the tag is complete and neither sentences nor steps are
      // waiting.
      const isHeard = engine.spokenTagCompleted && engine.streamingSentenceQueue.length === 0 && engine.instructionalStepsQueue.length === 0;
      if (!isHeard || engine.isProcessingSentenceQueue) return;
      clearTimeout(modeEnd);
      modeEnd = setTimeout(() => {
        // Asked again after the delay, because speech may have started or the mode may have
        // changed in these 4.5 seconds.
        const isOver = !engine.isProcessingSentenceQueue && engine.isVoiceModeEphemeral && voiceDeliveryModes[engine.activeVoiceMode].autoRevertAfterTurn;
        if (isOver) engine.emitStatus({ activeVoiceMode: ownersVoiceMode(loadSettings()), isVoiceModeEphemeral: false });
      }, modeRevertDelayMs);
    },

    getDynamicVoiceModePromptInjection(ownersWords) {
      const { voiceEnabled, autoSpeak } = loadSettings();
      // Without automatic speech a prompt is still needed in a live session.
      if (!voiceEnabled || (!autoSpeak && !engine.isLiveSession)) return "";
      // A turn that the studio has begun itself ends no story that he listens to.
      if (ownersWords) followOwnersWords(ownersWords);
      return voiceModePrompt(engine.activeVoiceMode);
    },
  };

  function followOwnersWords(words: string): void {
    // Another story may follow at once.
    clearTimeout(modeEnd);
    const { mode, revertToDefault, continuousSteps } = detectVoiceModeFromPrompt(words);
    engine.instructionalContinuousOverride = continuousSteps ?? false;
    if (revertToDefault) {
      // In concise mode already, nothing is reset and running speech isn't stopped.
      if (engine.activeVoiceMode !== "concise") engine.revertToDefaultVoiceMode();
    } else if (mode) {
      // Noted even when the mode is already active: a mode that a model began then becomes the
      // owner's wish and can outlast the turn.
      ownersWish = mode;
      if (mode !== engine.activeVoiceMode) engine.emitStatus({ activeVoiceMode: mode, isVoiceModeEphemeral: true });
    } else if (engine.isVoiceModeEphemeral && !outlastsTurn(engine.activeVoiceMode)) {
      // He has gone on to something else. The steps of a walkthrough wait until he asks for the next one.
      engine.emitStatus({ activeVoiceMode: ownersVoiceMode(loadSettings()), isVoiceModeEphemeral: false });
    }
  }

  // True only for a mode that the owner asked for and that doesn't end by itself. The
  // instructional mode is left out, so other words end it.
  function outlastsTurn(mode: VoiceModeId): boolean {
    return mode === ownersWish && mode !== "instructional" && !voiceDeliveryModes[mode].autoRevertAfterTurn;
  }
}

/**
 * Takes single or double quotes and gives "" when the attribute is missing.
 */
function attributeOf(attributes: string, name: "emotion" | "mode"): string {
  return new RegExp(`\\b${name}\\s*=\\s*["']([^"']*)["']`, "i").exec(attributes)?.[1]?.trim() ?? "";
}

/** The owner's choice holds in all windows, and after a restart. */
function keepMode(mode: VoiceModeId): void {
  // Nothing is written when the setting already says so. The update isn't awaited.
  if (ownersVoiceMode(loadSettings()) !== mode) void updateSettings((settings) => ({ ...settings, voiceDeliveryMode: mode }));
}
