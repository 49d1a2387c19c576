/*
 * Searches the files that git tracks or would add for secrets, and makes a hash that tells whether
 * those same files have changed. Both walks start from listProjectFiles and go through the list in
 * groups, so that a large project doesn't open everything at once. The scan reads contents, while
 * the hash needs no more than size and time of change.
 */
import { createHash } from "node:crypto";
import { open, stat } from "node:fs/promises";
import { join } from "node:path";
import type { SecurityFinding } from "#common/operations/studio-operations.ts";
import { isEnvFile } from "#common/projects/env-files.ts";
import { isOwnReport } from "#common/projects/own-reports.ts";
import { scanTextForSecretLeaks } from "#common/security/secret-leaks.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import { namesIn, runGit } from "../coder/run-git.ts";

const largestFile = 1_000_000;
const atOnce = 32;
/**
 * Group 2 is the value without quotes or a trailing comment: `export API_KEY="abc" # mine` gives
 * abc. The g flag is needed by matchAll, and m lets ^ and $ match at each line.
 */
const secretSetting = /^[ \t]*(?:export[ \t]+)?\w*(?:key|secret|token|password)\w*[ \t]*=[ \t]*(["']?)(.*?)\1[ \t]*(?:#.*)?\r?$/gim;
const isVariable = /^\$\{?[A-Z_][A-Z\d_]*\}?$/;
/**
 * The whole group is optional, so an empty value counts as a placeholder too.
 */
const isPlaceholder = /^(?:<.*>|\S*your[-_ ].*|change[-_ ]?me|placeholder|todo|[x*.]{3,})?$/i;

/** What the project's files show to everybody who gets them. Those that git ignores stay on this computer. */
export async function scanFolderForSecrets(folder: string, dismissed: readonly string[] = []): Promise<SecurityFinding[]> {
  const files = await listProjectFiles(folder);
  const known = new Set(dismissed);
  const found: SecurityFinding[] = [];
  for (let start = 0; start < files.length; start += atOnce) {
    const some = files.slice(start, start + atOnce);
    const texts = await Promise.all(some.map((file) => readText(join(folder, file))));
    found.push(...some.flatMap((file, index) => [...scanTextForSecretLeaks(file, texts[index] ?? "", known), ...publicEnvFile(file, texts[index] ?? "")]));
  }
  // publicEnvFile isn't given the dismissed ids, so its findings are dropped here.
  return found.filter(({ id }) => !known.has(id));
}

/** Another text as soon as one of the same files has changed. What the studio itself writes beside the app makes no other version of that. */
export async function readFilesState(folder: string): Promise<string> {
  const state = createHash("sha256");
  const files = (await listProjectFiles(folder)).filter((file) => !isOwnReport(file) && !file.startsWith(".daravor/"));
  for (let start = 0; start < files.length; start += atOnce) {
    const some = files.slice(start, start + atOnce);
    const facts = await Promise.all(some.map((file) => stat(join(folder, file)).catch(() => null)));
    // A path can't contain NUL, so neighbouring fields can't run together. A file that can't be
    // read adds "undefined", which means that deleting a tracked file changes the hash as well.
    some.forEach((file, index) => state.update(`${file}\0${facts[index]?.size}\0${facts[index]?.mtimeMs}\0`));
  }
  return state.digest("base64url");
}

function listProjectFiles(folder: string): Promise<string[]> {
  // Tracked files plus untracked ones that aren't ignored, with names ended by NUL. Where git
  // fails, as in a folder without a repository, listRepoFiles takes over.
  return runGit(folder, ["ls-files", "--cached", "--others", "--exclude-standard", "-z"]).then(namesIn, () => listRepoFiles(folder));
}

/** Git would publish it with the next push. */
function publicEnvFile(file: string, text: string): SecurityFinding[] {
  if (!isEnvFile(file) || /\.(?:example|sample|template|dist)$/i.test(file)) return [];
  const values = Array.from(text.matchAll(secretSetting), ([, , value = ""]) => value);
  // One real value is enough for a finding. With no matching setting the list is empty, every() is
  // true, and nothing is reported.
  if (values.every((value) => isVariable.test(value) || isPlaceholder.test(value))) return [];
  return [{
    id: `sec_public_env_file_${file}`, category: "client_secret_leak", severity: "critical", title: "Environment File Not Ignored By Git",
    detail: `${file} holds keys, and git would publish it.`, source: file, remediation: `Add ${file} to .gitignore. If it was pushed already, replace the keys in it.`,
    detectedAt: Date.now(),
  }];
}

/** "" for what is no text, or too long. */
async function readText(path: string): Promise<string> {
  const file = await open(path).catch(() => null);
  try {
    const size = (await file?.stat())?.size ?? 0;
    if (!file || size > largestFile) return "";
    const text = await file.readFile("utf8");
    return text.slice(0, 8000).includes("\0") ? "" : text;
  } catch {
    return "";
  } finally {
    await file?.close();
  }
}
