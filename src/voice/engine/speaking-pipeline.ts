/*
 * Brings whole texts and streamed sentences to `speakSingleSentence`, one after the other, with a
 * pause between them. Both ways begin alike: they draw a new abort id, wait until nobody talks,
 * then take the audio turn and pause the microphone. `speechAbortId` is what holds this together:
 * raising it makes the loop that runs go stale, and a stale loop leaves without cleaning up, since
 * the state now belongs to whoever raised it. `stopSpeaking` therefore does its own cleaning.
 */
import { pause } from "#common/pause.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { voiceDeliveryModes } from "../catalogue/delivery-modes.ts";
import { splitSentences } from "../text/split-sentences.ts";
import { resolveEffectiveTtsEngine } from "./chosen-voice.ts";
import type { SpeakingMethods, VoiceEngine } from "./engine-context.ts";
import { createLookAhead, localLookahead } from "./look-ahead.ts";
import { createSentenceChain } from "./sentence-chain.ts";
import { enterMood } from "./sentence-mood.ts";

/** The cloud gets to render the first sentence before the second. */
const cloudPrefetchDelayMs = 500;
/**
 * Up to this length a first sentence is spoken whole.
 */
const longestWholeFirstSentence = 95;
/** Whoever goes on for longer without a breath is a machine or a film. */
const [lookEveryMs, longestWaitMs] = [100, 60_000];
const firstClause = /^(.{32,95}?[;:—,])\s+(.{20,})$/s;

/**
 * The methods call one another through `engine`, not through this object, so one that is replaced
 * there is used at once.
 */
