import type { CodeMatch } from "#common/operations/code-edit-operations.ts";
import { withoutEnvFiles } from "#common/projects/env-files.ts";
import { madeFolders } from "./repo-files.ts";
import { isUnderVersionControl, runGit } from "./run-git.ts";

const longestLine = 240;

interface CodeSearch {
  query: string;
  isPattern?: boolean | undefined;
  limit?: number | undefined;
}

/** The lines of the folder's files that hold a text. Files with secrets, and those that git ignores, are left out. */
export async function searchCode(folder: string, { query, isPattern = false, limit = 60 }: CodeSearch): Promise<{ matches: CodeMatch[]; isCut: boolean }> {
  const isRepository = await isUnderVersionControl(folder);
  const scope = isRepository ? ["--untracked"] : ["--no-index", "--exclude-standard"];
  const leftOut = isRepository ? [] : Array.from(madeFolders, (name) => `:(exclude,glob)**/${name}/**`);
  const isExact = /\p{Lu}/u.test(query);
  const how = [isPattern ? "--extended-regexp" : "--fixed-strings", ...(isExact ? [] : ["--ignore-case"])];
  const texts = isExact || isPattern ? [query] : inOtherCases(query);
  const args = ["grep", "--line-number", "--null", "-I", "--max-count=20", ...scope, ...how, ...texts.flatMap((text) => ["-e", text]), "--", ".", ...withoutEnvFiles, ...leftOut];
  // Git ends with 1 when nothing was found.
  const output = await runGit(folder, args).catch((error: Error) => {
    if (/^(?:Command failed|$)/.test(error.message)) return "";
    throw error;
  });
  const lines = output.split("\n").filter(Boolean);
  const matches = lines.slice(0, limit).flatMap((line) => {
    const [filePath = "", number = "", ...text] = line.split("\0");
    return filePath ? [{ filePath, line: Number(number), text: text.join("").trim().slice(0, longestLine) }] : [];
  });
  return { matches, isCut: lines.length > limit };
}

/** Where the system names no language, git takes only a to z for A to Z. */
function inOtherCases(text: string): string[] {
  return [...new Set([text, text.replace(/(?<!\p{L})[^\0-\x7f]/gu, (letter) => letter.toUpperCase()), text.replace(/[^\0-\x7fß]/gu, (letter) => letter.toUpperCase())])];
}
