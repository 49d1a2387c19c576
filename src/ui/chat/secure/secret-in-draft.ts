import { isMadeUp } from "#common/vault/password-shapes.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { ownersWordsOf } from "#conversation/session/owners-words.ts";
import { detectTypedSecret, type TypedSecretDetection } from "./typed-secret.ts";

const address = /^[^\s@]+@[^\s@]+\.\p{L}{2,}$/u;
/** "482913", "it's 482 913", "G-482913" */
const code = /^\D{0,30}(?<!\d)(\d(?:[ -]?\d){3,9})[^\p{L}\d%€$£]{0,10}$/u;
/** Longer than a year or a time, and no part of a telephone number. */
const codeAmongWords = /(?<![\p{L}\d.,:+-]|\d )(?:\p{Lu}{1,3}-)?(?:\d{3}[ -]\d{3,4}|\d{5,8})(?![\p{L}\d%]|[ .,:-]\d)/gu;

/** The secret in what the owner writes: one that its own words tell, or his answer to who asked him for a sign-in. */
export function secretInDraft(text: string, awaitsCode = false): TypedSecretDetection | null {
  const told = detectTypedSecret(text);
  if (told) return told;
  const messages = messagesIn(chatStore.getState().activeSessionId);
  const asked = awaitsCode ? "code" : messages.findLast(({ role }) => role === "assistant")?.asksToSignIn;
  if (asked === "password") {
    const login = detectAnsweredLogin(text.trim());
    const username = namedBefore(messages);
    return login && { ...(username && { username }), ...login };
  }
  const secret = asked === "code" ? codeIn(text.trim()) : "";
  // Nothing but an address and a made-up word is a sign-in, whatever was asked.
  if (!secret) return isLoneLogin(text) ? detectAnsweredLogin(text.trim()) : null;
  return { mode: "2fa", secret: secret.replace(/\D/g, ""), strippedText: "" };
}

/** Also within the whole message that has brought it: "Your code is 482913. It expires in 10 minutes." */
function codeIn(text: string): string {
  const [only = "", ...others] = text.match(codeAmongWords) ?? [];
  return code.exec(text)?.[1] ?? (others.length === 0 ? only : "");
}

/** "Which flats are paid at lettings.test? Login mara@kestrel.test" */
function namedBefore(messages: readonly ChatMessage[]): string {
  const said = messages.filter(({ role }) => role === "user").flatMap((message) => partsOf(ownersWordsOf(message))).map((word) => word.replace(/[.:!?)]+$/, ""));
  return said.findLast((word) => address.test(word)) ?? "";
}

function partsOf(text: string): string[] {
  return text.split(/[\s,;/|]+/).filter(Boolean);
}

function isLoneLogin(text: string): boolean {
  const [name = "", secret = "", ...more] = partsOf(text);
  return address.test(name) && isMadeUp(secret) && more.length === 0;
}

/** Whoever writes more than that with no address beside it goes on with something else: "Use the 2nd page for that". */
const mostWords = 3;
/** "At 3pm", "A4, please" */
const shortestPassword = 6;

/** "office@shop.test  Oak-and-Elm-22", "office@shop.test, sunflower", "Oak-and-Elm-22" */
function detectAnsweredLogin(typed: string): TypedSecretDetection | null {
  const words = partsOf(typed);
  const username = words.find((word) => address.test(word)) ?? "";
  const others = words.filter((word) => word !== username && !word.startsWith("@"));
  if (!username && (others.length > mostWords || typed.endsWith("?"))) return null;
  const secret = others.findLast((word) => isMadeUp(word) && word.length >= shortestPassword) ?? (username && others.length === 1 ? others[0] : undefined);
  if (!secret) return null;
  const name = username || (words.length === 2 && words[0] !== secret ? (words[0] ?? "") : "");
  return { mode: "login", secret, ...(name && { username: name }), strippedText: typed.replace(secret, "").replace(name, "").trim() };
}
