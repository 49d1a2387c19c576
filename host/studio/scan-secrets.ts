import { open } from "node:fs/promises";
import { join } from "node:path";
import type { SecurityFinding } from "#common/operations/studio-operations.ts";
import { isEnvFile } from "#common/projects/env-files.ts";
import { scanTextForSecretLeaks } from "#common/security/secret-leaks.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import { namesIn, runGit } from "../coder/run-git.ts";

const largestFile = 1_000_000;
const atOnce = 32;

/** What the project's files show to everybody who gets them. Those that git ignores stay on this computer. */
export async function scanFolderForSecrets(folder: string): Promise<SecurityFinding[]> {
  const files = await runGit(folder, ["ls-files", "--cached", "--others", "--exclude-standard", "-z"]).then(namesIn, () => listRepoFiles(folder));
  const found: SecurityFinding[] = [];
  for (let start = 0; start < files.length; start += atOnce) {
    const some = files.slice(start, start + atOnce);
    const texts = await Promise.all(some.map((file) => readText(join(folder, file))));
    found.push(...some.flatMap((file, index) => [...scanTextForSecretLeaks(file, texts[index] ?? ""), ...publicEnvFile(file, texts[index] ?? "")]));
  }
  return found;
}

/** Git would publish it with the next push. */
function publicEnvFile(file: string, text: string): SecurityFinding[] {
  if (!isEnvFile(file) || /\.(?:example|sample|template|dist)$/i.test(file) || !/^\s*(?:export\s+)?\w*(?:key|secret|token|password)\w*\s*=\s*\S/im.test(text)) return [];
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
