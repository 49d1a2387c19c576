import { denyEntriesSince } from "../../core/activity-log.ts";
import { takeNews } from "../../tabs/agent-news.ts";
import { inPlanMode } from "../guards/plan-mode-refusal.ts";
import type { StepResult } from "../step-result.ts";
import { withPage, type ToolStep } from "../tool-step.ts";
import type { PressJudge } from "./press-judge.ts";
import { harvests, pressOf, signIns } from "./press-of-step.ts";

const stillLoads = "⏳ The page still waits for its server, and may show below what it has shown before: read it again before you go on.";

const denied = "User denied permission to send this, so it has not happened.";
const afterDenial = "The page may show it as done all the same: it can keep it, and send it as soon as the user works there himself. Tell him so, and ask how he would like to proceed.";

interface Course {
  /** What the step itself has answered, if it came to run. */
  result: StepResult | undefined;
  judge: PressJudge;
  startedAt: number;
  /** The page has gone on since the step has read it. */
  isLate: boolean;
  /** And has sent still more since. */
  hasGoneOn: boolean;
  /** Something of it still waits for an answer. */
  isWaiting: () => boolean;
}

/** What the model reads of a press whose page was held. */
export async function resultOfPress(step: ToolStep, { result, judge, startedAt, isLate, hasGoneOn, isWaiting }: Course): Promise<StepResult> {
  const { agent, action } = step;
  /** What the step has read before the answer is out of date, and the model won't get to see it. What has happened beside the page still holds. */
  const readAgain = async (said: string) => {
    agent.forgetVisibleText();
    const text = await withPage(step, said);
    return [...(result?.news ?? []), ...takeNews(agent), ...(isWaiting() ? [stillLoads] : []), text].join("\n");
  };
  // The sign-in itself has gone ahead.
  const signedIn = result?.outcome === "done" && result.reason && signIns.has(action.tool) ? `${result.reason}\nBut its page wanted to send something else, too. ` : "";
  if (judge.isDenied) {
    denyEntriesSince(startedAt, action.tool);
    return { outcome: "denied", text: await readAgain(`${signedIn}${denied} ${afterDenial}${judge.afterNo}`) };
  }
  if (judge.leftOutInPlan) return { outcome: "refused", text: await readAgain(inPlanMode(`what the page wanted to send to ${judge.leftOutInPlan} was held back`)) };
  // What it has gathered stands nowhere else.
  if (result && harvests.has(action.tool)) return result;
  if (result && !judge.hasAsked) {
    if (!isLate || result.outcome !== "done" || pressOf(action) === null) return result;
    // It has sent more than anybody waits for, and shows only now what the last of it was for.
    if (hasGoneOn) await agent.waitForNetworkAndDomIdle();
    // The same reply goes on with the elements as the model has last read them.
    if (step.nextActions?.length) {
      await agent.refreshPageFacts();
      return result;
    }
    return { ...result, text: await readAgain("✅ Done. See below what came of it.") };
  }
  await agent.waitForNetworkAndDomIdle();
  return { outcome: "done", text: await readAgain("✅ The user let the page send it. See below what came of it.") };
}
