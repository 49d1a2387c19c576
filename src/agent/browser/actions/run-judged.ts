import { noteToolUsed } from "#agent/task/owners-affairs.ts";
import type { KeptChange } from "#agent/tools/keep-change.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { noteTypedSecret, noteWordOrigins } from "#conversation/limits/word-origins.ts";
import { browserTools } from "./browser-tools.ts";
import { noteFieldBefore } from "./fields-before.ts";
import { isJudgedOnceSent } from "./guards/free-by-fact.ts";
import { noteAccount } from "./guards/known-accounts.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { noteToldChoice } from "./guards/told-choices.ts";
import { wasFound } from "./press/allowed-requests.ts";
import { pageInFront } from "./press/can-hold.ts";
import { runWithSendingHeld } from "./press/held-press.ts";
import { actsOnPage } from "./press/press-of-step.ts";
import { noteUnseen } from "./press/unseen-texts.ts";
import { noteStep } from "./second-look/steps-done.ts";
import { resultOf, type StepResult } from "./step-result.ts";
import { noteSoFar } from "./step-so-far.ts";
import type { ToolHandler, ToolStep } from "./tool-step.ts";
import { noteSentEntries, noteUnseenEntry } from "./unseen-entries.ts";

export async function runJudged(step: ToolStep, facts: StepFacts, run: ToolHandler): Promise<StepResult> {
  const { agent, action, task, signal, isApproved = false } = step;
  if (!browserTools.has(action.tool)) {
    if (factsOfTool(action.tool)?.effect === "changes") noteSoFar(task, { hasSent: "perhaps" });
    noteToolUsed(task, action.tool);
    const [{ keepingChange }, { withChanges }, { followComingFiles }, { followArrivals }] = await Promise.all([
      import("#agent/tools/keep-change.ts"), import("#agent/tools/tell-changes.ts"), import("./others-code/coming-files.ts"), import("./unseen-changes/by-arriving-files.ts"),
    ]);
    const [noteComing, noteArrivals] = [await followComingFiles(step), await followArrivals(step)];
    let change: KeptChange = { files: null, notes: [] };
    const answer = await keepingChange(step, async () => run(step), async (ended) => {
      change = ended;
      noteArrivals?.(ended.files);
      await noteComing?.(ended.files);
    });
    return withChanges(step, resultOf(answer), change);
  }
  const { typedText, currentUrl, element } = facts;
  noteToldChoice(step, facts);
  const isSeen = isApproved || wasFound(step, facts);
  if (!isSeen) noteUnseenEntry(step, facts);
  if (typedText && element.isPasswordField) noteAccount(currentUrl);
  if (typedText && element.isSecretField) noteTypedSecret(task.sessionId, currentUrl, typedText);
  else if (isJudgedOnceSent(action, facts) && !isSeen) noteUnseen(task, typedText);
  else if (typedText) noteWordOrigins(task.sessionId, currentUrl, typedText);
  noteStep(task, action, facts);
  noteFieldBefore(step, facts);
  const page = pageInFront(agent);
  const result = await runWithSendingHeld(step, facts, async (held) => run(held));
  if (result.outcome === "done") noteSentEntries(step, facts, { page, isSeen });
  if (result.lesson && !isApproved) agent.learnFromStep(result.lesson);
  // Google turns the docked browser away only once somebody signs in.
  const elsewhere = actsOnPage(action) ? await agent.continueRefusedPageInRealChrome(signal) : null;
  return elsewhere === null ? result : { ...resultOf(elsewhere), endsBatch: true };
}
