/*
 * Speaks short director callouts, leads the owner through a walkthrough one step at a time, and
 * puts speech aside to take it up later. All state lives on the engine: the steps with their
 * index, the voice mode and one bookmark. Callouts go through `feedStreamingText`, while steps and
 * resumed text become sentences that `sayAll` puts into the streaming queue. Methods that start
 * such speech stop the current one first, since `sayAll` replaces the queue.
 */
import type { AppSettings } from "#settings/app-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { ownersVoiceMode } from "../catalogue/delivery-modes.ts";
import { directorCallout } from "../text/director-callout.ts";
import { withRemark } from "../text/instructional-steps.ts";
import { splitSentences } from "../text/split-sentences.ts";
import type { StepSpeechMethods, VoiceEngine } from "./engine-context.ts";

export function createStepAndBookmarkSpeech(engine: VoiceEngine): StepSpeechMethods {
  return {
    speakProjectDirectorCallout(text, settings, { isBlockerOrFinalVerdict } = {}) {
      // Read before the status changes, because the last line of this method may have to put these
      // two back.
      const { activeVoiceMode, isVoiceModeEphemeral } = engine;
      const isSilent = activeVoiceMode === "copilot_silent";
      const callout = directorCallout(text, settings.speechVerbosity, isBlockerOrFinalVerdict || undefined);
      if (!settings.voiceEnabled || !callout || (isSilent && !isBlockerOrFinalVerdict)) return;
      // A story that it breaks into goes on as a story, and to its end.
      const isBetween = isSilent || !engine.spokenTagCompleted || engine.getStatus().isSpeechUnderWay;
      // This has to come before the text is fed: in "copilot_silent" the stream reader returns
      // without speaking, and even an urgent callout would be lost.
      engine.emitStatus({ activeVoiceMode: "project_director", isVoiceModeEphemeral: true });
      // Without it, the stream reader could take the callout for a continuation of the reply it is
      // still reading.
      engine.startNewStepSpeech();
      engine.feedStreamingText(`<vyra_speak emotion="calm" mode="project_director">${callout}</vyra_speak>`, { ...settings, autoSpeak: true }, true);
      if (isBetween) engine.emitStatus({ activeVoiceMode, isVoiceModeEphemeral });
    },

    // Moves on from the step heard last. With three steps and the index at 0, it speaks the second
    // and offers Step 3; the next call speaks the third, empties the queue, and a call after that
    // gets `ok: false`.
    advanceInstructionalStep(settings = loadSettings()) {
      const steps = engine.instructionalStepsQueue;
      const totalSteps = steps.length;
      if (totalSteps === 0) return { ok: false };
      const index = engine.instructionalCurrentStepIdx + 1;
      const step = steps[index];
      if (step === undefined) {
        const spokenText = "That was the final step! Switching back to standard summary mode.";
        // The steps go first, because `endMode` does nothing while any are queued.
        endWalkthrough();
        endMode();
        void engine.speak(spokenText, settings);
        return { ok: true, stepNumber: totalSteps, totalSteps, spokenText, completedAll: true };
      }
      const completedAll = index === totalSteps - 1;
      const remark = completedAll
        ? "That completes the final step! Reverting to standard summary mode."
        : `Ready for Step ${index + 2}, or want me to repeat that?`;
      engine.instructionalCurrentStepIdx = index;
      engine.stopSpeaking();
      if (completedAll) endWalkthrough();
      engine.emitStatus({ activeVoiceMode: "instructional", isVoiceModeEphemeral: true });
      const isHeard = say(withRemark(step, remark), settings);
      // The mode stays until the last step has been spoken. If the voice is off, `say` settles
      // without speaking and the mode ends almost at once.
      if (completedAll) void isHeard.then(endMode);
      return { ok: true, stepNumber: index + 1, totalSteps, spokenText: step, completedAll };
    },

    repeatInstructionalStep(settings = loadSettings()) {
      const steps = engine.instructionalStepsQueue;
      // The index isn't moved, only kept within the queue. For an empty queue this gives -1, so no
      // step is found and the answer is `ok: false`.
      const index = Math.min(Math.max(engine.instructionalCurrentStepIdx, 0), steps.length - 1);
      const step = steps[index];
      if (step === undefined) return { ok: false };
      const stepNumber = index + 1;
      const remark = stepNumber < steps.length ? `Ready for Step ${stepNumber + 1}, or want me to repeat that again?` : "That is the final step.";
      engine.stopSpeaking();
      const whole = withRemark(step, remark);
      // Where `withRemark` hands the step back unchanged, the introduction is left out as well.
      void say(whole === step ? step : `Repeating Step ${stepNumber}. ${whole}`, settings);
      return { ok: true, stepNumber, totalSteps: steps.length, spokenText: step };
    },

    bookmarkCurrentSpeechQueue(stop) {
      const { isSpeaking, currentSpokenSentence } = engine.getStatus();
      const { instructionalStepsQueue: steps, activeVoiceMode } = engine;
      // In the order of hearing: the sentence being spoken, from its start, then the rest of the
      // text, then what waits in the queue.
      const sentences = [isSpeaking ? currentSpokenSentence.trim() : "", ...engine.restOfText, ...engine.streamingSentenceQueue].filter(Boolean);
      // A walkthrough is worth a bookmark even when nothing is left to say.
      if (sentences.length === 0 && steps.length === 0) return false;
      // The stream reader tells a new bookmark from an old one by identity, and pushes the
      // sentences that still come in into its array. So each bookmark needs to be an object of its
      // own.
      engine.pausedQueueSnapshot = {
        sentences,
        mode: activeVoiceMode === "concise" ? "verbatim_reader" : activeVoiceMode,
        emotion: engine.activeSpokenEmotion || "warm",
        ...(steps.length > 0 && { instructionalSteps: [...steps] }),
        instructionalIdx: engine.instructionalCurrentStepIdx,
        timestamp: Date.now(),
      };
      engine.stopSpeaking(stop);
      engine.emitStatus({ statusMessage: `⏸️ Bookmarked (${sentences.length} sentence(s) saved — say "keep reading" to resume)` });
      return true;
    },

    resumeBookmarkedSpeech(settings = loadSettings()) {
      const bookmark = engine.pausedQueueSnapshot;
      if (!settings.voiceEnabled || !bookmark || (bookmark.sentences.length === 0 && !bookmark.instructionalSteps)) return false;
      engine.stopSpeaking();
      // One bookmark resumes once. While the voice is off, the method has returned before this and
      // the bookmark is kept.
      engine.pausedQueueSnapshot = null;
      if (bookmark.instructionalSteps) {
        engine.instructionalStepsQueue = bookmark.instructionalSteps;
        engine.instructionalCurrentStepIdx = bookmark.instructionalIdx;
      }
      engine.emitStatus({ activeVoiceMode: bookmark.mode, isVoiceModeEphemeral: true, activeEmotion: bookmark.emotion || "warm" });
      void sayAll(bookmark.sentences, settings);
      return true;
    },
  };

  function say(text: string, settings: AppSettings): Promise<void> {
    return sayAll(splitSentences(engine.cleanTextForSpeech(text)), settings);
  }

  async function sayAll(sentences: string[], settings: AppSettings): Promise<void> {
    if (!settings.voiceEnabled || sentences.length === 0) return;
    // A copy, so that work on the queue doesn't change the array of a bookmark.
    engine.streamingSentenceQueue = [...sentences];
    await engine.processLiveSentenceQueue(settings);
  }

  function endWalkthrough(): void {
    engine.instructionalStepsQueue = [];
    engine.instructionalCurrentStepIdx = 0;
  }

  /** Unless the owner has gone on to something else. */
  function endMode(): void {
    if (engine.activeVoiceMode !== "instructional" || engine.instructionalStepsQueue.length > 0) return;
    // The settings are loaded anew, since the last step may have taken long enough for the owner
    // to change them.
    engine.emitStatus({ activeVoiceMode: ownersVoiceMode(loadSettings()), isVoiceModeEphemeral: false });
  }
}
