interface HeldStep {
  end(signal: AbortSignal, staysHeld: boolean): Promise<void>;
  awaitAnswers(): Promise<void>;
}

let atWork: HeldStep | undefined;

/** The step whose page is held now, for what happens in the midst of it. */
export function setStepAtWork(step: HeldStep): void {
  atWork = step;
}

/** To be called when a step goes on with one that was judged for itself, such as a sign-in on the page that it has opened. */
export async function endHold(signal: AbortSignal): Promise<void> {
  await atWork?.end(signal, false);
}

/** To be called before a page that was left is closed: nobody could stop any more what it has sent. */
export async function awaitAnswers(): Promise<void> {
  await atWork?.awaitAnswers();
}
