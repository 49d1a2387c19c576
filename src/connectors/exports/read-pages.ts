import { isRecord } from "#common/is-record.ts";
import { pause } from "#common/pause.ts";
import { callOfficialApi } from "../official-api/call-official-api.ts";

export type Entry = Readonly<Record<string, unknown>>;

interface PagedCall {
  provider: string;
  action: string;
  payload: Entry;
  /** Where the entries stand in the answer; "" where they are the answer. */
  list: string;
  /** What the next page is asked with; null after the last one. */
  next: (entries: readonly Entry[], answer: Entry) => Entry | null;
}

/** Of a long list, a service may allow a page a minute. */
const mostPauses = 20;
const longestPauseMs = 90_000;

/** No list of an owner is longer: a service that begins anew would never end. */
const mostPages = 500;

/** A whole list of a connected service. Throws what its owner should know where any of it is missing. */
export async function readPages({ provider, action, payload, list, next }: PagedCall, signal: AbortSignal): Promise<Entry[]> {
  const read: Entry[] = [];
  let more: Entry = {};
  for (let page = 0; page < mostPages; page++) {
    const data = await ask({ provider, action, payload: { ...payload, ...more } }, signal);
    const answer = isRecord(data) ? data : {};
    const entries = list ? answer[list] : data;
    if (!Array.isArray(entries)) throw new Error(`The answer to "${action}" holds no list.`);
    const records = entries.filter(isRecord);
    read.push(...records);
    const following = next(records, answer);
    if (!following || records.length === 0) return read;
    more = following;
  }
  throw new Error(`The list of "${action}" doesn't end.`);
}

/** As fast as the service allows. */
async function ask(call: Pick<PagedCall, "provider" | "action" | "payload">, signal: AbortSignal): Promise<unknown> {
  for (let pauses = 0; ; pauses++) {
    signal.throwIfAborted();
    const { ok, summary, data, retryAfterMs } = await callOfficialApi(call);
    if (ok) return data;
    if (!retryAfterMs || retryAfterMs > longestPauseMs || pauses === mostPauses) throw new Error(summary);
    await pause(retryAfterMs, signal);
  }
}
