import type { CodeMatch } from "#common/operations/code-edit-operations.ts";
import { withoutEnvFiles } from "#common/projects/env-files.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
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
  const matches: CodeMatch[] = [];
  for (const line of lines) {
    if (matches.length > limit) break;
    const [filePath = "", number = "", ...rest] = line.split("\0");
    const text = rest.join("").trim();
    const shown = hideSecrets(filePath, text);
    // Else a secret could be guessed letter by letter.
    const isFound = shown === text || holds(shown, texts, isPattern);
    if (filePath && isFound) matches.push({ filePath, line: Number(number), text: shown.slice(0, longestLine) });
  }
  return { matches: matches.slice(0, limit), isCut: matches.length > limit };
}

function holds(text: string, wanted: readonly string[], isPattern: boolean): boolean {
  try {
    return wanted.some((one) => new RegExp(isPattern ? one : escapePattern(one), "i").test(text));
  } catch {
    return false;
  }
}

/** Where the system names no language, git takes only a to z for A to Z. */
function inOtherCases(text: string): string[] {
  return [...new Set([text, text.replace(/(?<!\p{L})[^\0-\x7f]/gu, (letter) => letter.toUpperCase()), text.replace(/[^\0-\x7fß]/gu, (letter) => letter.toUpperCase())])];
}
