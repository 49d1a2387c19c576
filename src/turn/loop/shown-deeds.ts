import { pressesButton } from "#agent/browser/actions/press/press-of-step.ts";
import type { StepResult } from "#agent/browser/actions/step-result.ts";
import { runsOf } from "#agent/tools/unproven-changes.ts";
import { asksForDeed, isQuestion } from "#common/guards/owner/owners-speech.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { shorten } from "#common/text/shorten.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { claimsDeed, claimsEnd, claimsLook, claimsSuccess, claimsTests, promisesLater } from "#conversation/protocol/claimed-deed.ts";
import type { TurnRun } from "../turn-run.ts";
import { findLeftOut, noteNames } from "./left-out.ts";

/** What the steps show, where an answer tells of something better. */
interface Doubt {
  /** As the model hears it, which may still do it or take it back. */
  toModel: string;
  /** As the owner reads it under an answer that stays as it was. */
  toOwner: string;
}

const [longestCommand, longestNames] = [80, 200];

/** To be told of each step that the turn has done. */
export function noteDeed(run: TurnRun, action: AgentAction, result: StepResult): void {
  const { outcome } = result;
  const facts = factsOfTool(action.tool);
  run.hasBrowsed ||= action.tool in browserToolFacts;
  if (outcome === "done") {
    run.hasLooked = true;
    noteNames(run.sessionId, action, result);
  }
  // A text that was only typed in has reached nobody yet.
  const isDeed = facts?.effect === "changes" && (action.tool !== "type" || pressesButton(action));
  if (!isDeed) return;
  run.hasDone ||= outcome === "done";
  run.hasDoneOutside ||= outcome === "done" && (action.tool in browserToolFacts || /^(?:code|computer|devices|services)$/.test(facts.reach ?? ""));
  run.lastDeed = outcome;
}

/** Words only raise the doubt. What is then said comes from the steps, and is true in any case. */
export function findDoubt(run: TurnRun, answer: string): Doubt | null {
  const runs = runsOf(run.task);
  const isOfTests = claimsTests(answer);
  const failed = isOfTests ? runs.findLast(({ hasPassed }) => !hasPassed) : runs.at(-1);
  if (failed?.hasPassed === false && claimsSuccess(answer)) {
    const command = escapeOutsideText(shorten(failed.command, longestCommand));
    return { toModel: `"${command}" has failed, and has not passed since.`, toOwner: `⚠️ “${command}” has failed, and has not passed since.` };
  }
  if (runs.length === 0 && isOfTests) return { toModel: "You have run no test.", toOwner: "⚠️ No test was run for this answer." };
  if (run.lastDeed && run.lastDeed !== "done" && claimsEnd(answer)) return faultOfLastDeed(run.lastDeed);
  if (!run.hasDone && claimsDeed(answer) && !asksAfterDeed(run)) {
    return { toModel: "None of your steps has sent, saved or changed anything.", toOwner: "⚠️ For this answer, nothing was sent, saved or changed." };
  }
  if (!run.hasDoneOutside && promisesLater(answer)) {
    return {
      toModel: "Nothing in the studio begins at a set time: you work only when the owner writes.",
      toOwner: "⚠️ Nothing here begins by itself at a set time. Write again when you want this done.",
    };
  }
  const leftOut = run.hasDone ? escapeOutsideText(shorten(findLeftOut(run.sessionId, answer).join(", "), longestNames)) : "";
  if (leftOut) return { toModel: `None of your steps names: ${leftOut}.`, toOwner: `⚠️ No step was about ${leftOut}.` };
  if (!run.hasLooked && claimsLook(answer)) return { toModel: "You have taken no step.", toOwner: "⚠️ For this answer, nothing was opened or read." };
  return null;
}

/** "Did you send it?", where an earlier turn of the chat has done something, or this one has looked up what others did. */
function asksAfterDeed({ ownersWords, history, stepLog }: TurnRun): boolean {
  const hasWorked = (label: string) => factsOfTool(label.split(" ", 1)[0] ?? "")?.effect === "changes" && !label.endsWith(")");
  const isKnown = stepLog.some((label) => /^(?:get_activity_log|search_history)\b/.test(label)) || history.some(({ executedActions = [] }) => executedActions.some(hasWorked));
  return isKnown && isQuestion(ownersWords) && !asksForDeed(ownersWords);
}

function faultOfLastDeed(outcome: StepResult["outcome"]): Doubt {
  const toOwner = outcome === "denied" ? "⚠️ You said no to the last step, so it was not done." : "⚠️ The last step did not work.";
  return { toModel: outcome === "denied" ? "The owner has said no to your last step, so it was not done." : "Your last step did not work.", toOwner };
}
