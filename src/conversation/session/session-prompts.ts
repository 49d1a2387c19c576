import { isContinueWord, onlyAgrees } from "../ledger/prompt-intents.ts";
import { getTaskAtWork } from "../limits/task-facts.ts";
import { chatFact } from "./chat-fact.ts";
import { chatStore, getCurrentChatSessionId, messagesIn } from "./chat-store.ts";
import { quotedIn } from "./others-words.ts";
import { ownersWordsOf, saidIn, type SaidMessage } from "./owners-words.ts";

/** The chat that this window's running turn belongs to: the owner may be looking at another one meanwhile. */
export function getTurnSessionId(): string {
  return getTaskAtWork()?.sessionId || getCurrentChatSessionId() || "default_session";
}

/** Whether a task is at work in this chat while the owner has another one before him: what it brings up must not take the place of what he looks at. */
export function worksUnseen(sessionId: string): boolean {
  const { activeSessionId } = chatStore.getState();
  return getTaskAtWork()?.sessionId === sessionId && activeSessionId !== "" && activeSessionId !== sessionId;
}

interface PinnedPrompt {
  text: string;
  /** The same, but for an answer what it goes on with. */
  goal: string;
  /** False where a coding program, another window or the studio itself has begun the turn. */
  isOwners: boolean;
}

const pinnedPrompts = chatFact<PinnedPrompt | undefined>(undefined);

/** What the owner has typed in each chat since the studio was opened, also where its messages have gone to cold storage. */
const ownersPrompts = chatFact<readonly string[]>([]);
const mostPrompts = 100;
const pastes = chatFact<readonly string[]>([]);

/** What the running turn of a chat is about, without what was attached; each turn sets its own, and "" takes it away. */
export function setPinnedPrompt(sessionId: string, text: string, { isOwners = true, goal = text, pasted = [] as readonly string[] } = {}): void {
  pinnedPrompts.set(sessionId, { text: text.trim() && text, goal, isOwners });
  if (pasted.length > 0) pastes.update(sessionId, (earlier) => [...earlier, ...pasted].slice(-mostPrompts));
  if (isOwners && text.trim()) ownersPrompts.update(sessionId, (earlier) => [...earlier, text].slice(-mostPrompts));
}

export function getPinnedPrompt(sessionId: string): string {
  return pinnedPrompts.get(sessionId)?.text ?? "";
}

export function getPinnedGoal(sessionId: string): string {
  return pinnedPrompts.get(sessionId)?.goal ?? "";
}

/** The turn's prompt only answers what was said before, and goes on with an earlier one. */
export function isPinnedAnswer(sessionId: string): boolean {
  return getPinnedGoal(sessionId) !== getPinnedPrompt(sessionId);
}

export function getLastRecordedUserPrompt(sessionId: string): string {
  return getPinnedPrompt(sessionId) || saidIn(latestPrompt(sessionId));
}

/** What the owner himself has typed for the running turn; "" where it isn't his. Only this can approve anything. */
export function getOwnersWords(sessionId: string): string {
  const { text = "", isOwners } = pinnedPrompts.get(sessionId) ?? {};
  return text ? (isOwners ? text : "") : ownersWordsOf(latestPrompt(sessionId));
}

function latestPrompt(sessionId: string): SaidMessage {
  return messagesIn(sessionId).findLast(({ role }) => role === "user") ?? { role: "user", content: "" };
}

/** What he wants at the moment: his latest prompt, with those that it only goes on with. */
export function getOwnersTask(sessionId: string): string {
  const latest = getOwnersWords(sessionId);
  const prompts = [...getEarlierPrompts(sessionId), latest];
  const goesOn = (prompt: string) => onlyAgrees(prompt) || isContinueWord(prompt);
  return latest && prompts.slice(Math.max(0, prompts.findLastIndex((prompt) => !goesOn(prompt)))).join("\n");
}

/** What he has typed in the chat before, the latest last. */
export function getEarlierPrompts(sessionId: string): string[] {
  const latest = getOwnersWords(sessionId);
  const inChat = messagesIn(sessionId).map(ownersWordsOf);
  const prompts = [...ownersPrompts.get(sessionId), ...inChat].filter((prompt) => prompt && prompt !== latest);
  // Of what he has said twice, the last time counts.
  return [...new Set(prompts.toReversed())].toReversed();
}

/** The same of all his turns in the chat. */
export function getOwnersChat(sessionId: string): string {
  return [...getEarlierPrompts(sessionId), getOwnersWords(sessionId)].join("\n");
}

/** What of it others may have written: what he quotes, and what he has pasted. It asks for nothing in his name. */
export function getOthersWords(sessionId: string): string[] {
  const quoted = [...getEarlierPrompts(sessionId), getOwnersWords(sessionId)].flatMap(quotedIn);
  return [...new Set([...quoted, ...pastes.get(sessionId), ...messagesIn(sessionId).flatMap(({ pasted = [] }) => pasted)])];
}
