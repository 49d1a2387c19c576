import type { OpenQuestion } from "#common/fleet/door-protocol.ts";
import { observable } from "#platform/state/observable.ts";

interface Asked extends OpenQuestion {
  answer: (isApproved: boolean) => void;
}

/** What this studio asks its owner at the moment. He may have left it for his phone. */
const open = observable<Asked | null>(null);

export function showOnDevices(question: Asked | null): void {
  open.update(question);
}

/** The signal ends when the device hangs up. */
export function waitForOther(shown: string, signal: AbortSignal): Promise<OpenQuestion | null> {
  return new Promise((resolve) => {
    const look = () => {
      const question = open.getState();
      if ((question?.questionId ?? "") === shown && !signal.aborted) return;
      stop();
      signal.removeEventListener("abort", look);
      const { questionId, text, asked } = question ?? {};
      resolve(questionId !== undefined && text !== undefined ? { questionId, text, asked } : null);
    };
    const stop = open.subscribe(look);
    signal.addEventListener("abort", look);
    look();
  });
}

/** False when the question is over. */
export function answerOpenQuestion(questionId: string, isApproved: boolean): boolean {
  const question = open.getState();
  if (question?.questionId !== questionId) return false;
  question.answer(isApproved);
  return true;
}
