import type { OpenQuestion } from "#common/fleet/door-protocol.ts";
import { observable } from "#platform/state/observable.ts";

interface Asked extends OpenQuestion {
  answer: (isApproved: boolean) => void;
  /** Its own line asks him already. */
  deviceId?: string | undefined;
}

/** What this studio asks its owner at the moment. He may have left it for his phone. */
const open = observable<Asked | null>(null);

export function showOnDevices(question: Asked | null): void {
  open.update(question);
}

/** What is asked by now, other than what the device shows already. The signal ends when it hangs up. */
export function waitForOther(deviceId: string, shown: string, signal: AbortSignal): Promise<OpenQuestion | null> {
  return new Promise((resolve) => {
    const look = () => {
      const current = open.getState();
      const question = current?.deviceId === deviceId ? null : current;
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
