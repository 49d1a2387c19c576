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
import { lookAtStep, mayGoOn, reasonToAsk } from "./second-look/look-at-step.ts";
import type { SecondLook } from "./second-look/second-look.ts";
import { resultOf, type StepResult, type ToolAnswer } from "./step-result.ts";
import { withPage, type ToolStep } from "./tool-step.ts";

/** Whether the studio can keep the page in front from sending anything before somebody has looked at it. */
export function canHoldSending(agent: DockedBrowserAgent): boolean {
  return agent.viewMode !== "chrome" && Boolean(getShellBridge()?.pageHoldSending) && webContentsIdOf(agent.getActiveWebview()) !== null;
}

interface Press {
  readonly end: AbortController;
  /** The look at what the page sends just now, and the owner's answer. */
  judging: Promise<unknown> | null;
}

/** By page, the last that was held. */
const presses = new Map<number, Press>();

/**
 * To be called before the next step. What is being looked at, such as a draft that the page saves a little later, still gets its answer. Any
 * other would speak for what the next step sends.
 */
async function endPress(webContentsId: number, signal: AbortSignal): Promise<void> {
  const press = presses.get(webContentsId);
  await press?.judging?.catch(() => {});
  press?.end.abort();
  signal.throwIfAborted();
}

/**
 * Runs a step in a page. Words can't tell in every language what a button does, but what the page sends can: whatever would change something
 * waits until it is clear that the owner has asked for it, or until he lets it go.
 */
export async function runWithSendingHeld(step: ToolStep, facts: StepFacts, run: () => Promise<ToolAnswer>, isApproved = false): Promise<StepResult> {
  const { agent, action, signal } = step;
  const webContentsId = webContentsIdOf(agent.getActiveWebview());
  if (!facts.holdsSending || !webContentsId) return resultOf(await run());
  if (!isApproved && actsInPage(action) && facts.goal && !isLocalDevUrl(facts.currentUrl)) return runHeld(step, facts, run, webContentsId);
  // The press before may still be held.
  if (wantedAddress(action) || factsOfTool(action.tool)?.effect === "changes") {
    await endPress(webContentsId, signal);
    await getShellBridge()?.pageHoldSending?.({ webContentsId, isHeld: false });
  }
  return resultOf(await run());
}

/** Some pages also send something when they are scrolled or left. */
const othersThatAct = new Set(["press_key", "scroll", "go_back", "harvest_structured_web_data"]);

function actsInPage(action: AgentAction): boolean {
  return pressOf(action) !== null || othersThatAct.has(action.tool);
}

/** Some pages never stop sending. */
const mostRounds = 3;

async function runHeld(step: ToolStep, facts: StepFacts, run: () => Promise<ToolAnswer>, webContentsId: number): Promise<StepResult> {
  const { agent, action, task, signal } = step;
  const shell = getShellBridge();
  await endPress(webContentsId, signal);
  const press: Press = { end: new AbortController(), judging: null };
  presses.set(webContentsId, press);
  const { signal: ended } = press.end;
  const answer = async (isAllowed: boolean, place?: string) => {
    // Where the host has hidden a secret in an address, it doesn't know it by that name.
    const named = place?.includes("•••") ? undefined : place;
    if (!ended.aborted) await shell?.pageAnswerSending?.({ webContentsId, isAllowed, place: named });
  };
  const answers: boolean[] = [];
  let isLate = false;
  let isAllowedBefore = false;
  let isOver = false;
  let unsent = "";
  const judge = async (sending: HeldSending) => {
    const { place, host, path, isDeletion } = sending;
    if (!isDeletion && getSettledQuestions(task.sessionId).has(sendingTo(place))) {
      isAllowedBefore = true;
      return answer(true, place);
    }
    // The step's own signal ends with it.
    const look = await lookAtStep(step, facts, { sending, signal: isOver ? ended : signal });
    if (mayGoOn(look)) return answer(true, place);
    // Nobody can be asked any more, but the owner finds it in the log.
    if (isOver) {
      agent.logActivity(action.tool, `Held back what the page wanted to send later, to ${escapeOutsideText(shorten(host + path, 120))}`, { status: "blocked" });
      return answer(false, place);
    }
    if (onlyCloses(facts.element)) {
      unsent = host + path;
      return answer(false, place);
    }
    // One no is enough for a page that tries again.
    const isAllowed = !answers.includes(false) && (await askToSend(step, facts, sending, look));
    answers.push(isAllowed);
    return answer(isAllowed, isAllowed ? place : undefined);
  };
  const next = async () => (!ended.aborted && (await shell?.pageNextSending?.({ webContentsId }))) || null;
  const watch = async () => {
    for (let sending = await next(); sending; sending = await next()) {
      press.judging = judge(sending).finally(() => (press.judging = null));
      await press.judging;
    }
  };

  const held = await shell?.pageHoldSending?.({ webContentsId, isHeld: true, frame: facts.element.surroundings.frame });
  let canWatch = true;
  let isWatched = false;
  // Without its page or its host there is nothing left to watch. And what nobody has looked at doesn't leave.
  watch().catch(() => void (canWatch = false));
  let result: StepResult | undefined;
  try {
    // What goes through a socket can't wait, so the press has to.
    const isPress = pressOf(action) !== null || action.tool === "press_key";
    const look = held?.hasSocket && isPress && !onlyShows(action, facts) ? await lookAtStep(step, facts) : undefined;
    if (look !== undefined && !mayGoOn(look)) {
      const isAllowed = await askFor(step, facts, reasonToAsk(look));
      if (isAllowed) await answer(true);
      else answers.push(false);
    }
    if (look !== undefined) await agent.waitIfUserInControl(signal);
    if (!answers.includes(false)) result = resultOf(await run());
    // The page goes on only with the answer, and may then send more for the same press.
    for (let rounds = 0; press.judging && rounds < mostRounds; rounds++) {
      await press.judging;
      isLate = true;
      if (!answers.includes(false)) await agent.waitForNetworkAndDomIdle();
    }
    isOver = true;
    isWatched = canWatch && !answers.includes(false);
  } finally {
    // A step that was stopped may get here only after the next has begun.
    if (!ended.aborted) await shell?.pageHoldSending?.({ webContentsId, isHeld: false, isWatched }).catch(() => {});
    if (!isWatched) press.end.abort();
  }
  if (result && answers.length === 0) {
    const note = unsent && `\n\nWhat the page wanted to send to ${escapeOutsideText(shorten(unsent, 120))} was held back: to close something, nothing has to be sent.`;
    const isOutdated = isLate && result.outcome === "done" && pressOf(action) !== null;
    if (isOutdated) agent.forgetVisibleText();
    const text = isOutdated ? await withPage(step, "✅ Done. See below what came of it.") : result.text;
    return { ...result, text: text + note, lesson: isAllowedBefore ? undefined : result.lesson };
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
  const isAllowed = await askFor(step, facts, `${reasonToAsk(look)}\nThe page wants to ${wish} ${escapeOutsideText(shorten(host + path, 120))}.`);
  if (isAllowed && !isDeletion) settleQuestions(step.task.sessionId, [sendingTo(place)]);
  return isAllowed;
}

function askFor({ agent, action, signal }: ToolStep, facts: StepFacts, reason: string): Promise<boolean> {
  return agent.requestMandatoryApproval(action, `${describeStep(action, facts)}\n\n${reason}`, signal);
}
