/*
 * Walks a tar archive header by header, reading each file's name and size from fixed places and
 * handing out its content as a view of the same memory, not a copy.
 */
import { strFromU8 } from "fflate";
import type { NamedBytes } from "./file-parts.ts";

const block = 512;

/** The files of an unpacked "week.tar". */
export function unpackTar(bytes: Uint8Array): NamedBytes[] {
  const files: NamedBytes[] = [];
  let longName = "";
  // A header that begins with a zero byte ends the walk.
  for (let at = 0; at + block <= bytes.length && bytes[at] !== 0;) {
    const read = (start: number, length: number) => strFromU8(bytes.subarray(at + start, at + start + length)).replace(/\0[^]*/, "");
    // Sizes are written in octal digits: "1274" is 700.
    const [kind, size] = [read(156, 1), Number.parseInt(read(124, 12), 8) || 0];
    const content = bytes.subarray(at + block, at + block + size);
    // A name of more than 100 letters comes before its file.
    if (kind === "L") longName = strFromU8(content).replace(/\0[^]*/, "");
    else if (kind === "0" || kind === "") {
      files.push({ name: longName || [read(257, 8) === "ustar" ? read(345, 155) : "", read(0, 100)].filter(Boolean).join("/"), bytes: content });
      longName = "";
    }
    // Contents fill whole blocks: 700 bytes take 1024, so the next header begins 1536 further on.
    at += block + Math.ceil(size / block) * block;
  }
  return files;
}
