import { readFile, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { secretsIn } from "#common/projects/env-secrets.ts";
import { findSecrets } from "#common/projects/secrets/secrets-in-file.ts";
import { isMadeUp } from "#common/vault/password-shapes.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import type { PrintedSecrets } from "./printed-secrets.ts";
import { SecretFiles, secretFilesIn } from "./secret-files.ts";

/** Where other programs keep the owner's logins. */
const homeFiles = [
  ".npmrc", ".netrc", ".pypirc", ".pgpass", ".git-credentials", ".aws/credentials", ".config/gh/hosts.yml", ".env",
];
/** By then the system has told which folders have changed. Linux does so at once. */
const arrivalMs = process.platform === "linux" ? 0 : 30;
const largestFile = 200_000;
const readAtOnce = 32;

const secretName = /api_?key|credential|pass|private|pwd|secret|token/i;
const describingName = /_(?:audience|dir|expir\w*|file|host|id|issuer|length|name|path|ttl|type|user)$/i;
const path = /^(?:~|\.{1,2}|[a-z]:)?[\\/][\w.-]+(?:[\\/]|$)/i;
const passwordInAddress = /:\/\/[^\s/:@]*:([^\s/@]+)@/;

/** Knows the secrets in the projects' files, the environment and the owner's home, and keeps them out of what is told. */
export class OwnersSecrets {
  readonly #printed: PrintedSecrets;
  readonly #listFolders: () => string[];
  readonly #projects = new Map<string, SecretFiles>();
  #learning = Promise.resolve();
  #isClosed = false;

  constructor(printed: PrintedSecrets, listFolders: () => string[]) {
    this.#printed = printed;
    this.#listFolders = listFolders;
  }

  async hide<Value>(value: Value): Promise<Value> {
    await this.learn();
    return this.#printed.hide(value);
  }

  async findIn(text: string): Promise<string[]> {
    await this.learn();
    return this.#printed.findIn(text);
  }

  /** One after the other: whoever asks meanwhile needs what is being read. After a fault, the next one tries again. */
  learn(): Promise<void> {
    this.#learning = this.#learning.catch(() => {}).then(() => this.#learnChanged());
    return this.#learning;
  }

  close(): void {
    this.#isClosed = true;
    for (const files of this.#projects.values()) files.close();
    this.#projects.clear();
  }

  async #learnChanged(): Promise<void> {
    await pause(arrivalMs);
    // The projects' list is closed then as well.
    if (this.#isClosed) return;
    const folders = new Set(this.#listFolders());
    for (const [folder, files] of this.#projects) {
      if (folders.has(folder)) continue;
      files.close();
      this.#projects.delete(folder);
    }
    for (const folder of folders) if (!this.#projects.has(folder)) this.#projects.set(folder, new SecretFiles(folder));
    const home = homedir();
    const found = [[home, homeFiles], [join(home, ".ssh"), await secretFilesIn(join(home, ".ssh"))]] as [string, readonly string[]][];
    for (const [folder, files] of this.#projects) found.push([folder, await files.findChanged()]);
    for (const [name, value = ""] of Object.entries(process.env)) addSetting(this.#printed, name, value);
    const all = found.flatMap(([folder, files]) => files.map((file) => [folder, file] as const));
    for (let start = 0; start < all.length; start += readAtOnce) await Promise.all(all.slice(start, start + readAtOnce).map(([folder, file]) => learnFrom(this.#printed, folder, file)));
  }
}

/** The family's programs read the owner's files; what they print is told without the secrets in them. */
export function withoutSecretsInOutput(family: OperationFamily, secrets: OwnersSecrets): OperationFamily {
  return (window) => Object.fromEntries(Object.entries(family(window)).map(([name, operation]) => {
    const run = operation as (...args: unknown[]) => Promise<unknown>;
    return [name, async (...args: unknown[]) => {
      // A script may delete such a file, or write one.
      const [answer] = await Promise.all([run(...args), secrets.learn()]);
      return secrets.hide(answer);
    }];
  }));
}

async function learnFrom(secrets: PrintedSecrets, folder: string, file: string): Promise<void> {
  const path = join(folder, file);
  const isSmall = await stat(path).then((found) => found.isFile() && found.size <= largestFile, () => false);
  const text = isSmall ? await readFile(path, "utf8").catch(() => "") : "";
  if (holdsOnlySecrets(file, text)) return text.split(/[\s:@]+/).filter(isMadeUp).forEach((word) => secrets.add(word));
  if (!isEnvFile(file) && !homeFiles.includes(file)) {
    for (const { name, start, end } of findSecrets(file, text)) {
      const secret = text.slice(start, end);
      if (name) secrets.addSetting(name, secret);
      else secrets.add(secret);
    }
    return;
  }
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
