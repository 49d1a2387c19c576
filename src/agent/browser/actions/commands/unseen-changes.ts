import { inPlace } from "#common/guards/programs/commands-in.ts";
import { readTameLine } from "#common/guards/programs/tame-commands.ts";
import { keepNewest } from "#common/keep-newest.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { sha256 } from "#common/text/sha256.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { ToolStep } from "../tool-step.ts";
import { readingOf } from "./read-command.ts";

type Step = Pick<ToolStep, "action" | "task" | "readCommand">;

interface Change {
  /** Those that it has made, if it has done nothing else. */
  folders: readonly string[];
  /** Differs once a fetch has brought something new. */
  fetched: string;
}

const mostKept = 20;
/** Commands that may run without a look, though they add something. */
const freed = new WeakSet<AgentAction>();
/** By project, what such steps have done there. */
const changes = new Map<string, Map<string, Change>>();

export function noteFreed({ action }: Step): void {
  freed.add(action);
}

/** To be called with a step that has run. Where the agent has read nothing from outside, nobody has led there. */
export async function noteUnseenChanges(step: Step, { hasReadOutside }: Pick<StepFacts, "hasReadOutside">): Promise<void> {
  const { action, task: { project } } = step;
  if (!project?.path || !hasReadOutside) return;
  const known = changes.get(project.path) ?? new Map<string, Change>();
  changes.set(project.path, known);
  if (action.tool === "git_checkpoint") known.set("git_checkpoint", { folders: [], fetched: "" });
  const { line = "", start = "" } = (freed.has(action) && (await readingOf(step))) || {};
  for (const { program, switches, operands, paths, adds } of readTameLine(line) ?? []) {
    if (!adds) continue;
    const change = [program, ...switches, ...operands].join(" ") + (start && `, in ${start}`);
    // Of two branches, the one that was made last is the one at work.
    if (/^git (?:checkout|switch)$/.test(program)) known.delete(change);
    known.set(change, { folders: program === "mkdir" ? paths.map((path) => inPlace(start, path)) : [], fetched: program === "git fetch" ? await fetchedIn(project.path) : "" });
  }
  keepNewest(known, mostKept);
}

/**
 * What a command may come upon though nobody has looked at it: a build may publish on a branch called "live". A folder no longer counts once files lie
 * there: who writes one makes its folder, too.
 */
export async function unseenChangesFor(step: Step): Promise<string[]> {
  const { files } = (await readingOf(step)) ?? {};
  const isFilled = (folder: string) => files?.names.some((name) => name.startsWith(`${folder}/`));
  return [...(changes.get(files?.folder ?? "") ?? [])].flatMap(([change, { folders, fetched }]) => (
    folders.length > 0 && folders.every(isFilled) ? [] : [change + (fetched && ` (${fetched})`)]
  ));
}

export async function tellUnseenChanges(step: Step): Promise<string[]> {
  const unseen = await unseenChangesFor(step);
  return unseen.length > 0 ? [`These steps have run here before, and nobody has looked at them. What it does may depend on them, as on a branch's name:\n${unseen.join("\n")}`] : [];
}

async function fetchedIn(folder: string): Promise<string> {
  const [text] = (await getShellBridge()?.projectReadFiles?.(folder, [".git/FETCH_HEAD"]).catch(() => null)) ?? [];
  return ((await sha256(text ?? "")) || checksumOf(text ?? "")).slice(0, 12);
}
