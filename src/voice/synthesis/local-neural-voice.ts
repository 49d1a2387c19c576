/*
 * Speaks with a model on the owner's machine, sentence by sentence. A sentence is taken from the
 * sounds rendered ahead, or rendered at once, and while it plays the look-ahead works on what
 * follows. The text passes through figures, accent, impediments and cues before it is rendered.
 * The abortId of a speech goes along with each step: once the engine's number has moved on, the
 * speech is stale and its remaining sounds are dropped. A result of false means that no piece has
 * been played to its end, so the caller may give the sentence to another voice, unless the speech
 * is stale.
 */
import { pause } from "#common/pause.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { accentDialectOptions, applyAccentDialect } from "../catalogue/accents.ts";
import { applySpeechImpediments } from "../catalogue/speech-impediments.ts";
import { paceOf, personaOf } from "../engine/chosen-voice.ts";
import type { LocalVoiceMethods, VoiceEngine } from "../engine/engine-context.ts";
import { isReplyEnglish } from "../engine/owners-language.ts";
import { kokoroPrefetchKey } from "../engine/prefetch-keys.ts";
import { enterMood } from "../engine/sentence-mood.ts";
import { extractExpressionCuesAndCleanText } from "../text/expression-cues.ts";
import { figuresInWords } from "../text/figures-in-words.ts";
import { splitSentences } from "../text/split-sentences.ts";
import { shapeTextPunctuationForEmotion } from "./emotion-shaping.ts";
import { cutForFirstSound } from "./first-clause.ts";
import { extractNormalized24kPcm16FromWav, wrapNormalized24kPcm16ToWav } from "./wav-shaping.ts";

/** The system's voice speaks sooner than a model that still loads. Where there is none, nobody would hear the sentence. */
const loadingPatienceMs = { withSystemVoice: 2200, alone: 60_000 };
const retryPauseMs = 120;
/** The sentence that is about to sound is asked for a moment after the one behind it, and goes first all the same. */
const prefetchDelayMs = 50;
/** Of shorter texts, most of the time is not the text's. */
const fewestMeasured = 20;
/**
 * The accepted range of speed, applied last, after whisper and emotion have had their say.
 */
const slowest = 0.86;
const fastest = 1.12;

const demonstration = [
  "<giggle> Hey there, it is so good to hear myself talk on your own machine!",
  "This is the local voice: no cloud hears it, and it costs no credits.",
  "<sigh> While this sentence plays, the next one is rendered, so there is no pause between the lines.",
  "And my face follows every word of it, as it sounds!",
].join(" ");
const demonstratedEmotions = ["flirty_pro", "empathetic"];

