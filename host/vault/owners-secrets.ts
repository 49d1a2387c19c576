import { readdir, readFile, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { secretsIn } from "#common/projects/env-secrets.ts";
import { isMadeUp } from "#common/vault/password-shapes.ts";
import { madeFolders } from "../coder/repo-files.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import type { PrintedSecrets } from "./printed-secrets.ts";

/** Where other programs keep the owner's logins. */
const homeFiles = [
  ".npmrc", ".netrc", ".pypirc", ".pgpass", ".git-credentials", ".aws/credentials", ".config/gh/hosts.yml", ".env",
];
const keyFile = /^(?:id_\w+|.+\.(?:pem|key))$/;
const example = /\.(?:dist|example|pub|sample|template)$/i;
/** Deep enough for "apps/shop/.env", and quick in a large project. */
const deepest = 3;
const largestFile = 200_000;

const secretName = /api_?key|credential|pass|private|pwd|secret|token/i;
const describingName = /_(?:audience|dir|expir\w*|file|host|id|issuer|length|name|path|ttl|type|user)$/i;
const path = /^(?:~|\.{1,2}|[a-z]:)?[\\/][\w.-]+(?:[\\/]|$)/i;
const passwordInAddress = /:\/\/[^\s/:@]*:([^\s/@]+)@/;

/** The family's programs read the owner's files; what they print is told without the secrets in them. */
export function withoutSecretsInOutput(family: OperationFamily, secrets: PrintedSecrets, projectFolders: () => string[]): OperationFamily {
  const learn = () => learnSecrets(secrets, projectFolders());
  return (window) => Object.fromEntries(Object.entries(family(window)).map(([name, operation]) => {
    const run = operation as (...args: unknown[]) => Promise<unknown>;
    return [name, async (...args: unknown[]) => {
      // A script may delete such a file, or write one.
      const [answer] = await Promise.all([run(...args), learn()]);
      await learn();
      return secrets.hide(answer);
    }];
  }));
}

/** Those in the projects' files, the environment, and the owner's home. */
export async function learnSecrets(secrets: PrintedSecrets, projectFolders: readonly string[]): Promise<void> {
  for (const [name, value = ""] of Object.entries(process.env)) addSetting(secrets, name, value);
  const home = homedir();
  const folders = await Promise.all([...projectFolders.map((folder) => secretFilesIn(folder, deepest)), secretFilesIn(join(home, ".ssh"), 0)]);
  await Promise.all([...homeFiles.map((file) => join(home, file)), ...folders.flat()].map((file) => learnFrom(secrets, file)));
}

async function secretFilesIn(folder: string, depth: number): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const files = entries.filter((entry) => !entry.isDirectory() && !example.test(entry.name) && (isEnvFile(entry.name) || keyFile.test(entry.name)));
  const folders = depth > 0 ? entries.filter((entry) => entry.isDirectory() && !madeFolders.has(entry.name)) : [];
  const deeper = await Promise.all(folders.map(({ name }) => secretFilesIn(join(folder, name), depth - 1)));
  return [...files.map(({ name }) => join(folder, name)), ...deeper.flat()];
}

async function learnFrom(secrets: PrintedSecrets, file: string): Promise<void> {
  const isSmall = await stat(file).then((found) => found.isFile() && found.size <= largestFile, () => false);
  const text = isSmall ? await readFile(file, "utf8").catch(() => "") : "";
  if (holdsOnlySecrets(file, text)) return text.split(/[\s:@]+/).filter(isMadeUp).forEach((word) => secrets.add(word));
  for (const [name, values] of secretsIn(text)) for (const value of values) addSetting(secrets, name, withoutQuotes(value));
}

function addSetting(secrets: PrintedSecrets, name: string, value: string): void {
  const [, password] = passwordInAddress.exec(value) ?? [];
  if (password) return secrets.add(password);
  const isNamed = secretName.test(name) && !describingName.test(name);
  const isSecret = isNamed ? value.length > 2 : value.length >= 16 && isMadeUp(value) && !/\s/.test(value);
  if (isSecret && !path.test(value) && !/^https?:/i.test(value)) secrets.addSetting(name, value);
}

function withoutQuotes(value: string): string {
  return value.replace(/^(["'`])([^]*)\1$/, "$2").replace(/^([^"'`\s]*)\s+#.*$/, "$1").trim();
}
