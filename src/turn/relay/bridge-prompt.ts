/*
 * Puts a program's message into the text that the model reads. The title, a heading with sender
 * and mode, earlier messages, the account, the request and the starting address are joined by
 * blank lines, and empty parts drop out. Earlier messages are looked up only for a follow-up, by
 * the ids that messages name in `inReplyToId`.
 */
import { bridgeSenderName, isFromProgram } from "#agent/ide-bridge/bridge-messages.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";

const mostBefore = 6;
const longestBefore = 1500;

/** What the model reads of a coding program's request. `messages`: what both have told each other; the turn knows nothing else of the chat. */
export function buildBridgePrompt(message: BridgeMessage, messages: readonly BridgeMessage[] = []): string {
  const { title, content, url, accountEmail } = message;
  return [
    title,
    headingOf(message),
    saidBefore(message, messages),
    accountEmail && `Target Account Profile: ${accountEmail}`,
    content,
    url && startOf(url, content),
  ]
    .filter(Boolean)
    .join("\n\n");
}

/** "Now the second one" goes on with what was asked and answered before. */
function saidBefore({ id, inReplyToId }: BridgeMessage, messages: readonly BridgeMessage[]): string {
  if (!inReplyToId) return "";
  // Goes one step up the thread. If task A was answered by B and this message replies to B,
  // `begun` is A, and messages that are A or B or reply to either are included. If the message
  // replied to isn't in the list, its id serves for both.
  const begun = messages.find((other) => other.id === inReplyToId)?.inReplyToId ?? inReplyToId;
  const isOfIt = (other: BridgeMessage) => other.id !== id && [other.id, other.inReplyToId].some((known) => known === begun || known === inReplyToId);
  // Sorted before it is cut, so the latest six remain, oldest first.
  const lines = messages.filter(isOfIt).toSorted((one, other) => one.timestamp - other.timestamp).slice(-mostBefore)
    .map((other) => `- ${isFromProgram(other) ? bridgeSenderName(other) : "You"}: ${shorten(oneLine([other.title, other.content].filter(Boolean).join(": ")), longestBefore)}`);
  return lines.length > 0 ? `What was said of it before:\n${lines.join("\n")}` : "";
}

function startOf(url: string, content: string): string {
  if (!parseWebAddress(url)) return "The address that came with this task was left out: only http and https pages are opened.";
  // An address already in the request isn't repeated.
  return content?.includes(url) ? "" : `Starting URL: ${url}`;
}

function headingOf(message: BridgeMessage): string {
  const name = bridgeSenderName(message);
  const { inReplyToId, url, readOnly } = message;
  // A missing `readOnly` counts as read-only; only false gives "Interactive", as in the options of
  // the turn.
  if (!inReplyToId) {
    return `[Delegated Browser Task from ${name} · ${readOnly === false ? "Interactive" : "Read-Only"} Mode]`;
  }
  return `[Follow-up direction from ${name} for task ${inReplyToId}${url ? "" : " — continue on the active browser tab"}]`;
}
