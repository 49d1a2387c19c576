import type { PromptLine } from "#common/fleet/door-protocol.ts";
import type { RemotePromptWork } from "../fleet-types.ts";

interface PromptFollower {
  /** The reply, or null as long as there is none. Throws the device's reason when it didn't run the prompt. */
  take(line: PromptLine | undefined): string | null;
  /** Open questions close. */
  end(): void;
}

/** Takes what a device tells about a prompt, whichever way it comes. Its questions go to the owner, each once. */
export function promptFollower(
  { onQuestion, onPlans }: Pick<RemotePromptWork, "onQuestion" | "onPlans">, answer: (answer: { questionId: string; isApproved: boolean }) => void,
): PromptFollower {
  const questions = new Map<string, AbortController>();

  function ask({ questionId, text, asked }: Extract<PromptLine, { type: "question" }>): void {
    if (questions.has(questionId)) return;
    const over = new AbortController();
    questions.set(questionId, over);
    void onQuestion?.(text, over.signal, asked).then((isApproved) => {
      if (!over.signal.aborted) answer({ questionId, isApproved });
    });
  }

  return {
    take(line) {
      if (line?.type === "done") {
        onPlans?.(line.plans ?? []);
        return line.reply;
      }
      if (line?.type === "failed") throw new Error(line.error);
      if (line?.type === "question-over") questions.get(line.questionId)?.abort();
      if (line?.type === "question") ask(line);
      return null;
    },
    end: () => questions.forEach((over) => over.abort()),
  };
}
