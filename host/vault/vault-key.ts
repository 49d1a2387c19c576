import { randomBytes, randomUUID } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { keyBytes } from "./sealed-text.ts";
import type { SystemKeyStore } from "./system-key-store.ts";

const wayOut = "Your recovery kit brings everything back: Settings, Privacy.";

interface VaultKeyOptions {
  folder: string;
  keyStore: SystemKeyStore;
  hasSealedSecrets(): boolean;
}

export interface VaultKey {
  get(): Promise<Buffer>;
  /** Puts back a key that was lost here. */
  restore(key: Buffer): Promise<Buffer>;
}

/**
 * Gives the vault's key, made at the first use. The file "vault.key" says where it is: "system" and the name of its
 * entry in the system's key store, or "file" and the key itself where there is no such store.
 *
 * A key that can't be had is said and never replaced unasked: an empty file asks for a new one.
 */
export function vaultKey(options: VaultKeyOptions): VaultKey {
  let key: Promise<Buffer> | null = null;
  const take = (found: Promise<Buffer>) => {
    key = found.catch((error: unknown) => {
      key = null;
      throw error;
    });
    return key;
  };
  return { get: () => key ?? take(findKey(options)), restore: (lost) => take(keepKey(lost, join(options.folder, "vault.key"), options.keyStore)) };
}

async function findKey({ folder, keyStore, hasSealedSecrets }: VaultKeyOptions): Promise<Buffer> {
  const path = join(folder, "vault.key");
  const written = readIfThere(path);
  if (written === null && hasSealedSecrets()) {
    throw new Error(`The vault's key file is missing. ${wayOut} Without a kit, put back ${path}, or an empty file to begin again without the saved passwords.`);
  }
  if (!written) return keepKey(randomBytes(keyBytes), path, keyStore);
  const [place, value = ""] = written.split(" ");
  const isInSystem = place === "system";
  const secret = isInSystem ? await keyStore.read(value).catch(() => null) : value;
  const key = Buffer.from(secret ?? "", "base64");
  if (key.length === keyBytes) return key;
  throw new Error(isInSystem
    ? `The system's key store does not give the vault's key. Unlock it and try again. ${wayOut} Without a kit, empty ${path} to begin again without the saved passwords.`
    : `The vault's key file is damaged. ${wayOut} Without a kit, put back a copy of ${path}, or empty it to begin again without the saved passwords.`);
}

async function keepKey(key: Buffer, path: string, keyStore: SystemKeyStore): Promise<Buffer> {
  const secret = key.toString("base64");
  const entry = `vault-${randomUUID()}`;
  const isInSystem = await keyStore.write(entry, secret)
    .then(async () => (await keyStore.read(entry)) === secret)
    .catch(() => false);
  writeFileAtomically(path, isInSystem ? `system ${entry}` : `file ${secret}`, 0o600);
  return key;
}

function readIfThere(path: string): string | null {
  try {
    return readFileSync(path, "utf8").trim();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
    throw error;
  }
}
