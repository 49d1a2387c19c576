import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { PressedStep } from "../session-memory/session-memory-contract.ts";

/** "refused" by a rule, "denied" by the owner, "stopped" with its turn. */
export type StepOutcome = "done" | "failed" | "refused" | "denied" | "stopped";

/** How a step ended. */
export interface StepResult {
  outcome: StepOutcome;
  /** What the model reads. */
  text: string;
  /** Why it was not done, in words for the owner. */
  reason?: string | undefined;
  /** What the text begins with and no later reading of the page shows, such as a download. */
  news?: readonly string[];
  /** What the page calls the element that the step was aimed at. */
  target?: string;
  /** The name by which the element is found again, where it may be kept. */
  label?: string;
  /** What the step teaches of its site. None for what a page has sent while the owner wanted to look something up. */
  lesson?: PressedStep | undefined;
  /** It failed, but may have gone out all the same. */
  mayBeDone?: boolean;
  /** The next actions of the same reply counted on another end, as after a script with errors. */
  endsBatch?: boolean;
  /** A program that was to test or change something, and how it ended. */
  ran?: { command: string; hasPassed: boolean } | undefined;
  /** The step was taken, and the page or its server hasn't done what it was to do: what they say of it, in a sentence. */
  turnedDown?: string;
  /** Nothing was done: the page has put something else in the place of the element. */
  hasLostTarget?: boolean;
  /** What the owner reads where the task can't go on without his word: the turn ends there. */
  waitsForOwner?: string;
  /** The task goes on in this project. */
  turnsTo?: ProjectRecord;
}

/** New tools say how they ended. Of those that answer with a text alone, its first sign tells. */
export type ToolAnswer = string | StepResult;

const signOfFailure =
  /^(?:\[?(?:❌|🛑|🚫|⚠️|⛔|🔒|🖐️)|\[🔍 SURGICAL|No saved |Unable to execute Vault)/u;

export function resultOf(answer: ToolAnswer): StepResult {
  if (typeof answer !== "string") return answer;
  const text = answer.trimStart();
  if (text.startsWith("User denied")) return { outcome: "denied", text: answer };
  return { outcome: signOfFailure.test(text) ? "failed" : "done", text: answer };
}

/** Tests that fail, and what a page turns down, are news for the model, and a failure for the owner. */
export function outcomeShown({ outcome, ran, turnedDown }: StepResult): StepOutcome {
  return outcome === "done" && (ran?.hasPassed === false || turnedDown) ? "failed" : outcome;
}
