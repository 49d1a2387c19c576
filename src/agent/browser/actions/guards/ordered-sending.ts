import { asksForRemoval, cancelling, decisivePatterns, sharing, undoing } from "#common/guards/approvals/decisive-words.ts";
import { isWished } from "#common/guards/owner/owners-wishes.ts";
import type { HeldSending } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { onlyCloses } from "./plan-mode.ts";
import { little } from "./stray-steps.ts";
import type { StepFacts } from "./step-guards.ts";

/** One word that an order shares with what is sent can be chance. */
const fewestShared = 2;

/**
 * Whether what a press sends belongs to what the owner has ordered: it brings what the agent has filled in for him, or what is pressed and
 * sent speaks of the same thing as he does. `entered` are the texts that the agent has typed and chosen for this order.
 */
export function isOrdered(action: AgentAction, facts: StepFacts, { content }: HeldSending, entered: readonly string[]): boolean {
  const { element, ownersTask, approvedPlan, currentTitle, currentUrl, orders } = facts;
  const wanted = tellingWords(`${ownersTask}\n${approvedPlan}`);
  const sharedWith = (text: string) => {
    const words = new Set(tellingWords(text));
    return wanted.filter((word) => isWished(word, words));
  };
  // A choice that is sent by itself must be his.
  if (action.tool === "select") return sharedWith(actionText(action, "text")).length > 0;
  if (element.isTick) return sharedWith(element.label).length > 0;
  const { button, beside, surroundings } = element;
  if (element.use === "opener" || onlyCloses(element)) return true;
  const sent = decoded(content.replaceAll("+", " "));
  const values = sent.split(/[&=:,{}[\]"\n]+/);
  const about = `${button}\n${beside}\n${currentTitle}\n${decoded(URL.parse(currentUrl)?.pathname ?? "")}\n${sent}`;
  if (isOfAnother(about, facts)) return false;
  if (asksForRemoval(button.toLowerCase()) && !asksForRemoval(orders) && !cancelling.test(orders) && !undoing.test(orders)) return false;
  const isEntered = entered.some((text) => text !== "" && (values.includes(text) || (text.length > 2 && wordsIn(sent).join(" ").includes(wordsIn(text).join(" ")))));
  if (isEntered || (surroundings.isFilledIn && (element.use === "form" || surroundings.isInDialog))) return true;
  const shared = sharedWith(about);
  // The site may speak another language than he.
  const isSameDeed = deeds.some((deed) => deed.test(orders) && deed.test(button.toLowerCase()));
  return shared.some((word) => /\d{3}/.test(word)) || shared.length + (isSameDeed ? 1 : 0) >= Math.min(fewestShared, wanted.length);
}

const { agree, buy, publish, remove } = decisivePatterns;
const deeds = [agree, buy, cancelling, publish, remove, sharing];

/** Of the numbers that tell records apart: where he has named 4711, nothing happens to 4712, and nothing to all of them. */
function isOfAnother(about: string, { ownersTask, element }: StepFacts): boolean {
  const numbersOf = (text: string): string[] => text.match(/(?<!\d)\d{3,}(?!\d)/g) ?? [];
  const shown = numbersOf(element.surroundings.pageText);
  const isLike = (number: string, other: string) => other !== number && other.length === number.length && other[0] === number[0];
  const named = numbersOf(ownersTask).filter((number) => shown.includes(number) && shown.some((other) => isLike(number, other)));
  return named.length > 0 && !named.some((number) => numbersOf(about).includes(number));
}

const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });
const siteName = /(?:https?:\/\/)?(?:[\p{L}\p{N}-]+\.)+\p{L}{2,}(?:\/\S*)?/gu;

/** Also of languages without blanks. */
function tellingWords(text: string): string[] {
  const words = [...segmenter.segment(text.replace(siteName, " ").replace(/[_/-]/g, " ").toLowerCase())].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment);
  return [...new Set(words)].filter((word) => (word.length > 2 || /[^\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}\d]/u.test(word)) && !little.has(word));
}
