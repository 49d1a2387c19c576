import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { fetchCloudInboxEvents, type ReceptionistEvent } from "./cloud-receptionist.ts";
import { recordSmsOptOut } from "./optout-ledger.ts";
import { heardEvents, shareHeardEvents, type HeardEvent } from "./receptionists.ts";

/** Of each company: where those of one pushed out another's, these would be heard again and again. */
const mostKept = 200;
/** Clocks differ, and a call is written down only after it has ended. */
const lookBackMs = 15 * 60_000;
/** "No thanks, stop", "Stop, wrong number" */
const beside = "(?:please|ok|okay|no|thanks|thank you|i said|not interested|wrong number)";
/** The whole message, as carriers have it, or with a "please": somebody who writes of a bus stop still wants his answer. */
const stopWords = new RegExp(`^\\W*(?:${beside}\\W+)*(?:stop(?:\\W*(?:all|already|it|now|stop))*|unsubscribe(?: me)?|cancel|end|quit|revoke|opt[ -]?out)(?:\\W+${beside})*\\W*$`, "i");
/** Said in so many words, it counts in any sentence, as in "STOP. I have a plumber": the law takes every clear "no more of this", not only the carriers' words. */
const stopSentence = new RegExp(`(?:^|[.!?,;\\n]|(?= please ))\\W*(?:please |just |now |yes |i said |(?:can|could|will|would) you )*(?:${[
  "stop(?!,)", "unsubscribe\\b[^.!?]*",
  "(?:stop|quit) (?:texting|messaging|contacting|spamming|bothering|writing(?: to)?|sending)(?: me| this number)?(?: (?:these|those|your|any|more|texts?|messages?|ads?|sms))*(?: (?:to|about|from) [^.!?,]+)?", "stop (?:the|these|those|your|all) (?:texts|messages|ads|sms)",
  "(?:do not|don['’]?t|never) (?:text|message|contact|write(?: to)?) (?:me|this number)(?: ever)?(?: again| any ?more)?", "no more (?:texts|messages|ads|sms)",
  "i (?:do not want|don['’]?t want|no longer want|want no)(?: to (?:get|receive))?(?: (?:any|more|of|the|these|those|your))* (?:texts|messages|ads|sms)(?: from you)?(?: any ?more)?",
  "(?:how do i|i want to|i(?:['’]d| would) like to|let me) (?:opt[ -]?out|unsubscribe)\\b[^.!?]*", "opt me out", "(?:lose|forget) my number",
  "(?:(?:remove|delete) (?:me|(?:my|this) (?:phone )?number)|take (?:me|(?:my|this) (?:phone )?number) off)(?: (?:off|from|of|your|the|this|that|all|texting|sms|contact|mailing|lists?))*", "leave me alone", "no more(?= *$)",
].join("|")})(?:\\W+(?:please|thanks|thank you|now|immediately))*\\s*(?:[.!?,;:\\n]|\\s\\p{Pd}|$)`, "iu");

/** Reads what callers have said since the last time, each once. Whoever has written STOP gets no more texts. */
export async function readInbox(companyId: string): Promise<HeardEvent[]> {
  shareHeardEvents();
  const known = heardEvents.getState().filter((event) => event.companyId === companyId);
  const since = Math.max(0, (known[0]?.at ?? 0) - lookBackMs);
  const heard = (await fetchCloudInboxEvents(companyId, since)).map((event) => asHeard(event, companyId));
  const news = heard.filter(({ id }, index) => !known.some((event) => event.id === id) && heard.findIndex((event) => event.id === id) === index);
  if (news.length === 0) return [];
  // Written down first: what follows must not happen twice.
  heardEvents.update((events) => {
    const isOwn = (event: HeardEvent) => event.companyId === companyId;
    return [...newestFirst([...news, ...events.filter(isOwn)]).slice(0, mostKept), ...events.filter((event) => !isOwn(event))];
  });
  for (const { kind, text, from } of news) if (kind === "text" && wantsNoMore(text)) recordSmsOptOut(companyId, from);
  return news;
}

function newestFirst(events: readonly HeardEvent[]): HeardEvent[] {
  return events.toSorted((one, other) => other.at - one.at);
}

function asHeard({ id, type = "", from = "", text = "", urgent = false, at }: ReceptionistEvent, companyId: string): HeardEvent {
  return {
    id: id ?? checksumOf([type, from, text, at].join("\n")), companyId, kind: /sms|text|message/i.test(type) ? "text" : "call", from, text, at: at ?? Date.now(), isUrgent: urgent, isSeen: false,
  };
}

/** Whether somebody who has written this wants no more texts. */
export function wantsNoMore(text: string): boolean {
  const said = inPlainWords(text);
  return stopWords.test(said) || stopSentence.test(said);
}
