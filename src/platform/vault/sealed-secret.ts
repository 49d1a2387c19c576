import { decodeBase64 } from "#common/decode-base64.ts";
import type { DBSchema } from "idb";
import { indexedStore } from "../storage/indexed-store.ts";

interface KeySchema extends DBSchema {
  keys: { key: string; value: CryptoKey };
}

const keyName = "vault";
const nonceBytes = 12;

const keys = indexedStore<KeySchema>({
  name: "daravor_vault_keys",
  version: 1,
  upgrade: (database) => void database.createObjectStore("keys"),
});

/** Seals a secret for one entry: in any other it doesn't open. Throws where the browser gives no key. */
export async function sealSecret(entryId: string, secret: string): Promise<string> {
  const nonce = crypto.getRandomValues(new Uint8Array(nonceBytes));
  const sealed = await crypto.subtle.encrypt(cipherFor(entryId, nonce), await vaultKey(), new TextEncoder().encode(secret));
  return btoa(String.fromCharCode(...nonce, ...new Uint8Array(sealed)));
}

/** Null when it was changed, belongs to another entry, or its key is gone. */
export async function unsealSecret(entryId: string, sealed: string): Promise<string | null> {
  try {
    const bytes = decodeBase64(sealed);
    const cipher = cipherFor(entryId, bytes.slice(0, nonceBytes));
    return new TextDecoder().decode(await crypto.subtle.decrypt(cipher, await vaultKey(), bytes.slice(nonceBytes)));
  } catch {
    return null;
  }
}

function cipherFor(entryId: string, iv: Uint8Array<ArrayBuffer>): AesGcmParams {
  return { name: "AES-GCM", iv, additionalData: new TextEncoder().encode(entryId) };
}

async function vaultKey(): Promise<CryptoKey> {
  const found = await keys.run(async (database) => {
    const stored = await database.get("keys", keyName);
    if (stored) return stored;
    // Not extractable: the browser uses it, and no script can read it out.
    const made = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]);
    const transaction = database.transaction("keys", "readwrite");
    // Another window may have been faster.
    const key = (await transaction.store.get(keyName)) ?? made;
    await transaction.store.put(key, keyName);
    await transaction.done;
    return key;
  });
  if (!found.ok) throw new Error(`This browser can't keep secrets: ${found.error}`);
  return found.value;
}
