import { readFileSync, statSync } from "node:fs";
import { dirname, relative, resolve } from "node:path";
import { isContent } from "#common/guards/programs/folders-searched.ts";
import { packageManagers } from "#common/guards/programs/known-programs.ts";
import { isEnvFile } from "#common/projects/env-files.ts";
import { hidden } from "#common/projects/secrets/hidden-secrets.ts";
import { findSecrets } from "#common/projects/secrets/secrets-in-file.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";

/** "data/logins.csv" in a command, in a script of package.json, or in the code that reads it. */
const fileName = /(?<![\p{L}\p{N}_@.~/\\-])[\p{L}\p{N}_@.~/\\-]{0,200}\.[a-z]\w{0,7}\b/giu;
const runsScripts = new RegExp(`\\b(?:${packageManagers.join("|")})\\b`);
const entered = /\bcd\s+["']?([^\s"';&|]+)/g;
/** Whoever waits for the output waits for them, too. */
const [mostFiles, largestFile] = [60, 200_000];
const shortestSecret = 4;

/** What a program has printed, without the secrets in the files that its command names, and that these name in turn. */
export function hidePrinted(command: string, folder: string): (printed: string) => string {
  const secrets = new Set<string>();
  let otherWords = "";
  for (const [path, text] of filesNamedBy(command, folder)) {
    let last = 0;
    for (const { start, end } of findSecrets(relative(folder, path), text)) {
      secrets.add(text.slice(start, end));
      otherWords += `${text.slice(last, start)}\n`;
      last = end;
    }
    otherWords += `${text.slice(last)}\n`;
  }
  // "postgres" is the password, and the program's name as well.
  const telling = [...secrets].filter((secret) => secret.length >= shortestSecret && !otherWords.includes(secret)).toSorted((one, other) => other.length - one.length);
  if (telling.length === 0) return (printed) => printed;
  const pattern = new RegExp(`(?<![\\p{L}\\p{N}])(?:${telling.map(escapePattern).join("|")})(?![\\p{L}\\p{N}])`, "gu");
  return (printed) => printed.replace(pattern, hidden);
}

/** But not the environment's, whose secrets are known. */
function filesNamedBy(command: string, folder: string): [path: string, text: string][] {
  const folders = [folder, ...Array.from(command.matchAll(entered), ([, name = ""]) => resolve(folder, name))];
  const namesIn = (text: string) => [...(runsScripts.test(text) ? ["package.json"] : []), ...Array.from(text.matchAll(fileName), ([name]) => name)];
  const found = new Map<string, string>();
  const waiting = new Set(namesIn(command).flatMap((name) => folders.map((place) => resolve(place, name))));
  for (const path of waiting) {
    if (found.size >= mostFiles) break;
    const text = isEnvFile(path) ? null : readSmall(path);
    if (text === null) continue;
    found.set(path, text);
    if (isContent(path)) continue;
    for (const name of namesIn(text)) for (const place of [...folders, dirname(path)]) waiting.add(resolve(place, name));
  }
  return [...found];
}

function readSmall(path: string): string | null {
  try {
    const file = statSync(path);
    return file.isFile() && file.size <= largestFile ? readFileSync(path, "utf8") : null;
  } catch {
    return null;
  }
}
