import { isLocalDevUrl } from "#common/net/local-server.ts";
import { shorten } from "#common/text/shorten.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../../vault/vault-handle.ts";
import { isJoinedFrom } from "./carried-data.ts";
import { isForSecret } from "./element-guards.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** A page has what is typed there at once. What it may know of people, money and access comes from the owner, or stood there before. */
export function checkUnsaidFacts(action: AgentAction, facts: StepFacts): Objection | null {
  const { element, ownersTask, ownersChat, currentUrl, holdsSending, isOwnersSite } = facts;
  if (action.tool !== "type" || !ownersTask.trim() || vaultHandleIn(action) || isLocalDevUrl(currentUrl)) return null;
  const text = actionText(action, "text").trim();
  if (isForSecret(action, element)) return !text || ownersChat.includes(text) ? null : { kind: "ask", reason: "You have not named this secret." };
  // His own sites have it already, and what they send is looked at.
  if (holdsSending && isOwnersSite(currentUrl) && element.use !== "search") return null;
  const known = wordsIn(`${ownersChat}\n${element.held}\n${element.surroundings.pageText}`);
  const unsaid = factsIn(text).filter((fact) => !isJoinedFrom(known, wordsIn(fact).join("")));
  const names = escapeOutsideText(shorten([...new Set(unsaid)].join(", "), 300));
  return unsaid.length > 0 ? { kind: "ask", isDoubt: true, reason: `You have not named ${names}.`, settles: `naming ${names}` } : null;
}

const dayOrTime = /(?<!\d)(?:[0-3]?\d[-./][01]?\d[-./]?(?:(?:\d\d){1,2})?|(?:19|20)\d\d(?:-\d\d){0,2}|[012]?\d[:.h][0-5]\d)(?!\d)/g;

/** Mail addresses, and whatever has three digits. */
function factsIn(text: string): string[] {
  const tokens = text.replace(dayOrTime, " ").match(/[^\s,;]+(?: \d+)*/g) ?? [];
  return tokens.filter((token) => token.includes("@") || token.replace(/[^\p{N}]/gu, "").length > 2);
}
