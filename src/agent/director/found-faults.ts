import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { getTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText, noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { hasCodingProgram, programForTask } from "../ide-bridge/bridge-programs.ts";

interface Fault {
  title: string;
  url: string;
  /** The coding program has had its tries, and was not told again. */
  isEscalated: boolean;
}

const mostNamed = 8;
const longestTitle = 200;
const faultsOfTasks = new WeakMap<TaskFacts, Map<string, Fault>>();

/** For the end of the task at hand, whatever the model then says of its work. */
export function noteFault(fault: Fault): void {
  const task = getTaskAtWork();
  if (task) faultsOfTasks.set(task, (faultsOfTasks.get(task) ?? new Map()).set(fault.title, fault));
}

/** The owner hears of it only at the end of the task: until then, nobody has decided how it goes on. */
export function waitsForDecision(task: TaskFacts): boolean {
  return [...(faultsOfTasks.get(task)?.values() ?? [])].some(({ isEscalated }) => isEscalated);
}

/** What the task has found in the owner's app, and who has it now, as he reads it; "" for nothing. */
export function tellFaults(agent: DockedBrowserAgent, task: TaskFacts): string {
  const faults = [...(faultsOfTasks.get(task)?.values() ?? [])];
  if (faults.length === 0) return "";
  const lines = faults.slice(0, mostNamed).map(({ title, url }) => {
    const place = title.includes(url) ? "" : ` (${oneLine(url)})`;
    return `- ${escapeOutsideText(shorten(oneLine(title), longestTitle))}${place}`;
  });
  if (faults.length > mostNamed) lines.push(`- and ${faults.length - mostNamed} more`);
  // Titles hold what the app's pages have printed.
  noteOutsideWords(task.sessionId, "the app's errors", lines.join("\n"));
  return `⚠️ Found in the app:\n${lines.join("\n")}\n\n${whoHasThem(agent, faults)}`;
}

function whoHasThem(agent: DockedBrowserAgent, faults: readonly Fault[]): string {
  if (faults.some(({ isEscalated }) => isEscalated)) return "The coding program has tried three times. Now it needs your decision.";
  if (!hasCodingProgram(agent)) return "No coding program is connected, so nobody mends this now.";
  const { name, isThere } = programForTask(agent);
  return isThere ? `The report is with ${name}.` : `The report waits for ${name}, which isn't running.`;
}
