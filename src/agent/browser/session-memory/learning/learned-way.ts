import { escapePattern } from "#common/text/escape-pattern.ts";
import { namePlaceholder } from "#knowledge/sites/learned-text.ts";
import { rememberMissedTrigger } from "#knowledge/playbooks/playbook-healing.ts";
import { findVerifiedHiveWorkflow, findVerifiedPlaybookForUrl } from "#knowledge/playbooks/playbook-lookup.ts";
import { recordPlaybookOutcome } from "#knowledge/playbooks/playbook-outcomes.ts";
import type { PlaybookStep } from "#knowledge/playbooks/playbook-types.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { elementNumberIn } from "../../page/element-number.ts";
import type { LearnedWay, PressedStep } from "../session-memory-contract.ts";

const deeds = new Set(["click", "type", "select"]);

/** A reading of a page with more elements than this has left some out. */
const mostElements = 200;

/** Tells later on whether something of a name could be used on the page as it was read last. */
export function rememberPage({ lastSnapshotFingerprints, currentVisibleFullPageText }: DockedBrowserAgent): (name: string) => boolean {
  return (name) => [...lastSnapshotFingerprints.values()].some(({ label }) => isSame(label, name))
    || (lastSnapshotFingerprints.size >= mostElements && currentVisibleFullPageText.toLowerCase().includes(name.trim().toLowerCase()));
}

/**
 * Follows the task along the learned way that its model knows. Where the page calls a button otherwise by now, the one that was
 * pressed in its place repairs the way, as soon as a later step shows that it led on.
 */
export function followLearnedWay(agent: DockedBrowserAgent, { tool, label, urlBefore, wasShown }: PressedStep): void {
  const playbook = findVerifiedHiveWorkflow(agent.lastUserPromptText, urlBefore);
  if (!playbook) return;
  const way = wayOf(agent, playbook.playbookHash);
  const isAhead = (index: number) => index >= way.next;
  const done = playbook.stepsJson.findIndex((step, index) => isAhead(index) && step.action === tool && isCalled(step, label));
  if (done >= 0) {
    const isRepaired = way.repair !== null && way.repair.stepIndex < done;
    if (way.repair && isRepaired) stageRepair(agent, way.repair);
    agent.taskMemory.learnedWay = { ...way, next: done + 1, repair: null, state: isRepaired ? "repaired" : way.state };
    return;
  }
  const missing = playbook.stepsJson.findIndex((step, index) => isAhead(index) && deeds.has(step.action) && nameOf(step) !== "");
  const step = playbook.stepsJson[missing];
  const isByName = label === namePlaceholder || nameOf(step).includes(namePlaceholder);
  if (tool !== "click" || step?.action !== "click" || isByName || wasShown(nameOf(step))) return;
  const isAtEnd = !playbook.stepsJson.slice(missing + 1).some(({ action }) => deeds.has(action));
  // What comes after the last step belongs to something else.
  if (way.repair && isAtEnd) return;
  agent.taskMemory.learnedWay = { ...way, repair: { stepIndex: missing, repairedLabel: label, rawUrl: urlBefore, isAtEnd } };
}

/** The page has nothing of the name that a step gave, and a learned way may be where it has it from. */
export function noteMissedTarget(agent: DockedBrowserAgent, wanted: string): void {
  const { currentUrl, currentTitle, lastUserPromptText } = agent;
  // What is there, but covered or twice, isn't gone.
  if (!wanted || elementNumberIn(wanted) || rememberPage(agent)(wanted)) return;
  const playbook = findVerifiedHiveWorkflow(lastUserPromptText, currentUrl);
  if (playbook?.stepsJson.some((step) => isSame(nameOf(step), wanted))) {
    agent.taskMemory.learnedWay = { ...wayOf(agent, playbook.playbookHash), state: "broken" };
    return;
  }
  const ofPage = findVerifiedPlaybookForUrl(currentUrl);
  if (!ofPage?.stepsJson[0] || !isSame(nameOf(ofPage.stepsJson[0]), wanted)) return;
  const miss = { rawUrl: currentUrl, playbookHash: ofPage.playbookHash, missedLabel: wanted, pageTitle: currentTitle };
  if (rememberMissedTrigger(miss)) agent.taskMemory.missedTrigger = { url: currentUrl, recoveredBy: "" };
}

/** The turn is over, and tells whether the way still leads there. A repair counts for neither: the next runs judge it. */
export function endLearnedWay(agent: DockedBrowserAgent, hasSucceeded: boolean): void {
  const way = agent.taskMemory.learnedWay;
  agent.taskMemory.learnedWay = null;
  if (!way) return;
  if (hasSucceeded && way.repair?.isAtEnd) stageRepair(agent, way.repair);
  // Without a later step of the way, the task has found another.
  else if (way.state === "broken" || (hasSucceeded && way.repair)) recordPlaybookOutcome(way.playbookHash, false);
  else if (hasSucceeded && way.state === "good") recordPlaybookOutcome(way.playbookHash, true);
}

function wayOf({ taskMemory: { learnedWay } }: DockedBrowserAgent, playbookHash: string): LearnedWay {
  return learnedWay?.playbookHash === playbookHash ? learnedWay : { playbookHash, next: 0, state: "good", repair: null };
}

function stageRepair(agent: DockedBrowserAgent, repair: NonNullable<LearnedWay["repair"]>): void {
  agent.attemptUniversalPlaybookStepHeal({ ...repair, confirmationSignal: "url_progressed" }).catch(() => {});
}

function nameOf(step: PlaybookStep | undefined): string {
  return step?.exactText || step?.ariaName || "";
}

/** The installation that has told of the way has left names out: "Invoices of :name". */
function isCalled(step: PlaybookStep, label: string): boolean {
  const known = nameOf(step);
  if (!known.includes(namePlaceholder) || known === namePlaceholder) return isSame(known, label);
  return new RegExp(`^${known.trim().split(namePlaceholder).map(escapePattern).join(".+")}$`, "i").test(label.trim());
}

function isSame(one: string, other: string): boolean {
  return withoutCount(one) === withoutCount(other);
}

/** "Invoices (12)" has another number tomorrow. */
function withoutCount(name: string): string {
  return name.trim().toLowerCase().replace(/(?<=\S)\s*\(\d+\)$/, "");
}
