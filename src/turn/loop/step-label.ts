import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import { shorten } from "#common/text/shorten.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { withoutTypedPasswords } from "#common/vault/typed-passwords.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

const secretField = /("(?:password|secretValue)"\s*:\s*)"(?:[^"\\]|\\.)*"/g;
/** Of what goes into the vault. In the other fields, models give the secret by many names. */
const plainFields = new Set(["tool", "siteName", "site", "service", "title", "url", "username", "email", "entryType", "type"]);
const longestTarget = 120;
const otherNames = new Set(["action", "name", "tool_name", "function", "selector", "id", "element", "value", "input", "href"]);

/** An action in one short line: `click "Place order"`. The number of an element says nothing once the page has changed. */
export function stepLabel(action: AgentAction, element = ""): string {
  // An address may hold a password: "http://ana:secret@shop.com".
  const names = ["target", "url", "query", "siteName", "filePath", "path", "file"].map((field) => actionText(action, field)).filter(Boolean);
  const named = (names.find((name) => !saysNothing(name)) ?? names[0] ?? "").replace(/^https?:\/\/(?:[^/?#\s]*@)?/i, "");
  const target = oneLine(element) || named || hideSpokenSecrets(firstCharacters(oneLine(actionText(action, "command")), 4 * longestTarget));
  const [given, joint] = givenTo(action);
  if (!target) return given ? `${action.tool} "${given}"` : action.tool;
  return `${action.tool} ${given && given !== target ? `"${given}" ${joint} ` : ""}"${shorten(target, longestTarget)}"`;
}

/** What is chosen or pressed there: a question of the page is answered with "Enter". */
function givenTo(action: AgentAction): [given: string, joint: string] {
  if (action.tool === "select") return [actionText(action, "text", "option", "value"), "in"];
  return action.tool === "press_key" ? [actionText(action, "key", "text", "target"), "at"] : ["", ""];
}

/** Models write "element" for "target" and "value" for "text", and an action holds both. */
function withoutOtherNames(action: AgentAction): object {
  const known = new Set([action.tool, action.target, action.text, action.url]);
  return Object.fromEntries(Object.entries(action).filter(([name, value]) => !otherNames.has(name) || !known.has(value as string)));
}

/** The same for the model, which has to know later on what it wrote and ran. */
export function stepNote(action: AgentAction, element = "", longest = 110): string {
  const isKept = action.tool === "save_vault" || action.tool === "vault_set";
  const told: object = isKept ? Object.fromEntries(Object.entries(action).map(([name, value]) => [name, plainFields.has(name) ? value : "…"])) : withoutOtherNames(action);
  const note = JSON.stringify(element ? { ...told, target: oneLine(element) } : told);
  return escapeOutsideText(firstCharacters(withoutTypedPasswords(note.replace(secretField, '$1"…"')), longest));
}