export function createSpeakingPipeline(engine: VoiceEngine): SpeakingMethods {
  return {
    ...createSentenceChain(engine),
    ...createLookAhead(engine),

    // Takes the place of whatever is spoken. `onEnd` comes after the last sentence, and also
    // without `onStart` when there is nothing to say or the text may not be spoken. It doesn't
    // come when another speech or a stop took over.
    async speak(text, settings, { respectActiveSpeaker, speakerBotId, splitFirstClauseForLowLatency, onStart, onEnd } = {}) {
      if (typeof window === "undefined") return;
      const givesWay = respectActiveSpeaker && engine.isAnotherBotSpeaking(speakerBotId || engine.activeBotId);
      if (givesWay || !settings.voiceEnabled) return onEnd?.();
      if (!speakerBotId) engine.giveBackVoice?.();
      // Making room is no silence: `silenceCount` and the mode of the turn stay as they are.
      engine.stopSpeaking({ makesRoom: true });
      engine.uncachedCloudCallsInCurrentTurn = 0;
      // What the last text said must not decide the language, and with it the voice, of this one.
      engine.heardOfReply = "";
      engine.lockedTurnKokoroVoice = null;
      engine.lockedTurnKokoroSpeed = null;
      const sentences = splitSentences(engine.cleanTextForSpeech(text.trim()));
      if (sentences.length === 0) return onEnd?.();
      if (splitFirstClauseForLowLatency) sentences.splice(0, 1, ...splitFirstClause(sentences[0] ?? ""));

      const abortId = beginSpeech();
      if (engine.isOwnerTalking()) await untilSilent(abortId, engine.isOwnerTalking);
      // Something newer began during the wait. No turn was taken yet, so there is nothing to give
      // back.
      if (abortId !== engine.speechAbortId) return;
      takeTurn(speakerBotId);
      onStart?.();
      try {
        for (const [index, sentence] of sentences.entries()) {
          if (index > 0) await pauseBetweenSentences();
          if (abortId !== engine.speechAbortId) return;
          followStory(sentence, settings);
          // Set before the sentence is spoken, because the language is judged by the rest as well.
          // Of "One. Two. Three." it holds "Two." and "Three." during the first and nothing during
          // the last.
          engine.restOfText = sentences.slice(index + 1);
          lookAhead(engine.restOfText.slice(0, localLookahead), settings, abortId);
          await engine.speakSingleSentence(sentence, settings, abortId);
        }
      } finally {
        // Also reached by the stale return above. Giving the turn back then would take it from the
        // speech that came after.
        if (abortId === engine.speechAbortId) {
          giveTurnBack();
          engine.emitStatus({ activeEmotion: "neutral" });
          onEnd?.();
        }
      }
    },

    // The first sentence starts the loop; later ones are only added, and the running loop finds
    // them when it looks at the queue again.
    enqueueLiveSentence(sentence, settings) {
      engine.streamingSentenceQueue.push(sentence);
      if (!engine.isProcessingSentenceQueue) return void engine.processLiveSentenceQueue(settings);
      const abortId = engine.speechAbortId;
      // While nothing sounds yet, the first sentence is still being rendered. The id is taken now
      // and not when the timer ends, so the delayed call carries the id of its own speech.
      const isFirstUnderWay = resolveEffectiveTtsEngine(engine, settings) === "gemini" && !engine.getStatus().isSpeaking;
      if (isFirstUnderWay) setTimeout(engine.triggerLookaheadPrefetch, cloudPrefetchDelayMs, settings, abortId);
      else engine.triggerLookaheadPrefetch(settings, abortId);
    },

    async processLiveSentenceQueue(settings) {
      if (engine.isProcessingSentenceQueue) return;
      // Set before the first wait, or a second sentence arriving meanwhile would start a second
      // loop.
      engine.isProcessingSentenceQueue = true;
      engine.giveBackVoice?.();
      const abortId = beginSpeech();
      // What was begun in another window is heard to its end.
      const isAnybodyTalking = () => engine.isOwnerTalking() || engine.isAnotherWindowSpeaking();
      if (isAnybodyTalking()) await untilSilent(abortId, isAnybodyTalking);
      if (abortId !== engine.speechAbortId) return;
      takeTurn();
      try {
        for (let isFirst = true; engine.streamingSentenceQueue.length > 0; isFirst = false) {
          if (!isFirst) await pauseBetweenSentences();
          // Must come before the shift: a stale loop would take a sentence out of the queue of its
          // successor.
          if (abortId !== engine.speechAbortId) return;
          const sentence = engine.streamingSentenceQueue.shift() ?? "";
          followStory(sentence, settings);
          // The sentence to be spoken has left the queue, so this begins with the one after it.
          engine.triggerLookaheadPrefetch(settings, abortId);
          await engine.speakSingleSentence(sentence, settings, abortId);
          if (abortId !== engine.speechAbortId) return;
        }
      } finally {
        // When this loop is stale, the flag may already belong to a newer one. Clearing it would
        // let two loops speak side by side.
        if (abortId === engine.speechAbortId) {
          engine.isProcessingSentenceQueue = false;
          engine.prefetchedAudioMap.clear();
          giveTurnBack();
          engine.endModeOfTurn();
        }
      }
    },

    stopSpeaking({ makesRoom = false } = {}) {
      // Raised before playback is silenced: a loop that wakes from its sentence finds itself stale
      // and doesn't go on to the next.
      engine.speechAbortId++;
      if (!makesRoom) engine.silenceCount++;
      engine.streamingSentenceQueue = [];
      engine.restOfText = [];
      engine.prefetchedAudioMap.clear();
      engine.isProcessingSentenceQueue = false;
      engine.pendingVocalGesture = null;
      engine.pendingPlaybackMeta = null;
      // A reply that still streams in is not to begin again with its next sentence.
      engine.spokenTagCompleted = true;
      engine.silencePlayback();
      engine.forgetWaitingRenderings();
      engine.scheduleStudioCtxIdleSuspend();
      engine.releaseGlobalAudioTurnLock(!makesRoom);
      engine.emitStatus({ isSpeaking: false, isSpeechUnderWay: false, statusMessage: "", activeGesture: "none" });
      if (!makesRoom) engine.endModeOfTurn();
      // Outside a live session the microphone is left as it is.
      if (!engine.isLiveSession) return;
      engine.setMicPausedForBotSpeech(false);
      engine.openAttentionWindow();
    },
  };

  /** Gives the id under which the new speech goes on. */
  function beginSpeech(): number {
    engine.emitStatus({ isSpeechUnderWay: true });
    // Ends any older speech by the same step. In `speak` it is the second raise, after the one in
    // `stopSpeaking`.
    return ++engine.speechAbortId;
  }

  /** To speak in the middle of his sentence would cost him that: the microphone hears nothing meanwhile. */
  async function untilSilent(abortId: number, isAnybodyTalking: () => boolean): Promise<void> {
    const waitsUntil = performance.now() + longestWaitMs;
    // Ends for three reasons without telling which, so both callers compare the id afterwards.
    // After the longest wait, the speech begins in spite of the talking.
    while (isAnybodyTalking() && performance.now() < waitsUntil && abortId === engine.speechAbortId) await pause(lookEveryMs);
  }

  function takeTurn(speakerBotId?: string): void {
    engine.acquireGlobalAudioTurnLock(speakerBotId);
    engine.setMicPausedForBotSpeech(true);
  }

  // Undoes `takeTurn`. To be called only while the id is still one's own.
  function giveTurnBack(): void {
    engine.pendingPlaybackMeta = null;
    engine.releaseGlobalAudioTurnLock();
    engine.emitStatus({ isSpeaking: false, isSpeechUnderWay: false, statusMessage: "", activeGesture: "none" });
    engine.setMicPausedForBotSpeech(false);
  }

  /** What is rendered ahead begins in this sentence's mood. Only the local voice goes by the words. */
  function followStory(sentence: string, settings: AppSettings): void {
    if (resolveEffectiveTtsEngine(engine, settings) === "kokoro") enterMood(engine, settings, sentence);
  }

  /** Looks ahead at sentences that don't wait in the queue. */
  function lookAhead(next: string[], settings: AppSettings, abortId: number): void {
    // The real queue is back as soon as the call returns, so the look-ahead has to read the queue
    // before it first waits.
    const queue = engine.streamingSentenceQueue;
    engine.streamingSentenceQueue = next;
    engine.triggerLookaheadPrefetch(settings, abortId);
    engine.streamingSentenceQueue = queue;
  }

  function pauseBetweenSentences(): Promise<void> {
    // Looked up at each pause, so a change of mode counts from the next one on.
    const { interSentencePauseMs } = voiceDeliveryModes[engine.activeVoiceMode];
    return pause(interSentencePauseMs);
  }
}

/**
 * Gives one or two sentences to put in the place of the first. A sentence that is short enough, or
 * has no fitting mark, comes back whole.
 */
function splitFirstClause(sentence: string): string[] {
  const [, clause, rest] = (sentence.length > longestWholeFirstSentence && firstClause.exec(sentence)) || [];
  return clause && rest ? [clause, rest] : [sentence];
}
