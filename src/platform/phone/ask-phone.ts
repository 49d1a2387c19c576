interface PhoneQuestion<Answer> {
  ask: () => void;
  /** The window event with which the phone answers this question and others like it. */
  answerEvent: string;
  isAnswer: (detail: Answer) => boolean;
  timeoutMs: number;
}

/** The phone's answer, or null when none comes in time. Rejects when the phone can't be asked. */
export async function askPhone<Answer>({ ask, answerEvent, isAnswer, timeoutMs }: PhoneQuestion<Answer>): Promise<Answer | null> {
  let stopWaiting = () => {};
  const answer = new Promise<Answer | null>((resolve) => {
    const hear = (event: Event) => {
      const { detail } = event as CustomEvent<Answer | null>;
      if (detail && isAnswer(detail)) resolve(detail);
    };
    const timer = setTimeout(resolve, timeoutMs, null);
    addEventListener(answerEvent, hear);
    stopWaiting = () => {
      clearTimeout(timer);
      removeEventListener(answerEvent, hear);
    };
  });
  try {
    ask();
    return await answer;
  } finally {
    stopWaiting();
  }
}
