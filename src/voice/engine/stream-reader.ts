import type { AppSettings } from "#settings/app-settings.ts";
import { verbosityCharBudget, voiceDeliveryModes } from "../catalogue/delivery-modes.ts";
import { extractInstructionalStepsFromText, withRemark } from "../text/instructional-steps.ts";
import { splitSentences } from "../text/split-sentences.ts";
import { readyLength, spokenPartOf } from "../text/spoken-part.ts";
import type { SpeechBookmark, VoiceModeId } from "../voice-types.ts";
import { resolveEffectiveTtsEngine } from "./chosen-voice.ts";
import type { StreamReaderMethods, VoiceEngine } from "./engine-context.ts";

/** It tells what the next line is: "Your password:", "1. Open the lid." */
const mostBefore = 600;

/** How far one reply has been read out. */
interface Reading {
  reply: string;
  isMarked: boolean;
  /** In which it was read last. */
  mode: VoiceModeId;
  /** The model's wish how to speak it has been taken over. */
  hasMood: boolean;
  offset: number;
  heardLength: number;
  isDone: boolean;
  /** By the owner, or something else has been spoken instead. */
  isStopped: boolean;
  bookmarkBefore: SpeechBookmark | null;
}

export function createStreamReader(engine: VoiceEngine): StreamReaderMethods {
  /** The reply that streams in. */
  let streaming: Reading | null = null;
  let isNextNew = false;

  return {
    feedStreamingText(reply, settings, isFinal) {
      if (!settings.voiceEnabled) return;
      const goesOn = streaming !== null && !isNextNew && (reply.startsWith(streaming.reply) || streaming.reply.startsWith(reply));
      // A whole text can be spoken in the middle of a reply, which then goes on.
      const isBetween = isFinal && !goesOn && streaming !== null && !engine.spokenTagCompleted;
      const { instructionalExtractedForCurrentTurn } = engine;
      const reading = streaming && goesOn ? streaming : beginReading(settings);
      if (isBetween) engine.instructionalExtractedForCurrentTurn = instructionalExtractedForCurrentTurn;
      isNextNew = false;
      if (!isFinal) streaming = reading;
      else if (goesOn) streaming = null;
      reading.reply = reply;
      reading.isStopped ||= engine.spokenTagCompleted && !reading.isDone;
      if (reading.isDone || engine.activeVoiceMode === "copilot_silent") return;
      if (reading.isStopped) return void (isFinal && keepRest(reading, settings));
      readOn(reading, settings, isFinal, (sentence) => engine.enqueueLiveSentence(sentence, settings));
      engine.spokenTagCompleted = !isBetween && (reading.isDone || isFinal);
      // Its last sentence may have been heard before its end was known.
      if (isFinal) engine.endModeOfTurn();
    },
    startNewStepSpeech() {
      isNextNew = true;
    },
  };

  function beginReading(settings: AppSettings): Reading {
    // After a long silence the local voice has to load again.
    if (resolveEffectiveTtsEngine(engine, settings) !== "system") engine.initKokoroWorker();
    engine.spokenTagCompleted = false;
    engine.instructionalExtractedForCurrentTurn = false;
    return {
      reply: "", isMarked: false, mode: engine.activeVoiceMode, hasMood: false, offset: 0, heardLength: 0, isDone: false, isStopped: false, bookmarkBefore: engine.pausedQueueSnapshot,
    };
  }

  /** Of a reply that was put aside while it still came in, the owner can hear the rest, too. */
  function keepRest(reading: Reading, settings: AppSettings): void {
    const bookmark = engine.pausedQueueSnapshot;
    if (!bookmark || bookmark === reading.bookmarkBefore) return;
    readOn(reading, settings, true, (sentence) => bookmark.sentences.push(sentence));
    engine.emitStatus();
  }

  function readOn(reading: Reading, settings: AppSettings, isFinal: boolean, take: (sentence: string) => void): void {
    const part = spokenPartOf(reading.reply);
    // What was marked as speech takes the place of all else.
    if (part.isMarked !== reading.isMarked) Object.assign(reading, { isMarked: part.isMarked, offset: 0, heardLength: 0 });
    const rest = part.text.slice(reading.offset);
    const isWhole = isFinal || part.isWhole;
    const ready = rest.slice(0, isWhole ? rest.length : readyLength(rest));
    if (!ready.trim()) return;
    if (part.isMarked && !reading.hasMood) engine.triggerEmotionAndTextGesture(part.marked);
    reading.hasMood = part.isMarked;
    if (!reading.isStopped) reading.mode = engine.activeVoiceMode;
    const goesStepByStep = engine.activeVoiceMode === "instructional" && !engine.instructionalContinuousOverride;
    if (goesStepByStep && takeSteps(part.text, isWhole, settings)) return;
    const before = part.text.slice(Math.max(0, reading.offset - mostBefore), reading.offset);
    reading.offset += ready.length;
    for (const sentence of splitSentences(engine.cleanTextForSpeech(ready, before))) {
      reading.isDone = reading.heardLength > 0 && reading.heardLength + sentence.length > longestSpeech(reading.mode, settings);
      if (reading.isDone) return;
      reading.heardLength += sentence.length;
      take(sentence);
    }
  }

  /** Of a walkthrough, the first step is heard, and the others when the owner asks. False for a text that is none. */
  function takeSteps(text: string, isWhole: boolean, settings: AppSettings): boolean {
    const { intro, steps } = extractInstructionalStepsFromText(text);
    const [first, second] = steps;
    if (!first || !second) return !isWhole;
    engine.instructionalStepsQueue = steps;
    if (!engine.instructionalExtractedForCurrentTurn) {
      engine.instructionalExtractedForCurrentTurn = true;
      engine.instructionalCurrentStepIdx = 0;
      const speech = [intro, withRemark(first, "Ready for Step 2, or want me to repeat that?")].map((text) => engine.cleanTextForSpeech(text));
      for (const sentence of speech.flatMap(splitSentences)) engine.enqueueLiveSentence(sentence, settings);
    }
    engine.emitStatus();
    return true;
  }
}

function longestSpeech(mode: VoiceModeId, { speechVerbosity }: AppSettings): number {
  const { maxSpokenChars } = voiceDeliveryModes[mode];
  return mode === "concise" ? Math.min(verbosityCharBudget(speechVerbosity), maxSpokenChars) : maxSpokenChars;
}
