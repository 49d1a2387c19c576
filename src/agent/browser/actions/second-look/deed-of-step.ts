import type { HeldSending } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { shorten } from "#common/text/shorten.ts";
import { groupedNumbersIn } from "#common/text/words-in.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { describeStep } from "../describe-step.ts";
import { pressOf } from "../guards/element-guards.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { ToolStep } from "../tool-step.ts";
import type { Deed } from "./second-look.ts";
import { entryAt, sightingsOf } from "./sightings.ts";

/** By task, what the agent has done in pages, the latest last. */
const doneBy = new WeakMap<TaskFacts, string[]>();
const [mostDone, longestDone] = [4, 200];

/** To be called after each step that acts on a page: the question "Really?" no longer says what it is about. */
export function noteDone(task: TaskFacts, action: AgentAction, facts: StepFacts): void {
  if (pressOf(action) === null) return;
  const name = shorten(describeStep(action, facts).split("\nFilled in:")[0]?.replace(/\s+/g, " ") ?? "", longestDone);
  doneBy.set(task, [...(doneBy.get(task) ?? []), name].slice(-mostDone));
}

/** What a step does, with all that leaves by it where the page has already said so. */
export function deedOf({ action, task }: Pick<ToolStep, "action" | "task">, facts: StepFacts, sending?: HeldSending): Deed {
  const { currentTitle, currentUrl } = facts;
  const page = currentUrl && `\nThe page in front: ${shorten(currentTitle, 200)} (${shorten(currentUrl, 300)})`;
  const step = describeStep(action, facts) + page;
  const sent = sending ? describeSending(sending) : "";
  return { step, sent, before: doneBy.get(task) ?? [], sources: sourcesOf(`${step}\n${sent}`, facts) };
}

/**
 * The host hides what it knows. Short ones, and those that a site has given itself, show only by their names. "shipping", "passengers" and
 * "tokens" are none: what stands there has to be seen.
 */
const secretField = /(?<![\w.[\]-])([\w.[\]-]{0,80}(?:csrf|cv[cv]|nonce|pass(?:code|phrase|w)|pwd|(?:otp|pass|pin|secret|token)(?:[-_]?code)?(?![a-z]))[\w.[\]-]{0,80}(?:\\*["']?\s*[:=]\s*|"\r\n\r\n))(?:"(?:[^"\\]|\\.)*"|\\+"[^"]*"|[^"&\s,}]+)/gi;

function describeSending({ host, isDeletion, content }: HeldSending): string {
  const [address = "", ...body] = content.replace(secretField, "$1•••").split("\n");
  const text = body.join("\n");
  const isForm = /^[^{[<\s]*=/.test(text);
  // Each field by itself: a long text may end in the middle of a sign.
  const fields = isForm ? text.split("&").map((field) => decoded(field.replace("=", ": ").replaceAll("+", " "))).join("\n") : decoded(text);
  return [`${isDeletion ? "a deletion " : ""}to ${host}${decoded(address)}`, fields].filter(Boolean).join("\n");
}

const [mostFacts, longestSource] = [12, 200];

/** What can be somebody's: addresses, numbers, sums, codes. */
function factsIn(text: string): string[] {
  const tokens = text.match(/[^\s"'“”;:<>=()[\]{}]+/g) ?? [];
  const telling = tokens.map((token) => token.replace(/(?<![.,!?])[.,!?]+$/, "")).filter((token) => token.length > 2 && /[@\d]/.test(token));
  return [...new Set([...groupedNumbersIn(text), ...telling])];
}

/** Where the agent has read them, before it wrote them here: next to whom a number stands tells whose it is. */
function sourcesOf(text: string, { wordOrigins, ownersChat, currentUrl }: StepFacts): string[] {
  const facts = factsIn(text).filter((found) => !ownersChat.includes(found) && !currentUrl.includes(found)).slice(0, mostFacts);
  const readings = (wordOrigins.readings ?? []).filter(({ source }) => !source.endsWith("#elements"));
  // One line often holds several of them.
  const factByLine = new Map<string, string>();
  for (const found of facts) {
    const places = sightingsOf(found, readings);
    const place = places.find(({ reading }) => !reading.source.startsWith(currentUrl)) ?? places[0];
    const line = place && `"${entryAt(place).replace(/\s+/g, " ").slice(-longestSource)}" at ${shorten(place.reading.source, 100)}`;
    if (line && !factByLine.has(line)) factByLine.set(line, found);
  }
  return [...factByLine].map(([line, found]) => `${found}: in ${line}`);
}
