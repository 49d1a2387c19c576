import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";

export const keyBytes = 32;
const nonceBytes = 12;
const tagBytes = 16;

/** Seals a text for one record: in any other record it doesn't open. */
export function sealText(key: Buffer, record: string, text: string): string {
  return sealBytes(key, record, Buffer.from(text, "utf8")).toString("base64");
}

/** The text, or null when it was changed, belongs to another record or was sealed under another key. */
export function unsealText(key: Buffer, record: string, sealed: string): string | null {
  return unsealBytes(key, record, Buffer.from(sealed, "base64"))?.toString("utf8") ?? null;
}

export function sealBytes(key: Buffer, record: string, content: Buffer): Buffer {
  const nonce = randomBytes(nonceBytes);
  const cipher = createCipheriv("aes-256-gcm", key, nonce).setAAD(Buffer.from(record));
  const sealed = Buffer.concat([cipher.update(content), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), sealed]);
}

export function unsealBytes(key: Buffer, record: string, bytes: Buffer): Buffer | null {
  const [nonce, tag] = [bytes.subarray(0, nonceBytes), bytes.subarray(nonceBytes, nonceBytes + tagBytes)];
  try {
    const decipher = createDecipheriv("aes-256-gcm", key, nonce, { authTagLength: tagBytes })
      .setAAD(Buffer.from(record))
      .setAuthTag(tag);
    return Buffer.concat([decipher.update(bytes.subarray(nonceBytes + tagBytes)), decipher.final()]);
  } catch {
    return null;
  }
}

export const entryRecord = (id: string) => `entry ${id}`;
export const settingRecord = (name: string) => `setting ${name}`;
