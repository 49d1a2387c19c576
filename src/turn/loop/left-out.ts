import type { StepResult } from "#agent/browser/actions/step-result.ts";
import { setNewest } from "#common/keep-newest.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { taskToolFacts } from "#common/tools/task-tools.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { namesListedIn } from "#conversation/protocol/listed-names.ts";

const longestLog = 100_000;
const mostChats = 10;
/** By chat, those at work last behind the others: all that its steps have written, pressed and opened, in small letters. */
const stepsOfChat = new Map<string, string>();

/** To be told of each step that has worked. */
export function noteNames(sessionId: string, { tool, ...parameters }: AgentAction, { target = "", label = "" }: StepResult): void {
  // Notes, questions and summaries only speak of somebody.
  if (tool in taskToolFacts) return;
  const told = [...Object.values(parameters).map(parameterText), target, label].join(" ").toLowerCase();
  // A script or a service may reach many by one name, such as that of a list.
  const mayReachMore = /^(?:code|computer|services)$/.test(factsOfTool(tool)?.reach ?? "");
  const log = `${stepsOfChat.get(sessionId) ?? ""}\n${mayReachMore ? everybody : told}`.slice(-longestLog);
  setNewest(stepsOfChat, sessionId, log, mostChats);
}

const everybody = "\0";

/** "Reminded Emil, Fay and Clara", though the steps only ever named Emil: gives the others. */
export function findLeftOut(sessionId: string, answer: string): string[] {
  const steps = stepsOfChat.get(sessionId) ?? "";
  if (!steps || steps.includes(everybody)) return [];
  const isNamed = (name: string) => wordsIn(name).some((word) => word.length > 2 && steps.includes(word));
  return namesListedIn(answer).flatMap((names) => {
    const missing = names.filter((name) => !isNamed(name));
    // Steps that name none of them may have done it for all at once.
    return missing.length < names.length ? missing : [];
  });
}
