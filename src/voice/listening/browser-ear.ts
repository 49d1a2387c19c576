/*
 * Turns speech into text with the recogniser that the browser brings along, and wraps it as an
 * Ear. run() starts it, its results go out as interim or final words, and when it ends by itself
 * it is begun again for as long as it is wanted. The flags in the closure tell an end that was
 * asked for from one that shows the service can't be used; then the caller is told to listen in
 * another way.
 */
import { pause } from "#common/pause.ts";
import type { Ear, EarOptions } from "./ear.ts";
import { wordRefusal } from "./microphone.ts";

interface Recognition {
  continuous: boolean;
  interimResults: boolean;
  lang: string;
  onresult: ((event: { resultIndex: number; results: SpeechRecognitionResultList }) => void) | null;
  onerror: ((event: { error: string }) => void) | null;
  onend: (() => void) | null;
  start(): void;
  stop(): void;
  abort(): void;
}
type RecognitionClass = new () => Recognition;

interface BrowserEarOptions extends EarOptions {
  onInterimWords(words: string): void;
  /** The service behind it doesn't answer: something else has to listen. */
  onUnreachable(): void;
}

/** It ends by itself after a silence. One that ends sooner has never begun. */
const shortestMs = 1000;
const longestFinishMs = 1500;

export function findBrowserRecogniser(): RecognitionClass | null {
  const { SpeechRecognition, webkitSpeechRecognition } = globalThis as { SpeechRecognition?: RecognitionClass; webkitSpeechRecognition?: RecognitionClass };
  return SpeechRecognition ?? webkitSpeechRecognition ?? null;
}

/** The browser's own recogniser, which mostly is a service in the cloud. */
export function openBrowserEar(Recognition: RecognitionClass, { onWords, onInterimWords, onLost, onUnreachable }: BrowserEarOptions): Ear {
  const recognition = Object.assign(new Recognition(), { continuous: true, interimResults: true, lang: navigator.language });
  let isWanted = true;
  let isRunning = false;
  let isAborted = false;
  let takesWords = true;
  let beganAt = 0;
  let startedAt = 0;
  let tellEnd = () => {};

  recognition.onresult = ({ resultIndex, results }) => {
    if (!takesWords) return;
    startedAt ||= Date.now();
    // Results before resultIndex came with an earlier event; passing them on again would repeat
    // sentences.
    for (const result of [...results].slice(resultIndex)) {
      const words = result[0]?.transcript ?? "";
      if (!result.isFinal) {
        onInterimWords(words);
        continue;
      }
      onWords({ words, startedAt });
      startedAt = 0;
    }
  };
  recognition.onerror = ({ error }) => {
    // The end event follows both of these, and onend decides there whether to begin again.
    if (error === "no-speech" || error === "aborted") return;
    close();
    if (error === "not-allowed") onLost(wordRefusal(new DOMException("", "NotAllowedError")));
    else onUnreachable();
  };
  recognition.onend = () => {
    isRunning = false;
    // It may end in the middle of a sentence, and never say how that went on.
    startedAt = 0;
    tellEnd();
    if (!isWanted) return;
    // An aborted run may end early without saying anything about the service. Otherwise its length
    // counts: begun at 5000 and ended at 5400, it lasted 400 ms and means unreachable; ended at
    // 6000, it is begun again.
    if (isAborted || Date.now() - beganAt >= shortestMs) return run();
    close();
    onUnreachable();
  };
  run();

  return {
    setOpen(isOpen) {
      isWanted = takesWords = isOpen;
      startedAt = 0;
      // After a quick close and open, the aborted run may not have ended yet, and start() would
      // throw. Then onend begins the next one.
      if (isOpen && !isRunning) run();
      if (isOpen) return;
      isAborted = true;
      recognition.abort();
    },
    isHearing: () => startedAt > 0,
    async finish() {
      // Without isWanted, onend doesn't begin again; takesWords stays, because stop() still
      // delivers what was said last.
      isWanted = false;
      if (!isRunning) return;
      const ended = new Promise<void>((resolve) => (tellEnd = resolve));
      recognition.stop();
      await Promise.race([ended, pause(longestFinishMs)]);
    },
    close,
  };

  function run(): void {
    isRunning = true;
    isAborted = false;
    beganAt = Date.now();
    recognition.start();
  }

  function close(): void {
    isWanted = takesWords = false;
    recognition.abort();
  }
}
