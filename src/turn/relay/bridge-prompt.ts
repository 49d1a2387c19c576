import { bridgeSenderName } from "#agent/ide-bridge/bridge-messages.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { parseWebAddress } from "#common/net/address.ts";

/** What the model reads of a coding program's request. */
export function buildBridgePrompt(message: BridgeMessage): string {
  const { title, content, url, accountEmail } = message;
  return [
    title,
    headingOf(message),
    accountEmail && `Target Account Profile: ${accountEmail}`,
    content,
    url && startOf(url, content),
  ]
    .filter(Boolean)
    .join("\n\n");
}

function startOf(url: string, content: string): string {
  if (!parseWebAddress(url)) return "The address that came with this task was left out: only http and https pages are opened.";
  return content?.includes(url) ? "" : `Starting URL: ${url}`;
}

function headingOf(message: BridgeMessage): string {
  const name = bridgeSenderName(message);
  const { inReplyToId, url, readOnly } = message;
  if (!inReplyToId) {
    return `[Delegated Browser Task from ${name} · ${readOnly === false ? "Interactive" : "Read-Only"} Mode]`;
  }
  return `[Follow-up direction from ${name} for task ${inReplyToId}${url ? "" : " — continue on the active browser tab"}]`;
}
