/*
 * Starts rendering the next sentences while one still sounds, and puts the promises into the
 * engine's shared map, where the key tells which voice and sentence they are for. With Gemini, one
 * sentence is prepared in the cloud, and the local voice joins in once the turn's budget is used
 * up. With another engine, only the local voice prepares anything. A stale abort id starts
 * nothing.
 */
import { setNewest } from "#common/keep-newest.ts";
import { voiceDeliveryModes } from "../catalogue/delivery-modes.ts";
import { geminiVoiceOf, localVoiceIdOf, resolveEffectiveTtsEngine } from "./chosen-voice.ts";
import type { SpeakingMethods, VoiceEngine } from "./engine-context.ts";
import { canLocalModelRead } from "./owners-language.ts";
import { geminiPrefetchKey, kokoroPrefetchKey } from "./prefetch-keys.ts";
import { moodsOf } from "./sentence-mood.ts";

/** Sentences that the local voice renders while another one sounds. */
export const localLookahead = 2;
/** What another voice has spoken instead must not fill the memory. */
const mostPrefetched = 8;
/** After so many paid renderings in a turn, the local voice stands by as well: a quota may end in the middle of a reply. */
const budgets = { short: 2, long: 6 };

export function createLookAhead(engine: VoiceEngine): Pick<SpeakingMethods, "triggerLookaheadPrefetch" | "triggerLookaheadPrefetchForKokoro"> {
  return {
    triggerLookaheadPrefetch(settings, abortId) {
      if (abortId !== engine.speechAbortId) return;
      if (resolveEffectiveTtsEngine(engine, settings) === "gemini") {
        const { bypassSentenceGuillotine } = voiceDeliveryModes[engine.activeVoiceMode];
        // The concise mode has the short budget even if its entry bypasses the guillotine.
        const budget = engine.activeVoiceMode !== "concise" && bypassSentenceGuillotine ? budgets.long : budgets.short;
        const isBudgetReached = engine.uncachedCloudCallsInCurrentTurn >= budget;
        // Only looks at the queue; taking the sentence out is left to whoever speaks it.
        const [next] = engine.streamingSentenceQueue;
        if (next) {
          prefetch(geminiPrefetchKey(geminiVoiceOf(engine, settings), next), () =>
            engine.synthesizeGeminiWavBlob(next, settings, abortId));
        }
        // The budget doesn't stop Gemini. With the short one, a count of 1 ends here, while at 2
        // the local voice renders as well.
        if (!isBudgetReached) return;
      }
      engine.triggerLookaheadPrefetchForKokoro(localVoiceIdOf(engine, settings), settings, abortId);
    },

    triggerLookaheadPrefetchForKokoro(voiceOverride, settings, abortId, next) {
      // If one of these is lacking, nothing is prepared and nobody is told.
      const isReady = engine.hardwareProfile.canRunLocalNeural && engine.kokoroState === "ready" && canLocalModelRead(engine);
      if (abortId !== engine.speechAbortId || !isReady) return;
      const { voice, speed } = engine.getLockedKokoroParams(settings, voiceOverride);
      // Sentences handed in by the caller are all rendered; only those from the queue are cut to
      // `localLookahead`.
      const { sentences, emotion: activeSpokenEmotion } = next
        ?? { sentences: engine.streamingSentenceQueue.slice(0, localLookahead), emotion: engine.activeSpokenEmotion };
      // Moods are worked out for the sentences together and matched by index.
      const moods = moodsOf({ activeVoiceMode: engine.activeVoiceMode, activeSpokenEmotion }, settings, sentences);
      for (const [index, sentence] of sentences.entries()) {
        prefetch(kokoroPrefetchKey(voice, engine.activeBotVoiceProfile, sentence), () =>
          engine.synthesizeKokoroSentenceBlob(sentence, voice, speed, moods[index] ?? "", abortId, "prefetch"));
      }
    },
  };

  function prefetch(key: string, render: () => Promise<Blob | null>): void {
    const renderings = engine.prefetchedAudioMap;
    // A rendering under way counts as there, and so does a failed one: it isn't tried again while
    // its entry remains.
    if (renderings.has(key)) return;
    // The promise is stored, not its result, so the entry exists before the sound does. A
    // rejection becomes null, and whoever awaits it needs no catch.
    setNewest(renderings, key, render().catch(() => null), mostPrefetched);
  }
}
