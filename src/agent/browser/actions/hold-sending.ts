import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { HeldSending } from "#common/operations/page-driver-operations.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { resultOf, type StepResult, type ToolAnswer } from "./step-result.ts";
import { withPage, type ToolStep } from "./tool-step.ts";

/** Whether the studio can keep the page in front from sending anything before the owner has agreed. */
export function canHoldSending(agent: DockedBrowserAgent): boolean {
  return agent.viewMode !== "chrome" && Boolean(getShellBridge()?.pageHoldSending) && webContentsIdOf(agent.getActiveWebview()) !== null;
}

/**
 * Runs a step that should only bring something to read. Words can't tell in every language what a button does, but what the
 * page sends can: it waits until `isAllowed` has an answer.
 */
export async function runHoldingSending(
  step: ToolStep,
  isAllowed: (sending: HeldSending) => Promise<boolean>,
  run: () => Promise<ToolAnswer>,
): Promise<StepResult> {
  const { agent } = step;
  const shell = getShellBridge();
  const webContentsId = webContentsIdOf(agent.getActiveWebview());
  if (!shell?.pageHoldSending || !shell.pageNextSending || !shell.pageAnswerSending || !webContentsId) return resultOf(await run());
  const { pageHoldSending: hold, pageNextSending: next, pageAnswerSending: answer } = shell;
  const answers: boolean[] = [];
  let asking: Promise<unknown> = Promise.resolve();
  const watch = async () => {
    for (let sending = await next({ webContentsId }); sending; sending = await next({ webContentsId })) {
      const question = isAllowed(sending);
      asking = question.catch(() => {});
      const isAnsweredYes = await question;
      answers.push(isAnsweredYes);
      await answer({ webContentsId, isAllowed: isAnsweredYes });
    }
  };
  await hold({ webContentsId, isHeld: true });
  // Without its page or its host there is nothing left to watch.
  const watching = watch().catch(() => {});
  let result: StepResult;
  try {
    result = resultOf(await run());
    await asking;
  } finally {
    await hold({ webContentsId, isHeld: false }).catch(() => {});
    await watching;
  }
  if (answers.length === 0) return result;
  if (answers.includes(false)) return { outcome: "denied", text: await withPage(step, "User denied permission to send anything to this page. Ask the user how they would like to proceed.") };
  await agent.waitForNetworkAndDomIdle();
  return resultOf(await withPage(step, "✅ Done. The user let the page send it."));
}
