import { isEnvFile } from "#common/projects/env-files.ts";
import { findLeftOutPart } from "#common/projects/left-out-part.ts";
import { lostSecrets, restoreSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { replaceBlock } from "#common/projects/replace-block.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { escapeOutsideText, noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { actionFlag, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { isDocumentAlone } from "../browser/actions/document-alone.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { editedLine, fileHeading, linesHeading, writtenLine } from "./file-headings.ts";
import { losesSecretsOfOthers, secretsStayBehind } from "./hidden-in-copies.ts";
import { bringsBackLines, isKnownInChat, isKnownLine, linesIn, noteKnownLines, noteSeenFile } from "./known-lines.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { findDeeperNamesakes, openFile, type OpenFile } from "./project-file.ts";

const mostLinesShown = 60;
const linesAround = 4;

/** No program opens a text that is only called so. A PDF may be written as text, from its first line on. */
const noTextFile = /\.(?:docx|xlsx|pptx|od[tsp]|epub|zip|gz|png|jpe?g|gif|webp|mp3|wav|mp4|webm|pdf)$/i;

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
  if (isDocumentAlone(action, context.task.project !== null)) return "";
  const plans: Readonly<Record<string, PlanChange>> = fileChanges;
  const change = await plans[action.tool]?.(action, context);
  return change && "problem" in change ? change.problem : "";
}

async function planWholeText({ content: written, ...action }: AgentAction, context: Surroundings): ReturnType<PlanChange> {
  if (typeof written !== "string") return { problem: '⚠️ write_code_file needs a "filePath" and the whole "content" of the file.' };
  const file = await openFile(action, context, { mayBeNew: true });
  if ("problem" in file) return file;
  const { path, realPath, text: old, known } = file;
  if (noTextFile.test(path) && !written.startsWith("%PDF-")) {
    return { problem: `⚠️ ${path} was not written: nothing could open it, for such a file isn't text. Make it with a script, or write .html, .md or .csv instead and tell the owner so.` };
  }
  const content = restoreSecrets(realPath, written, old, known);
  if (!old && losesSecretsOfOthers(written, context.task)) return { problem: secretsStayBehind(path) };
  if (content === null) return { problem: unknownSecret(file) };
  const secrets = lostSecrets(realPath, content, old);
  if (secrets.length > 0) {
    return {
      problem: `⚠️ ${path} was not written: it would lose the owner's ${secrets.join(", ")}. Read it, and write their lines as they stand there; or change single lines with "apply_surgical_edit".`,
    };
  }
  const namesakes = old ? [] : await findDeeperNamesakes(file);
  const others = namesakes.length > 0 ? `\nThe project also has ${escapeOutsideText(namesakes.join(", "))}.` : "";
  const problem = describeLoss(file, written, context);
  if (problem) return { problem: `${problem}${others}` };
  const before = old ? `; there were ${countLines(old)}` : ", a new file";
  const told = `${writtenLine(path, sizeOf(content) + before)}${others && `${others} That is another file, and stays as it was.`}`;
  return { file, content, own: written, told, logged: `Wrote ${path}` };
}

/** Puts one text in the place of another, which must stand in the file exactly once. */
async function planEdit(action: AgentAction, context: Surroundings): ReturnType<PlanChange> {
  const file = await openFile(action, context);
  if ("problem" in file) return file;
  const { path, realPath, text, shownText, known } = file;
  const { searchBlock, replaceBlock: replacement } = action;
  if (typeof searchBlock !== "string" || !searchBlock || typeof replacement !== "string") {
    return { problem: '⚠️ apply_surgical_edit needs a "searchBlock", copied from the file, and the "replaceBlock" that takes its place.' };
  }
  if (text.includes("\uFFFD")) {
    return { problem: `⚠️ ${path} is not in UTF-8, and an edit would damage other letters, so nothing was changed. Edit it with a script that knows its encoding.` };
  }
  const edited = replaceBlock(shownText, searchBlock, replacement, actionFlag(action, "replaceAll"));
  if ("found" in edited) return { problem: describeMiss(file, searchBlock, edited.found, context) };
  const gap = missingLines(searchBlock, replacement).length > 0 && findLeftOutPart(replacement, { path, old: text });
  if (gap) return { problem: `⚠️ ${path} was not changed: "${gap}" would take the place of the lines that it stands for. Write them out, or search only for what changes.` };
  const content = restoreSecrets(realPath, edited.content, text, known);
  if (content === null) return { problem: unknownSecret(file) };
  const own = missingLines(edited.content, shownText).join("\n");
  const places = edited.places > 1 ? `\nReplaced it in ${edited.places} places.` : "";
  return { file, content, own, told: editedLine(path, edited.line) + places, logged: `Edited ${path}` };
}

