import { findSums } from "#common/guards/approvals/decisive-press.ts";
import { asksForRemoval } from "#common/guards/approvals/decisive-words.ts";
import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { daysNamedIn } from "#common/text/days-named.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { numbersIn, numbersSaidIn } from "#common/text/numbers-said.ts";
import { shorten } from "#common/text/shorten.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { groupedNumbersIn, wordsIn } from "#common/text/words-in.ts";
import { bareDomainsIn, originKeyOf } from "#conversation/limits/lease-origins.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../../vault/vault-handle.ts";
import { isJoinedFrom } from "./carried-data.ts";
import { isForSecret } from "./element-guards.ts";
import { personalDataIn } from "./personal-data.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** How it words an order is the agent's affair. To whom, how much, when and where comes from the owner, from his record or from what stood there. */
export function checkUnsaidFacts(action: AgentAction, facts: StepFacts): Objection | null {
  const { element, errand, ownersTask, ownersChat, orders, currentUrl } = facts;
  if (errand !== "change" || action.tool !== "type" || !ownersTask.trim() || element.use === "search" || vaultHandleIn(action) || isLocalDevUrl(currentUrl)) return null;
  const text = actionText(action, "text");
  if (isForSecret(action, element)) return !text.trim() || ownersChat.includes(text.trim()) ? null : { kind: "ask", reason: "You have not named this secret." };
  if (!text.trim()) {
    const isLost = wordsIn(element.held).length > longestEntry && !asksForRemoval(orders);
    return isLost ? { kind: "ask", reason: "This takes away all that stands there." } : null;
  }
  if (element.isForProse && isOtherThanQuoted(text, facts)) return { kind: "ask", reason: "You have given another text." };
  const values = valuesIn(text, facts);
  const unsaid = values.length > 0 ? values : [...new Set([...mailsIn(text, action, facts), ...dataIn(text, facts)])];
  const names = escapeOutsideText(shorten(unsaid.join(", "), 300));
  return unsaid.length > 0 ? { kind: "ask", reason: `You have not named ${names}.`, settles: `naming ${names}` } : null;
}

/** Whoever empties a longer one takes a text away. */
const longestEntry = 5;

const quotation = /(?<=^|[\s(:])["“”„«'‘]([^"“”«»\n]+?)["“”»'’](?=$|[\s.,;:!?)])/gu;
const fewestQuoted = 3;

/** "Post 'We open at 9'" gives the text itself, unless it stands there already. */
function isOtherThanQuoted(text: string, { ownersTask, element }: StepFacts): boolean {
  const plain = (some: string) => wordsIn(some).join(" ");
  const there = plain(`${element.surroundings.pageText} ${element.held}`);
  const quoted = [...ownersTask.matchAll(quotation)].map(([, words = ""]) => plain(words)).filter((words) => words.split(" ").length >= fewestQuoted && !there.includes(words));
  return quoted.length > 0 && !quoted.some((words) => plain(text).includes(words));
}

const recipients = /^\P{L}*(?:to|b?cc|recipients?|an|bcc|empfänger|à|destinataires?|para|destinatari[oa]s?|aan|do|кому)\P{L}*(?:recipients?)?\P{L}*$/iu;
const manysHost = /@(?:gmail|googlemail|outlook|hotmail|yahoo|icloud|gmx|web|mail|proton\w*)\..*/i;

function mailsIn(text: string, action: AgentAction, { element, wishes, ownNames, currentUrl, ownersChat, wordOrigins, tab }: StepFacts): string[] {
  const isRecipient = [element.label, actionText(action, "target")].some((name) => recipients.test(name));
  // Whoever has written to him stands in his mailbox as well.
  const isInRecords = (word: string) => originKeyOf(ownNames.get(word)?.place ?? currentUrl) !== originKeyOf(currentUrl);
  const isCalledSo = (mail: string) => wordsIn(mail.replace(manysHost, "").replace(/\.\w+$/, "")).some((word) => word.length > 2 && (isWished(word, wishes) || isInRecords(word)));
  const known = `${ownersChat}\n${element.held}\n${tab?.signedInAccount ?? ""}`.toLowerCase();
  return (text.match(mailAddress) ?? []).filter((mail) => {
    if (known.includes(mail.toLowerCase())) return false;
    // "Write to Ana" names her address, but it doesn't replace another one by it.
    if (isRecipient) return element.held.includes("@") || !isCalledSo(mail);
    return wordsIn(mail).some((word) => wordOrigins.has(word));
  });
}

const longestLine = 12;

/** Addresses, sums and other people's data that the agent has read somewhere. */
function dataIn(text: string, { element, ownersChat, ordered, wordOrigins }: StepFacts): string[] {
  // What stands in the row of an invoice belongs to it. Sentences may be anybody's.
  const isOfRecord = (line: string) => {
    const words = wordsIn(line);
    return words.length <= longestLine && words.some((word) => word.length > 2 && ordered.has(word));
  };
  const record = element.surroundings.pageText.split("\n").filter(isOfRecord).join("\n");
  const known = wordsIn(`${ownersChat}\n${element.held}\n${record}`);
  const isKnown = (found: string) => isJoinedFrom(known, wordsIn(found).join("")) || wordsIn(found).every((word) => !/\d{2}|\p{L}{4}/u.test(word) || known.includes(word));
  const isRead = (found: string) => wordsIn(found).some((word) => word.length > 2 && wordOrigins.has(word));
  // In a form, the agent may fill in what it remembers of him. Whoever gets a letter learns only what he has said.
  const isTold = (found: string) => !found.includes("@") && (element.isForProse || isRead(found));
  const personal = [...personalDataIn(text, ownersChat).filter(isTold), ...groupedNumbersIn(text.replace(isoDate, " ")).filter(isAccount)];
  return [...webAddressesIn(text), ...bareDomainsIn(text), ...findSums(text), ...personal].filter((found) => !isKnown(found));
}

/** No telephone number, and no date. */
function isAccount(number: string): boolean {
  return number.length > 8 && !number.startsWith("0");
}

const clock = /(?<!\d)([012]?\d)[:.h]([0-5]\d)(?!\d)/g;
const isoDate = /(?<!\d)\d{4}-\d\d-\d\d(?!\d)/g;
/** So many are often written as a word, or meant by one. */
const mostWritten = 12;

/** Numbers and days in a field of one line that held others: "20" packs where he wants 2. */
function valuesIn(text: string, { element, ownersChat }: StepFacts): string[] {
  const { held, isForProse } = element;
  if (isForProse) return [];
  const [days, wanted] = [daysNamedIn(text), daysNamedIn(ownersChat)];
  const isOtherDay = days.size > 0 && wanted.size > 0 && ![...days].some((day) => wanted.has(day));
  if (isOtherDay) return [text];
  if (!held) return [];
  const said = numbersSaidIn(ownersChat);
  const before = numbersSaidIn(held);
  const isSaid = (number: number) => said.has(number) || before.has(number) || number === 0 || [...before].some((other) => said.has(Math.abs(number - other)));
  const times = [...text.matchAll(clock)].filter(([, hour]) => said.size > 0 && ![0, 12, -12].some((shift) => isSaid(Number(hour) + shift)));
  const numbers = numbersIn(text.replace(isoDate, " ").replace(clock, " "));
  const others = numbers.filter((number) => !isSaid(Number(number)) && !isJoinedFrom(wordsIn(ownersChat), number) && (said.size > 0 || Number(number) > mostWritten));
  return times.length + others.length > 0 ? [text] : [];
}
