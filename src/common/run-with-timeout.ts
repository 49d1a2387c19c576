import { reasonOf } from "./text/reason-of.ts";

const usualLimitMs = 30_000;

export type StepRunResult<Value> =
  | { ok: true; value: Value; timedOut: false; aborted: false; durationMs: number }
  | { ok: false; timedOut: boolean; aborted: boolean; durationMs: number; error?: string };

/**
 * The first of the step's end, its time limit and the signal decides; never rejects. The step itself runs on:
 * whoever started it stops it through the signal.
 */
export function runStepWithTimeout<Value>(
  run: () => Promise<Value>,
  { timeoutMs = usualLimitMs, signal }: { timeoutMs?: number; signal?: AbortSignal },
): Promise<StepRunResult<Value>> {
  const startedAt = Date.now();
  const failed = (how: { timedOut?: boolean; aborted?: boolean; error?: string }): StepRunResult<Value> => {
    return { ok: false, timedOut: false, aborted: false, ...how, durationMs: Date.now() - startedAt };
  };
  if (signal?.aborted) return Promise.resolve(failed({ aborted: true }));

  return new Promise((resolve) => {
    const settle = (result: StepRunResult<Value>) => {
      clearTimeout(timer);
      signal?.removeEventListener("abort", onAbort);
      resolve(result);
    };
    const onAbort = () => settle(failed({ aborted: true }));
    const timer = setTimeout(() => settle(failed({ timedOut: true })), Math.max(50, Math.round(timeoutMs)));
    signal?.addEventListener("abort", onAbort);
    // In a promise of its own, so that a step that throws at once has failed like any other.
    new Promise<Value>((begin) => begin(run())).then(
      (value) => settle({ ok: true, value, timedOut: false, aborted: false, durationMs: Date.now() - startedAt }),
      (error: unknown) => settle(failed({ aborted: signal?.aborted ?? false, error: reasonOf(error, "Execution failed") })),
    );
  });
}
