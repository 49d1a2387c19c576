import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import type { ExpectedSending, HeldSending } from "#common/operations/page-driver-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { getSettledQuestions, settleQuestions } from "#conversation/limits/settled-questions.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { describeStep } from "./describe-step.ts";
import { pressesButton, pressOf } from "./guards/element-guards.ts";
import { sendingTo } from "./guards/leak-guard.ts";
import { isOrdered } from "./guards/ordered-sending.ts";
import { onlyCloses } from "./guards/plan-mode.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { wantedAddress } from "./guards/wanted-address.ts";
import { resultOf, type StepResult, type ToolAnswer } from "./step-result.ts";
import { withPage, type ToolStep } from "./tool-step.ts";

/** Whether the studio can keep the page in front from sending anything before the owner has agreed. */
export function canHoldSending(agent: DockedBrowserAgent): boolean {
  return agent.viewMode !== "chrome" && Boolean(getShellBridge()?.pageHoldSending) && webContentsIdOf(agent.getActiveWebview()) !== null;
}

/**
 * Runs a step in a page. Words can't tell in every language what a button does, but what the page sends can: whatever the owner
 * hasn't ordered waits for him, and for who only wants to know something, that is all.
 */
export async function runWithoutSending(step: ToolStep, facts: StepFacts, run: () => Promise<ToolAnswer>, isApproved = false): Promise<StepResult> {
  const { agent, action, task } = step;
  const shell = getShellBridge();
  const webContentsId = webContentsIdOf(agent.getActiveWebview());
  if (!facts.holdsSending || !webContentsId) return resultOf(await run());
  const hold = (isHeld: boolean) => shell?.pageHoldSending?.({ webContentsId, isHeld, expected: expectedSending(action, facts), frame: facts.element.surroundings.frame });
  const entered = noteEntered(agent, action, facts);
  const isOrder = !looksUp(action, facts) && pressesForOrder(action, facts);
  if (isApproved || !(isOrder || looksUp(action, facts))) {
    // The press before may still be held.
    if (wantedAddress(action) || factsOfTool(action.tool)?.effect === "changes") await hold(false);
    return resultOf(await run());
  }
  const answers: boolean[] = [];
  let isAllowedBefore = false;
  let asking: Promise<unknown> = Promise.resolve();
  const next = async () => (await shell?.pageNextSending?.({ webContentsId })) ?? null;
  const watch = async () => {
    for (let sending = await next(); sending; sending = await next()) {
      const { place } = sending;
      if (isOrder && isOrdered(action, facts, sending, entered)) {
        await shell?.pageAnswerSending?.({ webContentsId, isAllowed: true, place });
        continue;
      }
      if (!sending.isDeletion && getSettledQuestions(task.sessionId).has(sendingTo(place))) {
        isAllowedBefore = true;
        await shell?.pageAnswerSending?.({ webContentsId, isAllowed: true, place });
        continue;
      }
      // One no is enough for a page that tries again.
      const question = answers.includes(false) ? Promise.resolve(false) : askToSend(step, facts, sending);
      asking = question.catch(() => {});
      const isAllowed = await question;
      answers.push(isAllowed);
      await shell?.pageAnswerSending?.({ webContentsId, isAllowed });
    }
  };
  await hold(true);
  let isWatched = true;
  // Without its page or its host there is nothing left to watch. And what nobody has looked at doesn't leave.
  const watching = watch().catch(() => void (isWatched = false));
  let result: StepResult;
  try {
    result = resultOf(await run());
    await asking;
    // What still comes belongs to the order, or to the page itself.
    if (isOrder && isWatched && !answers.includes(false)) await shell?.pageAnswerSending?.({ webContentsId, isAllowed: true });
  } finally {
    await hold(false)?.catch(() => {});
    await watching;
  }
  if (answers.length === 0) return isAllowedBefore ? { ...result, lesson: undefined } : result;
  // What the step has read while the owner was thinking is out of date, and the model won't get to see it.
  agent.forgetVisibleText();
  if (answers.includes(false)) {
    return { outcome: "denied", text: await withPage(step, "User denied permission to send anything to this page. If it stands still now, reload it. Ask the user how they would like to proceed.") };
  }
  await agent.waitForNetworkAndDomIdle();
  return resultOf(await withPage(step, "✅ The user let the page send it. See below what came of it."));
}

const enteredBy = new WeakMap<DockedBrowserAgent, { task: string; texts: string[] }>();

/** What the agent has typed and chosen for the owner's order so far. */
function noteEntered(agent: DockedBrowserAgent, action: AgentAction, { ownersTask }: StepFacts): readonly string[] {
  const before = enteredBy.get(agent);
  const entered = before && before.task === ownersTask ? before : { task: ownersTask, texts: [] };
  if (action.tool === "type" || action.tool === "select") entered.texts.push(actionText(action, "text"));
  enteredBy.set(agent, entered);
  return entered.texts;
}

function pressesForOrder(action: AgentAction, { errand, ownersTask, currentUrl }: StepFacts): boolean {
  return errand === "change" && ownersTask.trim() !== "" && pressesButton(action) && !isLocalDevUrl(currentUrl);
}

/** A search only looks something up, whatever else he wants done. */
function looksUp(action: AgentAction, { errand, element }: StepFacts): boolean {
  return (errand === "look" || element.use === "search") && (pressOf(action) !== null || action.tool === "press_key" || action.tool === "harvest_structured_web_data");
}

/**
 * Searches, answers to a cookie notice and what closes a pop-up may send what belongs to them. So may a choice of what the owner has named,
 * and what was filled in for a site that doesn't know him.
 */
function expectedSending(action: AgentAction, { element, currentUrl, wishes, isOwnersSite }: StepFacts): ExpectedSending {
  // Not every notice is a dialog.
  if (element.use === "search" || element.place === "cookies" || /^.{0,60}cookie/i.test(element.beside) || (element.place === "dialog" && onlyCloses(element))) return "search";
  const { choices, isFilledIn } = element.surroundings;
  const chosen = wordsIn(pressOf(action) === "choose" ? `${choices} ${actionText(action, "text")}` : choices);
  if (chosen.length > 0 && chosen.every((word) => isWished(word, wishes))) return "search";
  return isFilledIn && !isOwnersSite(currentUrl) ? "answer" : "nothing";
}

async function askToSend({ agent, action, task, signal }: ToolStep, facts: StepFacts, { host, path, isDeletion }: HeldSending): Promise<boolean> {
  const wish = isDeletion ? "delete something at" : "send something to";
  const reason = `The page wants to ${wish} ${escapeOutsideText(shorten(host + path, 120))} for this. ${reasonFor(action, facts)}`;
  const isAllowed = await agent.requestMandatoryApproval(action, `${describeStep(action, facts)}\n\n${reason}`, signal);
  if (isAllowed && !isDeletion) settleQuestions(task.sessionId, [sendingTo(host + path)]);
  return isAllowed;
}

function reasonFor(action: AgentAction, facts: StepFacts): string {
  if (facts.errand === "look") return "You have only asked to look something up.";
  return looksUp(action, facts) ? "It was only meant to search." : "This may be something else than you have asked for.";
}
