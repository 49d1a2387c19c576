/*
 * Turns the facts about a step into a refusal, a question for the owner, or null for no objection.
 * Running or taking in what the same step fetches is refused outright, while programs from others
 * are passed on inside an "ask" objection, and the question is worded from that same value.
 */
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { OthersPrograms } from "../others-code/others-programs.ts";
import type { Objection, Question, Refusal, StepFacts } from "./step-guards.ts";

export function checkComingPrograms(_action: AgentAction, { runsWhatComes = false, takesWhatComes = false }: StepFacts): Refusal | null {
  // Looked at first, so a step with both facts set gets this refusal. A fact left out counts as
  // false.
  if (takesWhatComes) {
    return {
      kind: "refuse", summary: "It would take in what it has only just fetched",
      text: "🚫 Nothing was done: this fetches something and takes it in within one step, so nobody could see what that changes or replaces here. Fetch it into a file first, and take that in with a step of its own.",
    };
  }
  if (!runsWhatComes) return null;
  return {
    kind: "refuse", summary: "It would run what it has only just fetched",
    text: "🚫 Nothing was done: this brings files from elsewhere and runs programs in one step, so nobody could read what runs. Bring them first, and run in a step of its own.",
  };
}

/** A program can do all that the owner can: he decides once whether a project's may run, and again when the agent has brought more from others. */
export function checkOthersPrograms(_action: AgentAction, { othersPrograms }: StepFacts): Objection | null {
  return othersPrograms ? { kind: "ask", programs: othersPrograms } : null;
}

export function questionAboutPrograms(programs: OthersPrograms): Question {
  const { name, brought, origin } = programs;
  const text = `Run the programs of “${name}” on this computer`;
  // Each thing brought stands on its own line before the warning; with nothing brought, the reason
  // is the warning alone.
  const news = brought.length > 0 ? `${brought.join("\n")}\n` : "";
  return { text, deed: text, reason: `${news}Others may have written some of it, and a program can read, send and delete what you can.`, more: origin, programs };
}
