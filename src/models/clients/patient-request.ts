import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ModelCall } from "./model-call.ts";
import { discard, sendToProvider, type ProviderRequest } from "./provider-request.ts";

const mostAttempts = 3;
const serverStartMs = 1200;
const unknownDelayMs = 2500;
const shortestDelayMs = 1000;
const longestDelayMs = 15_000;

/** Waits for a busy service, and starts the local model server where it isn't running. */
export async function sendPatiently(call: ModelCall, request: ProviderRequest): Promise<Response> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      const response = await sendToProvider(call, request);
      if (response.status !== 429 || attempt === mostAttempts) return response;
      discard(response);
      await sleep(delayAskedFor(response), call.signal);
    } catch (error) {
      if (attempt > 1 || !(await startLocalServer(call))) throw error;
    }
  }
}

async function startLocalServer({ provider, signal }: ModelCall): Promise<boolean> {
  const setMode = getShellBridge()?.ollamaSetDaemonMode;
  if (provider.id !== "local" || !setMode || signal?.aborted) return false;
  await unlessAborted(setMode("silent_background").catch(() => {}), signal);
  await sleep(serverStartMs, signal);
  return true;
}

function delayAskedFor({ headers }: Response): number {
  const seconds = Number(headers.get("retry-after") || NaN);
  const delayMs = Number.isFinite(seconds) ? Math.round(seconds * 1000) : unknownDelayMs;
  return Math.min(Math.max(delayMs, shortestDelayMs), longestDelayMs);
}

function sleep(durationMs: number, signal: AbortSignal | undefined): Promise<void> {
  return unlessAborted(new Promise((resolve) => setTimeout(resolve, durationMs)), signal);
}

/** Ends early with the signal; whoever sends next learns of it. */
async function unlessAborted(step: Promise<unknown>, signal: AbortSignal | undefined): Promise<void> {
  if (signal?.aborted) return;
  let leave = () => {};
  const aborted = new Promise<void>((resolve) => (leave = resolve));
  signal?.addEventListener("abort", leave, { once: true });
  await Promise.race([step, aborted]);
  signal?.removeEventListener("abort", leave);
}
