import { pause } from "#common/pause.ts";

const busyStatuses: ReadonlySet<number | undefined> = new Set([429, 503, 529]);
const unknownWaitMs = 5000;
const mostAttempts = 4;
const longestWaitMs = 120_000;

interface Refusal {
  status?: number | undefined;
  headers?: Headers;
  /** The service's own words. */
  reason?: string | undefined;
}

/** How long a service wants to be left alone; nothing where waiting doesn't help. */
export function waitWantedBy({ status, headers, reason = "" }: Refusal): number | undefined {
  if (!busyStatuses.has(status) && !/overloaded/i.test(reason)) return undefined;
  const told = waitIn(headers?.get("retry-after") ?? "") ?? waitIn(/\b(?:retry|try again) in ([\d.]+ ?m?s|(?:\d+m)[\d.]+s)\b/i.exec(reason)?.[1] ?? "");
  if (told !== undefined) return told;
  // What an account allows for a month, or has been paid for, doesn't come back in a minute.
  return /\b(?:quota|billing|credits?|balance)\b/i.test(reason) ? undefined : unknownWaitMs;
}

/** "30", "7.66s", "1m2s", "400ms", or a date. */
function waitIn(text: string): number | undefined {
  const [, minutes = 0, count, unit] = /^(?:(\d+)m)?([\d.]+) ?(m?s)?$/.exec(text.trim()) ?? [];
  const waitMs = count ? Number(minutes) * 60_000 + Number(count) * (unit === "ms" ? 1 : 1000) : Date.parse(text) - Date.now();
  return Number.isFinite(waitMs) ? Math.max(0, Math.ceil(waitMs)) : undefined;
}

interface Answer {
  ok: boolean;
  text: string;
  retryInMs?: number | undefined;
}

interface Patience {
  signal?: AbortSignal | undefined;
  /** Whoever wants to be left alone for longer isn't asked again. */
  longestMs?: number | undefined;
  onBusy?: (waitMs: number) => void;
}

/** Asks a busy service again, when it wants to be asked. What has begun to arrive is paid for, and stays as it is. */
export async function askWhileBusy<Given extends Answer>(ask: () => Promise<Given>, { signal, longestMs = longestWaitMs, onBusy }: Patience): Promise<Given> {
  for (let attempt = 1; ; attempt += 1) {
    const answer = await ask();
    const isBusy = !answer.ok && answer.text === "" && answer.retryInMs !== undefined && answer.retryInMs <= longestMs;
    if (!isBusy || attempt === mostAttempts || signal?.aborted) return answer;
    const waitMs = Math.min(longestMs, Math.max(answer.retryInMs ?? 0, 1000 * 2 ** attempt));
    onBusy?.(waitMs);
    await unlessAborted(pause(waitMs), signal);
  }
}

/** Ends early with the signal; whoever sends next learns of it. */
export async function unlessAborted(step: Promise<unknown>, signal: AbortSignal | undefined): Promise<void> {
  if (signal?.aborted) return;
  let leave = () => {};
  const aborted = new Promise<void>((resolve) => (leave = resolve));
  signal?.addEventListener("abort", leave, { once: true });
  await Promise.race([step, aborted]);
  signal?.removeEventListener("abort", leave);
}
