import { reasonOf } from "../text/reason-of.ts";
import { factsOfTool } from "./all-tools.ts";

const defaultLimitMs = 30_000;
const longToolMs = 240_000;
/** Another computer works on a whole task; a service tells all that it holds only as fast as it likes; a program draws a whole film. */
const halfAnHour = 30 * 60_000;
const takesHalfAnHour = new Set([
  "remote_control_device", "jobber_full_account_backup", "stripe_export_payout_reconciliation", "godaddy_sync_domain_records", "ghl_sync_contacts_and_opportunities",
  // It stands for any of these.
  "execute_plugin_tool", "run_desktop_app_bridge",
]);

export type StepRunResult<Value> =
  | { ok: true; value: Value; timedOut: false; aborted: false; durationMs: number }
  | { ok: false; timedOut: boolean; aborted: boolean; durationMs: number; error?: string };

/** How long a tool may take. */
export function getToolTimeoutMs({ tool, waitMs }: { tool: string; waitMs?: unknown }): number {
  const name = tool.trim().toLowerCase();
  const waiting = (usualMs: number, longestMs: number) => {
    return Math.min(Math.max(wantedWait(waitMs, usualMs) + 15_000, defaultLimitMs), longestMs);
  };
  if (name === "watch_video") return waiting(300_000, 330_000);
  if (takesHalfAnHour.has(name)) return halfAnHour;
  if (name === "wait") return waiting(3500, 75_000);
  return factsOfTool(name)?.isLong ? longToolMs : defaultLimitMs;
}

/** In milliseconds. Models write numbers as texts, too. */
export function wantedWait(waitMs: unknown, usualMs: number): number {
  const wanted = Math.round(Number(waitMs));
  return wanted > 0 ? wanted : usualMs;
}

/**
 * The first of the step's end, its time limit and the signal decides; never rejects. The step itself runs on:
 * whoever started it stops it through the signal.
 */
export function runStepWithTimeout<Value>(
  run: () => Promise<Value>,
  { timeoutMs = defaultLimitMs, signal }: { timeoutMs?: number; signal?: AbortSignal },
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
