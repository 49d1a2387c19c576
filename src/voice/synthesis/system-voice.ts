import { speakOnPhone } from "#platform/phone/phone-speech.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { localVoiceIdOf, paceOf, personaOf } from "../engine/chosen-voice.ts";
import type { SystemVoiceMethods, VoiceEngine } from "../engine/engine-context.ts";
import { voicesOfOwnersLanguage } from "../engine/owners-language.ts";
import { staysOnMachine } from "./personal-data-test.ts";

const msPerCharacter = 68;
/** Without a voice or a sound device, the synthesiser may never say that it has begun, or ended. */
const longestStartMs = 3000;
const spareEndMs = 5000;

/** In the languages that the studio's users hear. "Paul" is no "Paulina". */
const mensNames = /david|\bmark\b|george|guy|ryan|christopher|daniel|\bmale|\b(?:adam|claude|conrad|cosimo|frank|henri|jorge|luca|pablo|paul|pavel|raul|stefan|thomas|diego|eddy|jacques|juan|markus|martin|nicolas|reed|rocko|viktor|xander|yannick)\b/i;
const britishNames = /hazel|sonia|libby/i;
const womensNames = /zira|aria|jenny|samantha|natural/i;

/** The device's own voice: it needs no model, no network and no credits. */
export function createSystemVoice(engine: VoiceEngine): SystemVoiceMethods {
  // The browser begins to look for voices when it is first asked.
  getAvailableVoices();

  return {
    getAvailableVoices,

    async speakSentenceWithSystemPromise(text, settings, abortId) {
      if (abortId !== engine.speechAbortId || typeof window === "undefined") return;
      const { rate: botsPace, pitch } = engine.getEmotionalVoiceParams(settings);
      const rate = botsPace * paceOf(settings);
      if (speakOnPhone(text, rate, pitch)) {
        const estimatedMs = Math.min(18_000, Math.max(1200, msPerCharacter * text.length)) / paceOf(settings);
        const sound = engine.startSound({ silence: () => {}, longestMs: estimatedMs });
        engine.commitPendingPlaybackStart();
        return sound.ended;
      }
      if (typeof speechSynthesis === "undefined") return;
      // Some of the browser's voices are rendered by its maker.
      const isPrivate = staysOnMachine(text, settings);
      const voices = getAvailableVoices().filter(({ localService }) => localService || !isPrivate);
      const voice = chooseVoice(voices, settings) ?? (isPrivate ? voices[0] : null);
      if (isPrivate && !voice) return;
      const utterance = new SpeechSynthesisUtterance(text);
      Object.assign(utterance, { rate, pitch, voice });
      return speakInBrowser(utterance, abortId);
    },
  };

  function speakInBrowser(utterance: SpeechSynthesisUtterance, abortId: number): Promise<void> {
    const estimatedMs = (msPerCharacter * utterance.text.length) / utterance.rate;
    const sound = engine.startSound({ silence: silenceBrowser, longestMs: longestStartMs + estimatedMs + spareEndMs });
    const startTimer = setTimeout(sound.end, longestStartMs);
    utterance.onstart = () => {
      clearTimeout(startTimer);
      if (abortId === engine.speechAbortId) engine.commitPendingPlaybackStart();
    };
    utterance.onend = sound.end;
    utterance.onerror = sound.end;
    speechSynthesis.speak(utterance);
    return sound.ended.finally(() => {
      clearTimeout(startTimer);
      // Some browsers forget an utterance that nobody holds, and never tell of its end.
      utterance.onstart = null;
    });
  }

  /** Null for the browser's own choice. */
  function chooseVoice(voices: SpeechSynthesisVoice[], settings: AppSettings): SpeechSynthesisVoice | null {
    if (settings.selectedVoiceURI && !engine.activeBotVoiceProfile) {
      return voices.find(({ voiceURI }) => voiceURI === settings.selectedVoiceURI) ?? null;
    }
    const localVoice = localVoiceIdOf(engine, settings);
    const isMale = personaOf(engine, settings).gender === "Male" || /^[ab]m_/.test(localVoice);
    const own = voicesOfOwnersLanguage(engine, voices);
    const understood = own.length > 0 ? own : voices.filter(({ lang }) => /^en/i.test(lang));
    // "Natural" and "en-GB" say nothing of who speaks.
    const fitting = understood.filter(({ name }) => mensNames.test(name) === isMale);
    const british = localVoice.startsWith("bf_")
      ? (fitting.find(({ name }) => britishNames.test(name)) ?? fitting.find(({ lang }) => /^en[-_]GB$/i.test(lang)))
      : undefined;
    return british ?? fitting.find(({ name }) => isMale || womensNames.test(name)) ?? fitting[0] ?? understood[0] ?? voices[0] ?? null;
  }
}

function getAvailableVoices(): SpeechSynthesisVoice[] {
  return typeof speechSynthesis === "undefined" ? [] : speechSynthesis.getVoices();
}

/** After a sentence there is nothing to cancel, and the next one might go with it. */
function silenceBrowser(): void {
  if (speechSynthesis.speaking || speechSynthesis.pending) speechSynthesis.cancel();
}
