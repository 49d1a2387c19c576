/*
 * Speaks one sentence by asking voices in turn until one takes it. Before any is asked, the words,
 * emotion and gesture are staged in `pendingPlaybackMeta`; `commitPendingPlaybackStart` publishes
 * them, so that the face changes when a voice begins and not when it is asked. A voice that throws
 * or answers false leaves the sentence to the next. The abort id is compared again after waiting,
 * because a stop or a newer speech may have come meanwhile.
 */
import { reasonOf } from "#common/text/reason-of.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { extractExpressionCuesAndCleanText } from "../text/expression-cues.ts";
import { localVoiceIdOf, personaOf, resolveEffectiveTtsEngine } from "./chosen-voice.ts";
import type { SpeakingMethods, VoiceEngine } from "./engine-context.ts";
import { canLocalModelRead } from "./owners-language.ts";

/**
 * Counted from the start of the sentence: a longer one goes on after its gesture has gone back to
 * "none".
 */
const gestureMs = 2_200;
/** Enough to tell the language of a reply. */
const keptOfReply = 500;

/**
 * Sounds missing here are shown as "whisper".
 */
const emotionsOfSounds: Record<string, string> = {
  giggle: "happy", laugh: "happy", chuckle: "sassy", smirk: "sassy", sigh: "empathetic", gasp: "excited",
};
const soundMs: Record<string, number> = { laugh: 1_150, sigh: 1_100 };

/**
 * One candidate of the chain. Building it starts nothing: `speak` runs only when the voices before
 * it have passed.
 */
interface Voice {
  /** False, like a failure, leaves the sentence to the next voice. */
  speak: () => Promise<boolean | void>;
  failure: string;
}

