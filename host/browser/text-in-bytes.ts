import { isUtf8 } from "node:buffer";
import { unzipSync } from "node:zlib";

const longestUnpacked = 1_000_000;
const longestWords = 2000;
export const unreadable = "(content that can't be read)";

/** Many programs pack what they send. Null for what isn't. */
export function unpack(bytes: Buffer): string | null {
  const [first, second = 0] = bytes;
  const isZip = first === 0x1f && second === 0x8b;
  if (!isZip && !(first === 0x78 && (first * 256 + second) % 31 === 0)) return null;
  try {
    return unzipSync(bytes, { maxOutputLength: longestUnpacked }).toString();
  } catch {
    return isZip ? unreadable : null;
  }
}

/** Null for what is no text as a whole. */
export function textIn(bytes: Buffer): string | null {
  const text = unpack(bytes) ?? (isUtf8(bytes) ? bytes.toString() : unreadable);
  return text === unreadable || /[^\P{Cc}\t\n\r]/u.test(text) ? null : text;
}

/** For what is no text: many formats keep words as they are, and only numbers in a way of their own. */
export function describeBytes(bytes: Buffer): string {
  const words = bytes.toString().match(/[\p{L}\p{N}\p{P}\p{Sc}+=<> ]{4,}/gu)?.join(" · ") ?? "";
  return words ? `(${bytes.length} bytes, of which only this can be read) ${words.slice(0, longestWords)}` : `(${bytes.length} bytes that nobody can read)`;
}
