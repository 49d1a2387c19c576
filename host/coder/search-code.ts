import type { CodeMatch } from "#common/operations/code-edit-operations.ts";
import { holdsOnlySecrets, isEnvFile, withoutEnvFiles } from "#common/projects/env-files.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { realNameIn } from "../projects/path-in-folder.ts";
import { readIfPossible } from "../projects/project-files.ts";
import { madeFolders } from "./repo-files.ts";
import { GitError, isUnderVersionControl, runGit } from "./run-git.ts";

const longestLine = 240;
const mostInFile = 20;
/** Of each file, for what is found by a secret alone isn't told. */
const mostLookedAt = 1000;

interface CodeSearch {
  query: string;
  isPattern?: boolean | undefined;
  limit?: number | undefined;
}

/** The lines of the folder's files that hold a text. Files with secrets, and those that git ignores, are left out. `findKnown` finds secrets that also stand elsewhere. */
export async function searchCode(
  folder: string, { query, isPattern = false, limit = 60 }: CodeSearch, findKnown: (text: string) => Promise<readonly string[]> = async () => [],
): Promise<{ matches: CodeMatch[]; isCut: boolean }> {
  const isRepository = await isUnderVersionControl(folder);
  const scope = isRepository ? ["--untracked"] : ["--no-index", "--exclude-standard"];
  const leftOut = isRepository ? [] : Array.from(madeFolders, (name) => `:(exclude,glob)**/${name}/**`);
  const plainTexts = isPattern ? plainTextsOf(query) : [query];
  const isExact = /\p{Lu}/u.test(query);
  const how = [plainTexts ? "--fixed-strings" : "--extended-regexp", ...(isExact ? [] : ["--ignore-case"])];
  const texts = (plainTexts ?? [query]).flatMap((text) => (isExact || !plainTexts ? [text] : inOtherCases(text)));
  const args = ["grep", "--line-number", "--null", "-I", `--max-count=${mostLookedAt}`, ...scope, ...how, ...texts.flatMap((text) => ["-e", text]), "--", ".", ...withoutEnvFiles, ...leftOut];
  // Git ends with 1 when nothing was found.
  const output = await runGit(folder, args).catch((error: Error) => {
    if (/^(?:Command failed|$)/.test(error.message)) return "";
    // For a single letter, it prints more than anybody reads.
    if (error instanceof GitError && error.output) return error.output;
    throw error;
  });
  const known = output && (await findKnown(output));

  const matches: CodeMatch[] = [];
  let file: { path: string; lines: FileLines | null; left: number } = { path: "", lines: null, left: 0 };
  for (const line of output.split("\n")) {
    if (matches.length > limit) break;
    const [filePath = "", number = ""] = line.split("\0");
    if (!filePath || !number) continue;
    if (file.path !== filePath) file = { path: filePath, lines: readLines(folder, filePath, known || []), left: mostInFile };
    const place = Number(number) - 1;
    const text = file.lines?.shown[place];
    if (text === undefined || file.left === 0) continue;
    // Else a secret could be guessed letter by letter: of the line around it, a pattern may say what only fits one that begins with an "a".
    const isFound = text === file.lines?.own[place] || (plainTexts !== null && holds(text.split(/•••\d*/), texts, isExact));
    if (!isFound) continue;
    matches.push({ filePath, line: place + 1, text: text.trim().slice(0, longestLine) });
    file.left -= 1;
  }
  return { matches: matches.slice(0, limit), isCut: matches.length > limit };
}

interface FileLines {
  own: string[];
  /** As models read them. */
  shown: string[];
}

/** Null for a file that no model may read. */
function readLines(folder: string, path: string, known: readonly string[]): FileLines | null {
  const text = readIfPossible(folder, path);
  const realPath = text && realNameIn(folder, path);
  if ([path, realPath].some((name) => isEnvFile(name) || holdsOnlySecrets(name, text))) return null;
  return { own: text.split("\n"), shown: hideSecrets(realPath, text, known).split("\n") };
}

/** Of "this|that", each; null for a pattern that isn't made of plain texts alone. */
function plainTextsOf(pattern: string): string[] | null {
  const texts = pattern.split("|");
  return texts.every((text) => text && !/[\\^$.*+?()[\]{}]/.test(text)) ? texts : null;
}

/** As git finds it, which takes only a to z for A to Z. */
function holds(parts: readonly string[], wanted: readonly string[], isExact: boolean): boolean {
  const plain = (text: string) => (isExact ? text : text.replace(/[A-Z]+/g, (letters) => letters.toLowerCase()));
  return parts.some((part) => wanted.some((one) => plain(part).includes(plain(one))));
}

/** Where the system names no language, git takes only a to z for A to Z. */
function inOtherCases(text: string): string[] {
  return [...new Set([text, text.replace(/(?<!\p{L})[^\0-\x7f]/gu, (letter) => letter.toUpperCase()), text.replace(/[^\0-\x7fß]/gu, (letter) => letter.toUpperCase())])];
}
