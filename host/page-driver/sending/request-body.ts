import type { Protocol } from "devtools-protocol";
import { unpack, unreadable } from "../../browser/text-in-bytes.ts";

type Body = Pick<Protocol.Network.Request, "postData" | "postDataEntries" | "hasPostData">;

/** What a request carries, as text. The fields of a form come as from a form without files, and of each file only its name and size. */
export function bodyOf({ postData, postDataEntries = [], hasPostData = false }: Body): string {
  if (postData === undefined) return hasPostData ? unreadable : "";
  const unpacked = unpack(bytesOf(postDataEntries));
  if (unpacked !== null) return unpacked;
  const [boundary] = /^--\S+(?=\r\nContent-Disposition: form-data;)/i.exec(postData) ?? [];
  if (!boundary || postDataEntries.length === 0) return postData;
  // One character for each byte, so that lengths are sizes.
  const bytes = bytesOf(postDataEntries).toString("latin1");
  return new URLSearchParams(bytes.split(boundary).slice(1, -1).map(readField)).toString();
}

function bytesOf(entries: readonly { bytes?: string }[]): Buffer {
  return Buffer.concat(entries.map((entry) => Buffer.from(entry.bytes ?? "", "base64")));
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
