import { isLocalDevUrl } from "#common/net/local-server.ts";
import type { HeldSending } from "#common/operations/page-driver-operations.ts";
import { shorten } from "#common/text/shorten.ts";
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
import { onlyCloses, onlyShows } from "./guards/plan-mode.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { wantedAddress } from "./guards/wanted-address.ts";
import { deedOf } from "./second-look/deed-of-step.ts";
import { takeSecondLook, type SecondLook } from "./second-look/second-look.ts";
import { mayGoOn, reasonToAsk } from "./second-look/settle-doubts.ts";
import { resultOf, type StepResult, type ToolAnswer } from "./step-result.ts";
import { withPage, type ToolStep } from "./tool-step.ts";

/** Whether the studio can keep the page in front from sending anything before somebody has looked at it. */
export function canHoldSending(agent: DockedBrowserAgent): boolean {
  return agent.viewMode !== "chrome" && Boolean(getShellBridge()?.pageHoldSending) && webContentsIdOf(agent.getActiveWebview()) !== null;
}

/**
 * Runs a step in a page. Words can't tell in every language what a button does, but what the page sends can: whatever would change something
 * waits until it is clear that the owner has asked for it, or until he lets it go.
 */
export async function runWithoutSending(step: ToolStep, facts: StepFacts, run: () => Promise<ToolAnswer>, isApproved = false): Promise<StepResult> {
  const { agent, action } = step;
  const webContentsId = webContentsIdOf(agent.getActiveWebview());
  if (!facts.holdsSending || !webContentsId) return resultOf(await run());
  if (!isApproved && actsInPage(action) && facts.goal && !isLocalDevUrl(facts.currentUrl)) return runHeld(step, facts, run, webContentsId);
  // The press before may still be held.
  if (wantedAddress(action) || factsOfTool(action.tool)?.effect === "changes") await getShellBridge()?.pageHoldSending?.({ webContentsId, isHeld: false });
  return resultOf(await run());
}

/** Some pages also send something when they are scrolled or left. */
const othersThatAct = new Set(["press_key", "scroll", "go_back", "harvest_structured_web_data"]);

function actsInPage(action: AgentAction): boolean {
  return pressOf(action) !== null || othersThatAct.has(action.tool);
}

async function runHeld(step: ToolStep, facts: StepFacts, run: () => Promise<ToolAnswer>, webContentsId: number): Promise<StepResult> {
  const { agent, action, task, signal } = step;
  const shell = getShellBridge();
  const answer = (isAllowed: boolean, place?: string) => shell?.pageAnswerSending?.({ webContentsId, isAllowed, place });
  const answers: boolean[] = [];
  let asking: Promise<unknown> = Promise.resolve();
  let isAllowedBefore = false;
  let isOver = false;
  let unsent = "";
  const judge = async (sending: HeldSending) => {
    const { place, host, path, isDeletion } = sending;
    if (!isDeletion && getSettledQuestions(task.sessionId).has(sendingTo(place))) {
      isAllowedBefore = true;
      return answer(true, place);
    }
    // The signal ends with the step.
    const look = await takeSecondLook(task, deedOf(step, facts, sending), isOver ? undefined : signal);
    if (mayGoOn(look)) return answer(true, place);
    // Nobody can be asked any more.
    if (isOver) return answer(false, place);
    if (onlyCloses(facts.element)) {
      unsent = host + path;
      return answer(false, place);
    }
    // One no is enough for a page that tries again.
    const question = answers.includes(false) ? Promise.resolve(false) : askToSend(step, facts, sending, look);
    asking = question.catch(() => {});
    const isAllowed = await question;
    answers.push(isAllowed);
    return answer(isAllowed, isAllowed ? place : undefined);
  };
  const next = async () => (await shell?.pageNextSending?.({ webContentsId })) ?? null;
  const watch = async () => {
    for (let sending = await next(); sending; sending = await next()) await judge(sending);
  };

  const held = await shell?.pageHoldSending?.({ webContentsId, isHeld: true, frame: facts.element.surroundings.frame });
  let canWatch = true;
  let isWatched = false;
  // Without its page or its host there is nothing left to watch. And what nobody has looked at doesn't leave.
  const watching = watch().catch(() => void (canWatch = false));
  let result: StepResult | undefined;
  try {
    // What goes through a socket can't wait, so the press has to.
    const look = held?.hasSocket && !onlyShows(action, facts) ? await takeSecondLook(task, deedOf(step, facts), signal) : undefined;
    if (look !== undefined && !mayGoOn(look)) {
      const isAllowed = await askFor(step, facts, reasonToAsk(look));
      if (isAllowed) await answer(true);
      else answers.push(false);
    }
    if (!answers.includes(false)) result = resultOf(await run());
    await asking;
    isOver = true;
    isWatched = canWatch && !answers.includes(false);
  } finally {
    await shell?.pageHoldSending?.({ webContentsId, isHeld: false, isWatched }).catch(() => {});
    if (!isWatched) await watching;
  }
  if (result && answers.length === 0) {
    const note = unsent && `\n\nWhat the page wanted to send to ${escapeOutsideText(shorten(unsent, 120))} was held back: to close something, nothing has to be sent.`;
    return { ...result, text: result.text + note, lesson: isAllowedBefore ? undefined : result.lesson };
  }
  // What the step has read while the owner was thinking is out of date, and the model won't get to see it.
  agent.forgetVisibleText();
  if (answers.includes(false)) {
    return { outcome: "denied", text: await withPage(step, "User denied permission to send anything to this page. If it stands still now, reload it. Ask the user how they would like to proceed.") };
  }
  await agent.waitForNetworkAndDomIdle();
  return resultOf(await withPage(step, "✅ The user let the page send it. See below what came of it."));
}

async function askToSend(step: ToolStep, facts: StepFacts, { host, path, place, isDeletion }: HeldSending, look: SecondLook | null): Promise<boolean> {
  const wish = isDeletion ? "delete something at" : "send something to";
  const isAllowed = await askFor(step, facts, `The page wants to ${wish} ${escapeOutsideText(shorten(host + path, 120))} for this. ${reasonToAsk(look)}`);
  if (isAllowed && !isDeletion) settleQuestions(step.task.sessionId, [sendingTo(place)]);
  return isAllowed;
}

function askFor({ agent, action, signal }: ToolStep, facts: StepFacts, reason: string): Promise<boolean> {
  return agent.requestMandatoryApproval(action, `${describeStep(action, facts)}\n\n${reason}`, signal);
}
