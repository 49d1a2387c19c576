import { unzipSync } from "node:zlib";
import type { Protocol } from "devtools-protocol";

type Body = Pick<Protocol.Network.Request, "postData" | "postDataEntries" | "hasPostData">;

/** What a request carries, as text. The fields of a form come as from a form without files, and of each file only its name and size. */
export function bodyOf({ postData, postDataEntries = [], hasPostData = false }: Body): string {
  if (postData === undefined) return hasPostData ? "(content that can't be read)" : "";
  const unpacked = unpack(postDataEntries);
  if (unpacked !== null) return unpacked;
  const [boundary] = /^--\S+(?=\r\nContent-Disposition: form-data;)/i.exec(postData) ?? [];
  if (!boundary || postDataEntries.length === 0) return postData;
  // One character for each byte, so that lengths are sizes.
  const bytes = Buffer.concat(postDataEntries.map((entry) => Buffer.from(entry.bytes ?? "", "base64"))).toString("latin1");
  return new URLSearchParams(bytes.split(boundary).slice(1, -1).map(readField)).toString();
}

const longestUnpacked = 1_000_000;

/** Many programs pack what they send. Null for what isn't. */
function unpack(entries: readonly { bytes?: string }[]): string | null {
  const bytes = Buffer.concat(entries.map((entry) => Buffer.from(entry.bytes ?? "", "base64")));
  const [first, second = 0] = bytes;
  const isZip = first === 0x1f && second === 0x8b;
  if (!isZip && !(first === 0x78 && (first * 256 + second) % 31 === 0)) return null;
  try {
    return unzipSync(bytes, { maxOutputLength: longestUnpacked }).toString();
  } catch {
    return isZip ? "(content that can't be read)" : null;
  }
}

function readField(part: string): [name: string, value: string] {
  const headEnd = part.indexOf("\r\n\r\n");
  const head = textOf(part.slice(0, headEnd));
  const value = part.slice(headEnd + 4, -2);
  const [, name = ""] = /\bname="([^"]*)"/.exec(head) ?? [];
  const [, file] = /\bfilename="([^"]*)"/.exec(head) ?? [];
  if (file === undefined) return [name, textOf(value)];
  // The browser reads a file on disk only as it leaves.
  return [name, value ? `${file} (${value.length} bytes)` : file];
}

function textOf(bytes: string): string {
  return Buffer.from(bytes, "latin1").toString();
}
