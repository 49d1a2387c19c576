import { isRecord } from "#common/is-record.ts";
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

/** No list of an owner is longer: a service that begins anew would never end. */
const mostPages = 500;

/** A whole list of a connected service. Throws what its owner should know where any of it is missing. */
export async function readPages({ provider, action, payload, list, next }: PagedCall, signal: AbortSignal): Promise<Entry[]> {
  const read: Entry[] = [];
  let more: Entry = {};
  for (let page = 0; page < mostPages; page++) {
    signal.throwIfAborted();
    const { ok, summary, data } = await callOfficialApi({ provider, action, payload: { ...payload, ...more } });
    if (!ok) throw new Error(summary);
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
