import { canCostMoney, findSums, findTotals } from "#common/guards/approvals/decisive-press.ts";
import { decisivePatterns } from "#common/guards/approvals/decisive-words.ts";
import { agreedIn, deedsInAddress, givesProgram, unexplainedIn } from "#common/guards/acting-address.ts";
import { checkMutationVoiceApproval } from "#common/guards/approvals/mutation-approval.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { pressesButton, wordsPressed } from "./element-guards.ts";
import { onlyCloses } from "./plan-mode.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

const paying = new RegExp(`${decisivePatterns.buy.source}|${decisivePatterns.pay.source}`, "iu");

/** Money moves only with the owner's word. All else that a press does is looked at on its own. */
export function checkDecisivePress(action: AgentAction, facts: StepFacts): Objection | null {
  const { element } = facts;
  const words = wordsPressed(action, facts);
  if (!pressesButton(action) || ["opener", "search", "link"].includes(element.use)) return null;
  // Many a newspaper offers a subscription beside its cookies. But any offer can speak of them: what is sent must tell.
  const beside = facts.holdsSending && onlyCloses(element) ? "" : element.beside;
  if (!canCostMoney(words, beside, element.surroundings)) return null;
  const { formText, pageText } = element.surroundings;
  const near = findSums(`${element.beside}\n${formText}\n${words}`);
  const sums = near.length > 0 ? near : findTotals(pageText);
  const reason = "This can spend money or place an order.";
  // An invoice shows a total and is sent, like an order. But who sends his own gets money.
  const isDoubt = !paying.test(words.toLowerCase()) && findSums(words).length === 0;
  return { kind: "ask", isDoubt, reason: sums.length > 0 ? `${reason} It names ${escapeOutsideText(sums.join(", "))}.` : reason };
}

/** A button that destroys something waits for the owner's word. */
export function checkMutation(action: AgentAction, facts: StepFacts): Objection | null {
  const words = wordsPressed(action, facts);
  const mutation = checkMutationVoiceApproval(words, facts.ownersWords);
  if (!mutation.requiresVoiceApproval || facts.isTestRecord) return null;
  return { kind: "ask", isDoubt: !paying.test(words.toLowerCase()), spoken: mutation.spokenPromptForAoede };
}

/** "How to delete a client" is the title of a page. */
const longestCommand = 3;

/** Opening a page changes nothing, unless its address or the link says so. */
export function checkActingAddress(action: AgentAction, { element, errand, ownersTask, isOwnersSite }: StepFacts): Objection | null {
  const address = wantedAddress(action) || (pressesButton(action) ? element.address : "");
  if (!address || !ownersTask.trim() || isLocalDevUrl(address)) return null;
  const shown = escapeOutsideText(address.slice(0, 200));
  if (errand === "look" && givesProgram(address)) return { kind: "ask", reason: `This downloads a program: ${shown}` };
  const told = `${ownersTask} ${element.button}`;
  const isKnown = isOwnersSite(address) || namesNumber(address, ownersTask);
  const deeds = [...deedsInAddress(address), ...agreedIn(address, told), ...(isKnown ? unexplainedIn(address, told) : [])];
  const removes = element.use === "link" && wordsIn(element.button).length <= longestCommand && decisivePatterns.remove.test(element.button.toLowerCase());
  return deeds.length > 0 || removes ? { kind: "ask", isDoubt: true, reason: `To open this address may already do something: ${shown}` } : null;
}

/** Of a parcel or a booking that he has asked about. */
function namesNumber(address: string, ownersTask: string): boolean {
  const numbers = wordsIn(ownersTask).filter((word) => /\d{3}/.test(word));
  return numbers.some((number) => address.toLowerCase().includes(number));
}
