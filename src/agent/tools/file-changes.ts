import { findLeftOutPart } from "#common/projects/left-out-part.ts";
import { lostEnvSecrets, restoreEnvSecrets } from "#common/projects/env-secrets.ts";
import { replaceBlock } from "#common/projects/replace-block.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { isKnownLine, linesIn, noteKnownLines } from "./known-lines.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { openFile, type OpenFile } from "./project-file.ts";

type Surroundings = Pick<ExtendedToolContext, "getShellBridge" | "task">;

interface FileChange {
  file: OpenFile;
  content: string;
  /** What the model has written of it. */
  own: string;
  /** What the model reads and what the log keeps, once it is done. */
  told: string;
  logged: string;
}

/** What a tool would make of its file as that stands now. Nothing is written yet. */
export type PlanChange = (action: AgentAction, context: Surroundings) => Promise<FileChange | { problem: string }>;

export const fileChanges = { write_code_file: planWholeText, apply_surgical_edit: planEdit } as const satisfies Record<string, PlanChange>;

/** What the model reads of a change that can't be made, before the owner is asked about it; "" for any other step. */
export async function foreseeProblem(action: AgentAction, context: Surroundings): Promise<string> {
  const plans: Readonly<Record<string, PlanChange>> = fileChanges;
  const change = await plans[action.tool]?.(action, context);
  return change && "problem" in change ? change.problem : "";
}

async function planWholeText({ content: written, ...action }: AgentAction, context: Surroundings): ReturnType<PlanChange> {
  if (typeof written !== "string") return { problem: '⚠️ write_code_file needs a "filePath" and the whole "content" of the file.' };
  const file = await openFile(action, context, { mayBeNew: true });
  if ("problem" in file) return file;
  const { path, text: old, hidesSecrets } = file;
  const content = hidesSecrets ? restoreEnvSecrets(written, old) : written;
  if (content === null) return { problem: unknownSecret(path) };
  const secrets = hidesSecrets ? lostEnvSecrets(content, old) : [];
  if (secrets.length > 0) {
    return {
      problem: `⚠️ ${path} was not written: it would lose the owner's ${secrets.join(", ")}. Read it, and write their lines as they stand there; or change single lines with "apply_surgical_edit".`,
    };
  }
  const problem = describeLoss(file, written, context);
  if (problem) return { problem };
  const before = old ? `; there were ${countLines(old)}` : ", a new file";
  return { file, content, own: written, told: `✅ Wrote ${path} (${sizeOf(content)}${before}).`, logged: `Wrote ${path}` };
}

/** Puts one text in the place of another, which must stand in the file exactly once. */
async function planEdit(action: AgentAction, context: Surroundings): ReturnType<PlanChange> {
  const file = await openFile(action, context);
  if ("problem" in file) return file;
  const { path, text, shownText, hidesSecrets } = file;
  const { searchBlock, replaceBlock: replacement } = action;
  if (typeof searchBlock !== "string" || !searchBlock || typeof replacement !== "string") {
    return { problem: '⚠️ apply_surgical_edit needs a "searchBlock", copied from the file, and the "replaceBlock" that takes its place.' };
  }
  if (text.includes("\uFFFD")) {
    return { problem: `⚠️ ${path} is not in UTF-8, and an edit would damage other letters, so nothing was changed. Edit it with a script that knows its encoding.` };
  }
  const edited = replaceBlock(shownText, searchBlock, replacement);
  if ("found" in edited) {
    const found = edited.found === 0 ? "doesn't stand" : `stands ${edited.found} times`;
    return {
      problem: `⚠️ The "searchBlock" ${found} in ${path}, so nothing was changed. Read the lines again and copy them exactly, with enough of them to be the only ones.`,
    };
  }
  const gap = missingLines(searchBlock, replacement).length > 0 && findLeftOutPart(replacement, { path, old: text });
  if (gap) return { problem: `⚠️ ${path} was not changed: "${gap}" would take the place of the lines that it stands for. Write them out, or search only for what changes.` };
  const content = hidesSecrets ? restoreEnvSecrets(edited.content, text) : edited.content;
  if (content === null) return { problem: unknownSecret(path) };
  const own = missingLines(edited.content, shownText).join("\n");
  return { file, content, own, told: `✅ Edited ${path}, from line ${edited.line} on.`, logged: `Edited ${path}` };
}

/** Why a new text must not take the place of the old one; "" where nothing is lost that the model doesn't know of. */
function describeLoss({ path, shownText: old }: OpenFile, written: string, { task }: Surroundings): string {
  if (!old) {
    const gap = findLeftOutPart(written, { path, old });
    // Dots alone may be all that the author wants to say.
    return /\p{L}/u.test(gap) ? `⚠️ ${path} was not written: there is no such file yet, so "${gap}" stands for nothing. Look for the file that you mean, or write the whole text.` : "";
  }
  const missing = missingLines(old, written);
  const gap = missing.length > 0 && findLeftOutPart(written, { path, old });
  const isKnown = missing.every((line) => isKnownLine(task, line));
  if (!gap && isKnown) return "";
  const reason = gap ? `"${gap}" would take the place of the lines that it stands for` : "you haven't read what stands there in this task";
  const advice = `⚠️ ${path} was not written: ${reason}. Change a part of it with "apply_surgical_edit", or write the whole text again with all that should stay.`;
  if (isKnown) return advice;
  const shown = asOutsideOutput(middleCut(old, { head: 9000, tail: 3000 }), path, task);
  // Told once, the model may replace also what is too long to be shown.
  noteKnownLines(task, old);
  return `${advice}\n=== FILE: ${path} (${sizeOf(old)}) ===\n${shown}`;
}

function missingLines(old: string, written: string): string[] {
  const kept = new Set(linesIn(written));
  return linesIn(old).filter((line) => !kept.has(line));
}

function countLines(text: string): number {
  return text.trimEnd().split("\n").length;
}

function sizeOf(text: string): string {
  const lines = countLines(text);
  return `${lines} ${lines === 1 ? "line" : "lines"}`;
}

function unknownSecret(path: string): string {
  return `⚠️ ${path} was not changed: "•••" stands only for a secret that the file already has under the same name. To bring in another one, use "inject_vault_secret_to_env".`;
}