/** Speaks one sentence with the voice that was chosen, or with the next one that can. */
export function createSentenceChain(
  engine: VoiceEngine,
): Pick<SpeakingMethods, "speakSingleSentence" | "commitPendingPlaybackStart" | "playExpressiveVocalSound"> {
  // Lives as long as the engine's chain, so a warning is also compared with that of the sentence
  // before.
  let lastWarning = "";
  let gestureEnd: ReturnType<typeof setTimeout> | undefined;

  return {
    // Resolves once a voice has taken the sentence, and also when all of them failed: a failing
    // voice doesn't throw out of here, so the caller goes on with its next sentence.
    async speakSingleSentence(sentence, settings, abortId) {
      if (isStale(abortId)) return;
      const { spokenText, primaryVocalGesture } = extractExpressionCuesAndCleanText(sentence, engine.activeSpokenEmotion);
      // One letter or digit of any script is enough: "4711." is spoken, "..." is not. A sentence
      // that was only a sound is played here, without staging anything or counting as text of the
      // reply.
      if (!/[\p{L}\p{N}]/u.test(spokenText)) {
        if (primaryVocalGesture) engine.playExpressiveVocalSound(primaryVocalGesture);
        return;
      }
      engine.pendingVocalGesture = primaryVocalGesture;
      // The gesture is read from the raw sentence, since the cues are gone from `spokenText`. The
      // status message stays empty until a voice fills it in through `tellVoice`.
      engine.pendingPlaybackMeta = {
        spokenText,
        emotion: engine.activeSpokenEmotion || "flirty_pro",
        gesture: engine.detectGestureFromText(sentence, engine.activeSpokenEmotion),
        vocalGesture: primaryVocalGesture,
        statusMessage: "",
      };
      // Must come before `voicesFor`, which reads it to learn the language of the reply. The end
      // of the text is kept, not its beginning.
      engine.heardOfReply = `${engine.heardOfReply} ${spokenText}`.slice(-keptOfReply);
      // A reply may come before the studio has looked at the machine: it keeps one voice from its first sentence on.
      if (!engine.hardwareProfile.checked) await engine.assessHardwareCapability();
      for (const { speak, failure } of voicesFor(sentence, spokenText, settings, abortId)) {
        if (isStale(abortId)) return;
        try {
          // Only a plain false passes the sentence on. A voice that resolves with nothing has
          // spoken it.
          if ((await speak()) !== false) return;
        } catch (error) {
          const warning = `${failure} ${reasonOf(error)}`;
          // Without a key, it would be the same for every sentence.
          if (!isStale(abortId) && warning !== lastWarning) console.warn(failure, error);
          lastWarning = warning;
        }
      }
    },

    // Takes the staged data away before publishing it, so a second call for the same sentence
    // starts neither gesture nor sound again.
    commitPendingPlaybackStart() {
      const meta = engine.pendingPlaybackMeta;
      // The sentence goes on: face and gesture follow it already.
      if (!meta) return engine.emitStatus({ isSpeaking: true });
      const { gesture: activeGesture, vocalGesture, statusMessage } = meta;
      engine.pendingPlaybackMeta = null;
      engine.pendingVocalGesture = null;
      // The last sentence's timer would cut this gesture short: when this sentence starts 1,000 ms
      // after that one, it would end after 1,200 ms instead of 2,200.
      clearTimeout(gestureEnd);
      if (activeGesture !== "none") gestureEnd = setTimeout(() => engine.emitStatus({ activeGesture: "none" }), gestureMs);
      engine.sentenceStartedAtMs = performance.now();
      // An empty status message is left out, so that it doesn't wipe the one that is shown.
      engine.emitStatus({
        isSpeaking: true, activeGesture, currentSpokenSentence: meta.spokenText, sentenceEmotion: meta.emotion, ...(statusMessage && { statusMessage }),
      });
      if (vocalGesture) engine.playExpressiveVocalSound(vocalGesture);
    },

    // Makes no sound itself: it sets the emotion and tells the window. A "sigh" becomes
    // "empathetic" at intensity 0.85 for 1,100 ms; a sound in neither table becomes "whisper" for
    // 900 ms.
    playExpressiveVocalSound(gesture) {
      if (typeof window === "undefined") return;
      engine.emitStatus({ sentenceEmotion: emotionsOfSounds[gesture] ?? "whisper", lastInteractionAt: Date.now() });
      sendWindowEvent("daravor-vocal-gesture", {
        gesture, intensity: gesture === "laugh" ? 1 : 0.85, durationMs: soundMs[gesture] ?? 900, timestamp: Date.now(),
      });
    },
  };

  function isStale(abortId: number): boolean {
    return abortId !== engine.speechAbortId;
  }

  // With "gemini" chosen on a machine that can run the local model, the order is paired computer,
  // gemini, local, system. Some voices get the raw `sentence` with its cues, others only the
  // cleaned `spokenText`.
  function voicesFor(sentence: string, spokenText: string, settings: AppSettings, abortId: number): Voice[] {
    const chosen = resolveEffectiveTtsEngine(engine, settings);
    const persona = personaOf(engine, settings);
    const { canRunLocalNeural, precision, deviceModel } = engine.hardwareProfile;

    const elevenLabs: Voice = {
      speak: () => engine.speakWithElevenLabs(spokenText, settings, abortId),
      failure: "ElevenLabs synthesis fallback to Local Studio Neural voice:",
    };
    const f5tts: Voice = {
      speak: () => engine.speakWithF5TTS(spokenText, settings, abortId),
      failure: "F5-TTS fallback to Local Studio Neural voice:",
    };
    const pairedComputer: Voice = {
      speak: () => engine.speakThroughPairedComputer(sentence, settings, abortId),
      failure: "The paired computer did not speak:",
    };
    const gemini: Voice = {
      speak: () => engine.speakWithGemini(sentence, settings, abortId),
      failure: "Studio HD / Cloner fallback to Aoede-Local Expressive Neural voice:",
    };
    const local: Voice = {
      speak() {
        const emotion = engine.activeSpokenEmotion || "flirty_pro";
        tellVoice(`Speaking Locally (${persona.geminiVoiceName} ${precision.toUpperCase()} Neural • ${emotion} • 0 Credits)...`);
        return engine.synthesizeWithKokoroAndPlay(sentence, localVoiceIdOf(engine, settings), settings, abortId);
      },
      failure: "Local neural voice fallback to the system voice:",
    };
    const system: Voice = {
      // Silence comes first, and only then the message, so it is set just before this voice
      // begins.
      async speak() {
        await engine.waitForSilence();
        tellVoice(`Speaking via Zero-Lag Hardware Voice (${deviceModel || "Desktop PC"})...`);
        return engine.speakSentenceWithSystemPromise(spokenText, settings, abortId);
      },
      failure: "The system voice failed:",
    };
    // ElevenLabs and F5-TTS go before the paired computer, gemini after it. The system voice has
    // no condition and stands last, so the list is never empty.
    return [
      ...(chosen === "elevenlabs" ? [elevenLabs] : []),
      ...(chosen === "f5tts" ? [f5tts] : []),
      pairedComputer,
      ...(chosen === "gemini" ? [gemini] : []),
      ...(canRunLocalNeural && chosen !== "system" && canLocalModelRead(engine) ? [local] : []),
      system,
    ];
  }

  /** Shown when the voice is heard: it may fail, too. */
  function tellVoice(statusMessage: string): void {
    // Nothing is staged any more once the sentence was committed or stopped; a late message is
    // then dropped. When a voice fails, the next one's message replaces its own.
    if (engine.pendingPlaybackMeta) engine.pendingPlaybackMeta.statusMessage = statusMessage;
  }
}
