import type { ExpectedSending, HeldSending } from "#common/operations/page-driver-operations.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { getSettledQuestions, settleQuestions } from "#conversation/limits/settled-questions.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { describeStep } from "./describe-step.ts";
import { pressOf } from "./guards/element-guards.ts";
import { sendingTo } from "./guards/leak-guard.ts";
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
 * Runs a step in a page. Who only wants to know something has nothing sent for him: words can't tell in every language what a
 * button does, but what the page sends can, so that waits for the owner.
 */
export async function runWithoutSending(step: ToolStep, facts: StepFacts, run: () => Promise<ToolAnswer>, isApproved = false): Promise<StepResult> {
  const { agent, action, task } = step;
  const shell = getShellBridge();
  const webContentsId = webContentsIdOf(agent.getActiveWebview());
  if (!facts.holdsSending || !webContentsId) return resultOf(await run());
  const hold = (isHeld: boolean) => shell?.pageHoldSending?.({ webContentsId, isHeld, expected: expectedSending(facts), frame: facts.element.surroundings.frame });
  if (isApproved || !looksUp(action, facts)) {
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
      const place = sending.host + sending.path;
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
  // Without its page or its host there is nothing left to watch.
  const watching = watch().catch(() => {});
  let result: StepResult;
  try {
    result = resultOf(await run());
    await asking;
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

/** A search only looks something up, whatever else he wants done. */
function looksUp(action: AgentAction, { errand, element }: StepFacts): boolean {
  return (errand === "look" || element.use === "search") && (pressOf(action) !== null || action.tool === "press_key" || action.tool === "harvest_structured_web_data");
}

/** Searches, answers to a cookie notice and what closes a pop-up may send what belongs to them. So may what was filled in for a site that doesn't know the owner. */
function expectedSending({ element, currentUrl, isOwnersSite }: StepFacts): ExpectedSending {
  if (element.use === "search" || element.place === "cookies" || (element.place === "dialog" && onlyCloses(element))) return "search";
  return element.surroundings.isFilledIn && !isOwnersSite(currentUrl) ? "answer" : "nothing";
}

async function askToSend({ agent, action, task, signal }: ToolStep, facts: StepFacts, { host, path, isDeletion }: HeldSending): Promise<boolean> {
  const wish = isDeletion ? "delete something at" : "send something to";
  const reason = `The page wants to ${wish} ${escapeOutsideText(host)} for this. ${facts.errand === "look" ? "You have only asked to look something up." : "It was only meant to search."}`;
  const isAllowed = await agent.requestMandatoryApproval(action, `${describeStep(action, facts)}\n\n${reason}`, signal);
  if (isAllowed && !isDeletion) settleQuestions(task.sessionId, [sendingTo(host + path)]);
  return isAllowed;
}