/** Why an edit has no plain place, with the lines that were most likely meant. */
function describeMiss({ path, shownText }: OpenFile, searchBlock: string, found: readonly number[], { task }: Surroundings): string {
  if (found.length > 0) {
    return `⚠️ The "searchBlock" stands ${found.length} times in ${path}, on the lines ${found.join(", ")}, so nothing was changed. Copy more of the lines around the one that you mean, or add "replaceAll":true for all of them.`;
  }
  const lines = shownText.split(/\r?\n/);
  const [start, end] = findLikelyLines(lines, searchBlock);
  const shown = lines.slice(start, end);
  return [
    `⚠️ The "searchBlock" doesn't stand in ${path}, so nothing was changed. Copy it exactly, with its blanks${start === end ? ": read the lines again" : ". These lines stand there"}.`,
    start < end && `${linesHeading(path, start + 1, end, lines.length)}\n${asOutsideOutput(shown.join("\n"), path, task)}`,
  ].filter(Boolean).join("\n");
}

/** Where most of the block's words stand together; a short file is shown whole. */
function findLikelyLines(lines: readonly string[], searchBlock: string): [start: number, end: number] {
  if (lines.length <= mostLinesShown) return [0, lines.length];
  const words = new Set(wordsIn(searchBlock));
  const shared = lines.map((line) => new Set(wordsIn(line).filter((word) => words.has(word))).size);
  const span = Math.min(linesIn(searchBlock).length, mostLinesShown);
  const scores = shared.map((_, at) => shared.slice(at, at + span).reduce((sum, count) => sum + count, 0));
  const best = scores.reduce((most, score) => Math.max(most, score), 0);
  const at = scores.indexOf(best);
  return best < words.size / 2 ? [0, 0] : [Math.max(0, at - linesAround), Math.min(lines.length, at + span + linesAround)];
}

/** Why a new text must not take the place of the old one; "" where nothing is lost that the model doesn't know of. */
function describeLoss(file: OpenFile, written: string, { task }: Surroundings): string {
  const { path, shownText: old } = file;
  if (!old) {
    const gap = findLeftOutPart(written, { path, old });
    // Dots alone may be all that the author wants to say.
    return /\p{L}/u.test(gap) ? `⚠️ ${path} was not written: there is no such file yet, so "${gap}" stands for nothing. Look for the file that you mean, or write the whole text.` : "";
  }
  const missing = missingLines(old, written);
  const gap = missing.length > 0 && findLeftOutPart(written, { path, old });
  const isOutdated = bringsBackLines(task, file, written);
  const isKnown = !isOutdated && missing.every((line) => isKnownLine(task, line));
  if (!gap && isKnown) return "";
  const reason = gap
    ? `"${gap}" would take the place of the lines that it stands for`
    : isOutdated ? "somebody has changed it since, and your text would undo that" : "you haven't read what stands there in this task";
  const advice = `⚠️ ${path} was not written: ${reason}. Change a part of it with "apply_surgical_edit", or write the whole text again with all that should stay.`;
  if (isKnown) return advice;
  const shown = asOutsideOutput(middleCut(old, { head: 9000, tail: 3000 }), path, task, false, old);
  // Told once, the model may replace also what is too long to be shown.
  if (!isKnownInChat(task, old)) noteOutsideWords(task.sessionId, path, old);
  noteKnownLines(task, old);
  noteSeenFile(task, file, old);
  return `${advice}\n${fileHeading(path, sizeOf(old))}\n${shown}`;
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

function unknownSecret({ path, realPath }: OpenFile): string {
  return isEnvFile(realPath)
    ? `⚠️ ${path} was not changed: "•••" stands only for a secret that the file already has under the same name. To bring in another one, use "inject_vault_secret_to_env".`
    : `⚠️ ${path} was not changed: "•••" stands for a secret that you can't see. It can only stay where "read_project_file" shows it, behind the same name, or go. Let the app read a new one from ".env", where "inject_vault_secret_to_env" puts it.`;
}
