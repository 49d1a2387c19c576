import { isUtf8 } from "node:buffer";
import { existsSync, readFileSync, statSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { quotedEnvValue } from "#common/projects/env-files.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { runGit } from "../coder/run-git.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { pathInFolder } from "../projects/path-in-folder.ts";

const envFiles = [".env", ".env.local"];
const variableName = /^[A-Za-z_][A-Za-z0-9_]*$/;

/**
 * Sets a variable in the environment file of a project's folder and gives the file's name. Every other line stays as it
 * is. Throws where git would commit the file, and for what such a file can't hold.
 */
export async function writeEnvVariable(folder: string, name: string, value: string): Promise<string> {
  if (!variableName.test(name)) throw new Error(`"${name}" is no name for a variable.`);
  const line = `${name}=${quoted(value)}`;
  const file = await findUncommittedFile(folder);
  const path = pathInFolder(folder, file);
  const found = statSync(path, { throwIfNoEntry: false });
  // Some password managers put a pipe there, and the host would wait for it.
  if (found && !found.isFile()) throw new Error(`${file} is no plain file: another program provides it.`);
  const old = found ? readFileSync(path) : null;
  if (old && !isUtf8(old)) throw new Error(`${file} is not written in UTF-8.`);
  writeFileAtomically(path, withLine(old?.toString() ?? "", name, line), old ? undefined : 0o600);
  return file;
}

async function findUncommittedFile(folder: string): Promise<string> {
  for (const file of envFiles) if (!(await isCommitted(folder, pathInFolder(folder, file)))) return file;
  throw new Error("Git would commit .env. Add it to .gitignore first.");
}

/** Also when git can't tell. */
async function isCommitted(folder: string, path: string): Promise<boolean> {
  if (!isInRepository(folder)) return false;
  return runGit(folder, ["check-ignore", "--quiet", "--", relative(folder, path)]).then(() => false, () => true);
}

function isInRepository(folder: string): boolean {
  return existsSync(join(folder, ".git")) || (dirname(folder) !== folder && isInRepository(dirname(folder)));
}

/** Shells and programs read single quotes alike, and nothing between them means anything else. */
function quoted(value: string): string {
  if (!value.includes("'")) return `'${value}'`;
  if (!/["\\$`]/.test(value)) return `"${value}"`;
  throw new Error("The secret has characters that no environment file can hold safely.");
}

function withLine(text: string, name: string, line: string): string {
  const assignment = new RegExp(`^([ \\t]*(?:export[ \\t]+)?)${escapePattern(name)}[ \\t]*=[ \\t]*(?:${quotedEnvValue}|.*)`, "gm");
  // Of several, the last one counts.
  const last = [...text.matchAll(assignment)].at(-1);
  if (last) return text.slice(0, last.index) + (last[1] ?? "") + line + text.slice(last.index + last[0].length);
  const lineEnd = text.includes("\r\n") ? "\r\n" : "\n";
  return text + (text === "" || text.endsWith("\n") ? "" : lineEnd) + line + lineEnd;
}
