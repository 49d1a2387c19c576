import { inPlace } from "#common/guards/programs/commands-in.ts";
import { readTameLine } from "#common/guards/programs/tame-commands.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { sha256 } from "#common/text/sha256.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { readingOf } from "../commands/read-command.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { ToolStep } from "../tool-step.ts";
import { noteUnseenChange } from "./unseen-changes.ts";

type Step = Pick<ToolStep, "action" | "task" | "readCommand">;

/** Commands that may run without a look, though they add something. */
const freed = new WeakSet<AgentAction>();

export function noteFreed({ action }: Step): void {
  freed.add(action);
}

/** To be called with a step that has run. Where the agent has read nothing from outside, nobody has led there. */
export async function noteFreeStep(step: Step, { hasReadOutside }: Pick<StepFacts, "hasReadOutside">): Promise<void> {
  const { action, task: { project } } = step;
  if (!project?.path || !hasReadOutside) return;
  const note = (done: string, { folders = [] as string[], fetched = "", isNew = false } = {}) => noteUnseenChange({
    files: folders, from: "", chatId: "", step: done, countsFor: project.path, origin: isNew ? "" : [project.path, done, fetched].join("\n"),
  });
  if (action.tool === "git_checkpoint") note("git_checkpoint");
  const { line = "", start = "" } = (freed.has(action) && (await readingOf(step))) || {};
  for (const { program, switches, operands, paths, adds } of readTameLine(line) ?? []) {
    if (!adds) continue;
    note([program, ...switches, ...operands].join(" ") + (start && `, in ${start}`), {
      folders: program === "mkdir" ? paths.map((path) => `${project.path}/${inPlace(start, path)}`) : [],
      fetched: program === "git fetch" ? await fetchedIn(project.path) : "",
      // Of two branches, the one that was made last is the one at work.
      isNew: /^git (?:checkout|switch)$/.test(program),
    });
  }
}

/** Differs once a fetch has brought something new. */
async function fetchedIn(folder: string): Promise<string> {
  const [text] = (await getShellBridge()?.projectReadFiles?.(folder, [".git/FETCH_HEAD"]).catch(() => null)) ?? [];
  return ((await sha256(text ?? "")) || checksumOf(text ?? "")).slice(0, 12);
}
