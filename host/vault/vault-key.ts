import { randomBytes, randomUUID } from "node:crypto";
import { join } from "node:path";
import { crc32 } from "node:zlib";
import { keptCopyOf, putRight, readIfThere, writeWithCopy } from "../data/kept-record.ts";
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
 * entry in the system's key store, or "file" and the key itself where there is no such store. Both end with a checksum,
 * and a copy of the file stands beside it.
 *
 * A key that can't be had is said and never replaced unasked: an empty file then asks for a new one.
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
  const texts = [path, keptCopyOf(path)].map((file) => readIfThere(file)?.trim() ?? null);
  const [written = null] = texts;
  for (const text of texts) {
    const key = text ? await readKey(text, keyStore) : null;
    if (!text || !key) continue;
    if (texts.some((other) => other !== text)) putRight(path, text);
    return key;
  }
  if (written === null && hasSealedSecrets()) {
    throw new Error(`The vault's key file is missing. ${wayOut} Without a kit, put back ${path}, or an empty file to begin again without the saved passwords.`);
  }
  if (!written) return keepKey(randomBytes(keyBytes), path, keyStore);
  throw new Error(written.startsWith("system ")
    ? `The system's key store does not give the vault's key. Unlock it and try again. ${wayOut} Without a kit, empty ${path} to begin again without the saved passwords.`
    : `The vault's key file is damaged. ${wayOut} Without a kit, put back a copy of ${path}, or empty it to begin again without the saved passwords.`);
}

async function readKey(text: string, keyStore: SystemKeyStore): Promise<Buffer | null> {
  const [place = "", value = "", sum] = text.split(" ");
  // Older studios wrote none.
  if (sum !== undefined && sum !== sumOf(`${place} ${value}`)) return null;
  const secret = place === "system" ? await keyStore.read(value).catch(() => null) : value;
  const key = Buffer.from(secret ?? "", "base64");
  return key.length === keyBytes ? key : null;
}

async function keepKey(key: Buffer, path: string, keyStore: SystemKeyStore): Promise<Buffer> {
  const secret = key.toString("base64");
  const entry = `vault-${randomUUID()}`;
  const isInSystem = await keyStore.write(entry, secret)
    .then(async () => (await keyStore.read(entry)) === secret)
    .catch(() => false);
  const text = isInSystem ? `system ${entry}` : `file ${secret}`;
  writeWithCopy(path, `${text} ${sumOf(text)}`);
  return key;
}

function sumOf(text: string): string {
  return crc32(text).toString(16);
}
