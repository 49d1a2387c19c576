/*
 * Decides whether a step runs, is refused, fails early or waits for the owner's yes. The guard's
 * ruling comes first, so even an approved step can be refused. A step that is neither approved nor
 * free to run is then checked for missing details, foreseeable failures and guessed addresses, and
 * only what passes reaches the judge. The outcome is a StepResult that ends the step, or a
 * Permission whose question is null when it may run.
 */
import { explainUnknownChat } from "#agent/consult/chat/find-provider.ts";
import { describeSlip } from "#common/guards/programs/shell-slips.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { refuse } from "./answered-step.ts";
import { guardAgentStep, type Question } from "./guards/step-guards.ts";
import { wantedAddress } from "./guards/wanted-address.ts";
import { judgeStep } from "./judge-step.ts";
import { describeMissingParameters } from "./missing-parameters.ts";
import { entriesAfter } from "./next-entries.ts";
import type { StepResult } from "./step-result.ts";
import type { AimedStep } from "./take-aim.ts";
import type { ToolStep } from "./tool-step.ts";
import { refuseGuess } from "./tools/navigate.ts";

/** Without a question, the step may run. */
export interface Permission {
  question: Question | null;
  settles: string;
  afterNo: string;
}

export async function permitStep({ step, facts }: AimedStep, isApproved: boolean): Promise<StepResult | Permission> {
  const mayRun = { question: null, settles: "", afterNo: "" };
  const ruling = guardAgentStep(step.action, facts);
  if (ruling.kind === "refuse") return refuse(step, ruling);
  // Nobody is asked about what the studio can't do yet, or what lacks something.
  if (isApproved || ruling.kind === "run" || isMissing(step)) return mayRun;
  // The chain stops at the first text that isn't empty, so foreseeProblem is awaited only if no
  // parameter is missing and the service reports no problem.
  const problem = describeMissingParameters(step.action, facts.element) || facts.service?.problem || (await foreseeProblem(step));
  if (problem) return { outcome: "failed", text: problem };
  const guess = /^(?:navigate|open_tab)$/.test(step.action.tool) ? refuseGuess(step, wantedAddress(step.action)) : null;
  if (guess) return guess;
  const verdict = await judgeStep(step, facts, ruling, () => entriesAfter(step));
  if (verdict.kind === "refuse") return refuse(step, verdict);
  // An asking verdict serves twice: whole as the question, and spread for the permission's other
  // fields.
  return verdict.kind === "ask" ? { ...verdict, question: verdict } : mayRun;
}

function isMissing({ action }: ToolStep): boolean {
  // A tool without facts counts as not missing; without the empty object, `in` would throw on
  // undefined.
  return "waitsFor" in (factsOfTool(action.tool) ?? {});
}

/** What can't be done anyway, so that nobody is asked about it. */
async function foreseeProblem({ action, task }: ToolStep): Promise<string> {
  if (action.tool === "consult_web_ai") return explainUnknownChat(actionText(action, "siteName"));
  if (action.tool === "run_local_script") {
    const slip = describeSlip(actionText(action, "command"));
    // Without a slip this yields its empty text, which permitStep takes as no problem.
    return slip && `⚠️ Nothing was run. ${slip}`;
  }
  if (action.tool === "db_upsert_record") return (await import("#agent/tools/record-tools.ts")).describeNamesakes(action, task);
  if (!factsOfTool(action.tool)?.files) return "";
  const { foreseeProblem: foreseeFileProblem } = await import("#agent/tools/file-changes.ts");
  return foreseeFileProblem(action, { getShellBridge, task });
}
