/*
 * Builds the record of a chat's task, moves it on as tools run and the owner writes, and renders
 * it as a text block. No function changes the task it is given: each step returns a new object,
 * which the caller has to keep. A task starts active, gathers log lines and ticked steps in
 * withToolStep, may pause for a question until refinedTask reactivates it, and ends in allDone.
 */
import { shownAddress } from "#common/net/shown-address.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { isContinueWord } from "#conversation/ledger/prompt-intents.ts";
import type { ActiveTaskArtifact } from "./active-task-record.ts";
import { completeSteps, countDone, currentStep, type ChecklistStep } from "./checklist.ts";
import { joinUnique } from "./join-unique.ts";
import { inferTaskDomainScope } from "./task-domain-scope.ts";

export interface TaskPlan {
  title?: string;
  checklist?: readonly Partial<ChecklistStep>[];
}

/** The steps that tools tick off by themselves fit these. */
const plainChecklist = [
  { step: "Open the site or project that the task is about", verification: "The right page or project is open" },
  { step: "Do what the goal asks for", verification: "The result is there to be seen" },
  { step: "Check the result against the goal", verification: "Nothing that was asked for is missing" },
];

/** Whether somebody planned the steps. Those that every task begins with tell the owner nothing of how far it is. */
export function hasPlan({ checklist }: ActiveTaskArtifact): boolean {
  // Compares text and position, so one reworded step, or a fourth one, counts as a plan. An empty
  // checklist doesn't, nor does one with only the first plain step.
  return checklist.some(({ step }, index) => step !== plainChecklist[index]?.step);
}

export function newActiveTask(prompt: string, { title, checklist = [] }: TaskPlan): ActiveTaskArtifact {
  // Only the first line can become the title, and an empty planned title falls back to it as well.
  const firstLine = prompt.split("\n", 1)[0]?.trim() ?? "";
  return {
    status: "active",
    title: title || firstCharacters(firstLine, 80),
    domainScope: inferTaskDomainScope(prompt),
    originalPrompt: prompt,
    refinements: [],
    checklist: completeSteps(checklist.length > 0 ? checklist : plainChecklist),
    executionLog: [],
    updatedAt: Date.now(),
  };
}

/** The owner's message goes on with the task. */
export function refinedTask(task: ActiveTaskArtifact, message: string): ActiveTaskArtifact {
  // A repeated goal or a mere word to go on adds no refinement, but it still reactivates the task
  // and clears its question.
  const isNews = message !== task.originalPrompt && !isContinueWord(message);
  const refinements = isNews ? joinUnique(task.refinements, [message]) : task.refinements;
  return { ...task, status: "active", pausedQuestion: undefined, refinements, updatedAt: Date.now() };
}

/**
 * A paused task is still open; only null and completed ones aren't.
 */
export function isOpen(task: ActiveTaskArtifact | null): task is ActiveTaskArtifact {
  return task !== null && task.status !== "completed";
}

/**
 * Tools in this set can settle only the first plain step, those in the next set only the second.
 */
const opensPlace = new Set(["navigate", "open_headed_browser", "switch_tab", "create_coding_project"]);
const storesResult = new Set(["save_memory", "run_vyra_coder_milestone"]);

/** Logs what a tool did, and ticks off the step that this settles. The same checklist comes back when it settles none. */
export function withToolStep(task: ActiveTaskArtifact, tool: string, result: string): ActiveTaskArtifact {
  // An empty result is logged as the tool's name. settledStep searches this shortened text, too.
  const text = firstCharacters(oneLine(result || tool), 180);
  const logged = withLogLine(task, tool, text);
  // Keeps the newest 20 lines: a 21st pushes out the oldest. Pausing and completedTask add theirs
  // without this cut.
  const next = { ...logged, executionLog: logged.executionLog.slice(-20) };
  if (tool === "finish_task") return allDone(next);
  // With a plan, no tool but finish_task ticks anything, since the two sets of tools say nothing
  // about planned steps.
  const settled = hasPlan(task) ? undefined : settledStep(task, tool, text);
  return settled ? { ...next, checklist: withStepDone(task.checklist, settled) } : next;
}

function settledStep({ checklist, domainScope }: ActiveTaskArtifact, tool: string, result: string): ChecklistStep | undefined {
  const [first, second] = checklist;
  // A result that mentions "blocked", in upper or lower case, leaves the first step open for
  // another try.
  if (opensPlace.has(tool)) return first?.status === "done" || /blocked/i.test(result) ? undefined : first;
  // Storing something before a place was opened settles nothing. The third plain step isn't
  // settled here at all, only by allDone.
  const isSecondDue = first?.status === "done" && second?.status !== "done" && domainScope !== "facebook_messenger";
  return storesResult.has(tool) && isSecondDue ? second : undefined;
}

