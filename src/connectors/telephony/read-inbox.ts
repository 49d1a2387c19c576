import { checksumOf } from "#common/text/checksum.ts";
import { fetchCloudInboxEvents, type ReceptionistEvent } from "./cloud-receptionist.ts";
import { recordSmsOptOut } from "./optout-ledger.ts";
import { heardEvents, type HeardEvent } from "./receptionists.ts";

const mostKept = 200;
/** Clocks differ, and a call is written down only after it has ended. */
const lookBackMs = 15 * 60_000;
/** The whole message, as carriers have it: somebody who writes of a bus stop still wants his answer. */
const stopWords = /^\W*(?:stop|stop ?all|unsubscribe|cancel|end|quit|opt[ -]?out)\W*$/i;

/** Reads what callers have said since the last time, each once. Whoever has written STOP gets no more texts. */
export async function readInbox(companyId: string): Promise<HeardEvent[]> {
  const known = heardEvents.getState().filter((event) => event.companyId === companyId);
  const since = Math.max(0, (known[0]?.at ?? 0) - lookBackMs);
  const heard = (await fetchCloudInboxEvents(companyId, since)).map((event) => asHeard(event, companyId));
  const news = heard.filter(({ id }, index) => !known.some((event) => event.id === id) && heard.findIndex((event) => event.id === id) === index);
  if (news.length === 0) return [];
  // Written down first: what follows must not happen twice.
  heardEvents.update((events) => [...news, ...events].toSorted((one, other) => other.at - one.at).slice(0, mostKept));
  for (const { kind, text, from } of news) if (kind === "text" && stopWords.test(text)) recordSmsOptOut(companyId, from);
  return news;
}

function asHeard({ id, type = "", from = "", text = "", urgent = false, at }: ReceptionistEvent, companyId: string): HeardEvent {
  return {
    id: id ?? checksumOf([type, from, text, at].join("\n")), companyId, kind: /sms|text|message/i.test(type) ? "text" : "call", from, text, at: at ?? Date.now(), isUrgent: urgent,
  };
}
