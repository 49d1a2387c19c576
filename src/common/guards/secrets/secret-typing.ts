/*
 * Decides whether a text may be typed into a field, by tests whose order matters. A redacted
 * marker is refused outright, then a text that the user wrote is let through, and only what is
 * left is searched for signs of a placeholder.
 */
import { siteOfKey } from "../../services/named-services.ts";
import { firstCharacters } from "../../text/first-characters.ts";
import type { BlockDecision } from "../block-decision.ts";

const redactedMarker = /\[REDACTED_\w+\]|\bREDACTED_SECRET/i;
const placeholder = new RegExp(
  [
    "your[-_]?(?:(?:api|secret|site)[-_]?key|key[-_]?here|token)", "paste[-_]?key[-_]?here", "enter[-_]?(?:api|your)[-_]?key",
    "(?:dummy|sample|mock|fake|example)[-_]?key",
    "\\.{3}|…",
    "12345678|0123456789|abcdef12|qwerty123|password123",
  ].join("|"),
  "i",
);
/** A made-up key, or one copied from where the page hides its middle. */
const endsLikeExample = /^[\w|-]+6789$/;

/** Keeps the model from typing a secret that it made up, cut short or saw only masked. */
export function checkPlaceholderSecretTyping(typedText: string, isSecretField: boolean, userText: string): BlockDecision {
  const text = typedText.trim();
  if (redactedMarker.test(text)) {
    const reason = `Refused redacted marker "${firstCharacters(text, 32)}". Use "vaultHandle" (from Copy capture / DOM capture) or "fromClipboard": true instead of typing redacted markers.`;
    return { blocked: true, reason };
  }
  // Stands after the marker test, so that quoting a marker doesn't unlock it. An empty text leaves
  // here too, since every string includes the empty one.
  if (userText.toLowerCase().includes(text.toLowerCase())) return { blocked: false };
  const beginsLikeKey = siteOfKey(text) !== "";
  if (!isSecretField && !beginsLikeKey) return { blocked: false };
  // The ending counts only with a key's beginning: "ghp_abcdef6789" is blocked even in a plain
  // field, "ghp_abcdef678" is not.
  if (!placeholder.test(text) && !(beginsLikeKey && endsLikeExample.test(text))) return { blocked: false };
  const reason = `Blocked placeholder/hallucinated secret ("${firstCharacters(text, 12)}..."). Never invent, truncate, or copy masked keys into input fields — click the portal's Copy button and call <vyra_action>{"tool":"type","target":"<selector_or_#ID>","vaultHandle":"<id>","submit":false}</vyra_action> (or "fromClipboard": true).`;
  return { blocked: true, reason };
}