export function completedTask(task: ActiveTaskArtifact, summary: string): ActiveTaskArtifact {
  // Without a summary the task is completed with no log line.
  return allDone(summary ? withLogLine(task, "finish_task", `COMPLETED: ${firstCharacters(summary, 200)}`) : task);
}

export function pausedTask(task: ActiveTaskArtifact, question: string): ActiveTaskArtifact {
  const logged = withLogLine(task, "ask_user", `Paused for user input: ${firstCharacters(question, 180)}`);
  // The question is kept whole here, while the log has at most 180 characters of it.
  return { ...logged, status: "paused_for_user", pausedQuestion: question };
}

function withLogLine(task: ActiveTaskArtifact, tool: string, text: string): ActiveTaskArtifact {
  // Local time: "14:05:09 GMT+0200" becomes "14:05:09".
  const time = new Date().toTimeString().slice(0, 8);
  return { ...task, executionLog: [...task.executionLog, `[${time}] (${tool}) ${text}`], updatedAt: Date.now() };
}

/**
 * Failed steps stay failed, so a completed task can still show what didn't work.
 */
function allDone(task: ActiveTaskArtifact): ActiveTaskArtifact {
  return {
    ...task,
    status: "completed",
    checklist: task.checklist.map((step) => (step.status === "failed" ? step : { ...step, status: "done" })),
    updatedAt: Date.now(),
  };
}

function withStepDone(checklist: readonly ChecklistStep[], settled: ChecklistStep): ChecklistStep[] {
  // Steps are matched by identity, so the settled one must come from this very checklist. Settling
  // the first of three pending steps gives done, in_progress, pending; after the last one there is
  // no next.
  const next = checklist[checklist.indexOf(settled) + 1];
  return checklist.map((step) => {
    if (step === settled) return { ...step, status: "done" };
    return step === next && step.status === "pending" ? { ...step, status: "in_progress" } : step;
  });
}

const continuityGate = `⚠️ LOOP CONTINUITY GATE: While unchecked [ ] or [>] steps remain in ACTIVE_TASK.md above, you MUST emit your next <vyra_action>{"tool":"..."}</vyra_action> tool call! Only call <vyra_action>{"tool":"finish_task","summary":"..."}</vyra_action> when 100% of the user's goal is finished, or <vyra_action>{"tool":"ask_user","question":"..."}</vyra_action> if blocked by 2FA/CAPTCHA.`;

/** The ACTIVE_TASK.md block. */
export function formatActiveTask(task: ActiveTaskArtifact): string {
  const { title, domainScope, originalPrompt, refinements, checklist, executionLog } = task;
  const current = currentStep(checklist);
  // Failed steps get the same empty box as pending ones.
  const mark = ({ status }: ChecklistStep) => (status === "done" ? "x" : status === "in_progress" ? ">" : " ");
  const lines = [
    `=== 📋 ACTIVE_TASK.md (PINNED AUTONOMOUS TASK ARTIFACT — ${countDone(checklist)}/${checklist.length} STEPS DONE) ===`,
    `TASK TITLE: ${title} [Domain Scope: ${shownAddress(domainScope)}]`,
    `ORIGINAL USER GOAL: "${originalPrompt}"`,
  ];
  if (refinements.length > 0) {
    lines.push("MID-TASK USER REFINEMENTS / CLARIFICATIONS:", ...refinements.map((text, index) => `  ${index + 1}. "${text}"`));
  }
  lines.push(
    "CHECKLIST:",
    ...checklist.map((step) => `  [${mark(step)}] ${step.id}: ${step.step} (Verify: ${step.verification || "DOM/URL updated"})`),
  );
  if (current) lines.push(`🎯 CURRENT ACTIVE STEP: ${current.id} — "${current.step}"`);
  // The heading counts the whole log, but only the newest 8 lines follow: with 20 entries, the
  // first 12 aren't shown.
  if (executionLog.length > 0) {
    lines.push(
      `RECENT VERIFIED STEP LOG (${executionLog.length} entries):`,
      ...executionLog.slice(-8).map((line) => `  • ${line}`),
    );
  }
  return `\n${[...lines, continuityGate].join("\n")}`;
}
