const ending = new AbortController();

/** Comes when another program takes over: what this one listens to has to stop. */
export const programEnd = ending.signal;

export function endProgram(): void {
  ending.abort();
}
