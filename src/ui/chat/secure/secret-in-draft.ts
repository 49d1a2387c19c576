import { isMadeUp } from "#common/vault/password-shapes.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import { detectTypedSecret, type TypedSecretDetection } from "./typed-secret.ts";

const address = /^[^\s@]+@[^\s@]+\.\p{L}{2,}$/u;

/** The secret in what the owner writes: one that its own words tell, or his answer to who asked him for a sign-in. */
export function secretInDraft(text: string): TypedSecretDetection | null {
  return detectTypedSecret(text) ?? (isAskedToSignIn() ? detectAnsweredLogin(text.trim()) : null);
}

function isAskedToSignIn(): boolean {
  return messagesIn(chatStore.getState().activeSessionId).findLast(({ role }) => role === "assistant")?.asksToSignIn ?? false;
}

/** "office@shop.test  Oak-and-Elm-22", "office@shop.test, sunflower", "Oak-and-Elm-22" */
function detectAnsweredLogin(typed: string): TypedSecretDetection | null {
  const words = typed.split(/[\s,;/|]+/).filter(Boolean);
  const username = words.find((word) => address.test(word)) ?? "";
  const others = words.filter((word) => word !== username);
  const secret = others.findLast(isMadeUp) ?? (username && others.length === 1 ? others[0] : undefined);
  if (!secret) return null;
  const name = username || (words.length === 2 && words[0] !== secret ? (words[0] ?? "") : "");
  return { mode: "login", secret, ...(name && { username: name }), strippedText: typed.replace(secret, "").replace(name, "").trim() };
}