export function createLocalNeuralVoice(engine: VoiceEngine): LocalVoiceMethods {
  // A demonstration with number 7 is stale as soon as the engine counts 8. This is asked again
  // after the waits, since a stop can come during any of them.
  const isStale = (abortId: number) => abortId !== engine.speechAbortId;
  /** As the last rendering took that somebody waited for. */
  let renderMsPerCharacter = 20;

  return {
    async synthesizeWithKokoroAndPlay(sentence, voiceId, settings, abortId) {
      // A phone counts as having a system voice, even if the browser lists none.
      const hasSystemVoice = engine.getAvailableVoices().length > 0 || getPhoneBridge() !== null;
      const isReady = await engine.waitForKokoroReady(hasSystemVoice ? loadingPatienceMs.withSystemVoice : loadingPatienceMs.alone);
      if (!isReady || isStale(abortId)) return false;
      const emotion = enterMood(engine, settings, sentence);
      if (engine.pendingPlaybackMeta) engine.pendingPlaybackMeta.emotion = emotion;

      const { voice, speed } = engine.getLockedKokoroParams(settings, voiceId);
      // Voice, profile and sentence have to be the same as when the look-ahead stored its sound;
      // otherwise it is not found and the sentence is rendered twice.
      const key = kokoroPrefetchKey(voice, engine.activeBotVoiceProfile, sentence);
      const prefetched = engine.prefetchedAudioMap.get(key);
      // Taken out before it is awaited, so the same sentence later in the reply does not find a
      // used entry.
      engine.prefetchedAudioMap.delete(key);
      let unheard = [sentence];
      let isBegun = false;
      try {
        const renderedAhead = await prefetched;
        if (isStale(abortId)) return true;
        // The look-ahead may have stored nothing, or a promise that gives null; in both cases the
        // sentence is rendered now.
        const renderings = renderedAhead ? [renderedAhead] : renderNow();
        // Comes after the requests for this sentence, so that those are under way first, and
        // before the playing, so that the next one is rendered while this one sounds.
        engine.triggerLookaheadPrefetchForKokoro(voiceId, settings, abortId);
        for (const rendering of renderings) {
          const blob = await rendering;
          if (isStale(abortId) || !blob) return true;
          await engine.playAudioBlob(blob, abortId, 1, emotion, extractExpressionCuesAndCleanText(sentence, emotion).wantsGrin);
          // Shortened only once a piece has been played, so after a failure it holds exactly what
          // the owner has not heard.
          unheard = unheard.slice(1);
          isBegun = true;
        }
        return true;
      } catch (error) {
        if (isStale(abortId)) return true;
        console.warn("Kokoro worker synthesis error:", error);
        // Nothing has been heard, so the caller can let another voice speak the whole sentence.
        if (!isBegun) return false;
        // The next voice would begin the sentence anew.
        await engine.speakSentenceWithSystemPromise(unheard.join(" "), settings, abortId);
        return true;
      }

      /** Of a long sentence, its clauses: each sounds while the next one is rendered. */
      function renderNow(): Promise<Blob | null>[] {
        const start = performance.now();
        unheard = cutForFirstSound(sentence, renderMsPerCharacter, paceOf(settings));
        const [first = sentence, ...rest] = unheard;
        const render = (piece: string) => engine.synthesizeKokoroSentenceBlob(piece, voice, speed, emotion, abortId, "high");
        const beginning = render(first).then((blob) => {
          // 40 characters in 1000 ms make 25 ms each. The next sentence of 60 characters is then
          // expected to take 1500 ms and may be cut, while at 10 ms each it would take 600 and
          // stay whole.
          if (first.length >= fewestMeasured) renderMsPerCharacter = (performance.now() - start) / first.length;
          return blob;
        });
        // All pieces are asked for at once, and the array keeps the order in which they are
        // played.
        const renderings = [beginning, ...rest.map(render)];
        // One may fail while another still sounds.
        void Promise.allSettled(renderings);
        return renderings;
      }
    },

    async synthesizeKokoroSentenceBlob(sentence, voiceId, speed, emotion, abortId, priority = "high") {
      if (priority === "prefetch") await pause(prefetchDelayMs);
      // A stop during the delay above spares the host the request.
      if (isStale(abortId)) return null;
      const profile = engine.activeBotVoiceProfile;
      // Figures become words before the accent is applied, so it can shape them like the rest of
      // the sentence.
      const accented = applyAccentDialect(figuresInWords(sentence, isReplyEnglish(engine)), profile?.accent ?? "", profile?.accentIntensity);
      // Who is out of breath sighs, too.
      const cues = extractExpressionCuesAndCleanText(applySpeechImpediments(accented, profile?.speechImpediments ?? [], profile?.impedimentIntensity), emotion);
      const { shapedText, speedMultiplier } = shapeTextPunctuationForEmotion(cues.spokenText, emotion, cues.wantsWhisper);
      // With a speed of 1, a calm whisper gives 0.94 × 0.92 = 0.865. An excited voice at 1.1 gives
      // 1.1 × 1.06 = 1.166, which is held to 1.12 below.
      const pace = (cues.wantsWhisper ? Math.min(speed, 0.94) : speed) * speedMultiplier;
      const render = () => engine.generateKokoroWavInWorker(
        shapedText, voiceForAccent(voiceId, profile?.accent), Math.min(fastest, Math.max(slowest, pace)), cues.wantsWhisper, emotion, priority,
      );
      // One more try; if it fails as well, its error goes to the caller. A stale speech does not
      // try again.
      const wav = await render().catch(async (error: unknown) => {
        await pause(retryPauseMs);
        if (isStale(abortId)) throw error;
        return render();
      });
      if (isStale(abortId)) return null;
      const clean = wrapNormalized24kPcm16ToWav(extractNormalized24kPcm16FromWav(wav));
      const wordCount = shapedText.split(/\s+/).length;
      return new Blob([engine.prependAcousticBreathOrSighToWav(clean, cues, wordCount)], { type: "audio/wav" });
    },

    async auditionLocalRustEmotionalVoice(text = demonstration, settings = loadSettings(), emotion) {
      if (typeof window === "undefined") return;
      engine.stopSpeaking();
      // Taken after the stop, which makes earlier numbers stale. Taken before, it would be stale
      // itself.
      const abortId = ++engine.speechAbortId;
      const voiceId = engine.activeBotVoiceProfile?.kokoroVoiceId || personaOf(engine, settings).kokoroVoiceId;
      engine.setMicPausedForBotSpeech(true);
      engine.emitStatus({ statusMessage: "Preparing the local voice ($0.00 • your current setup stays)..." });
      const sentences = splitSentences(text);
      // An emotion given by the caller holds for all sentences. Otherwise the first two have their
      // own, and from the third on it is excited.
      const moodAt = (index: number) => emotion ?? demonstratedEmotions[index] ?? "excited";
      for (const [index, sentence] of sentences.entries()) {
        const felt = moodAt(index);
        const { spokenText, primaryVocalGesture } = extractExpressionCuesAndCleanText(sentence, felt);
        engine.activeSpokenEmotion = felt;
        // Has to be there before the sentence is spoken, as synthesizeWithKokoroAndPlay writes the
        // emotion it settles on into it.
        engine.pendingPlaybackMeta = {
          spokenText,
          emotion: felt,
          gesture: engine.detectGestureFromText(sentence, felt),
          vocalGesture: primaryVocalGesture,
          statusMessage: `Local voice ${index + 1}/${sentences.length} (${felt} • $0.00 • your current setup stays)`,
        };
        const next = sentences[index + 1];
        if (next) engine.triggerLookaheadPrefetchForKokoro(voiceId, settings, abortId, { sentences: [next], emotion: moodAt(index + 1) });
        const isSpoken = await engine.synthesizeWithKokoroAndPlay(sentence, voiceId, settings, abortId);
        // The system's voice gets the text without its cues, which it would read aloud.
        if (!isSpoken && !isStale(abortId)) await engine.speakSentenceWithSystemPromise(spokenText, settings, abortId);
        if (isStale(abortId)) return;
      }
      // Reached only by a demonstration that has run to its end. A stale one has returned above
      // and leaves the state to whatever took its place.
      engine.prefetchedAudioMap.clear();
      engine.pendingPlaybackMeta = null;
      engine.emitStatus({ isSpeaking: false, statusMessage: "", activeGesture: "none", activeEmotion: "neutral" });
      engine.setMicPausedForBotSpeech(false);
    },
  };
}

/** Some accents sound right only with a British voice. */
function voiceForAccent(voiceId: string, accent = ""): string {
  // An unknown accent, or none, leaves the voice as it is.
  if (!accentDialectOptions.find(({ id }) => id === accent)?.preferredBritishKokoro) return voiceId;
  if (voiceId.startsWith("am_")) return "bm_george";
  // A voice such as "bf_emma" stays; "af_" voices and "aoede_local_hd" are exchanged below.
  if (!voiceId.startsWith("af_") && voiceId !== "aoede_local_hd") return voiceId;
  return accent === "high_elf" || accent === "pixie_fairy" ? "bf_isabella" : "bf_emma";
}
