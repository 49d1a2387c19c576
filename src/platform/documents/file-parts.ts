import { gunzipSync, strFromU8, unzipSync } from "fflate";
import { getShellBridge } from "../shell/shell-bridge.ts";
import { toDataUrl } from "../data-url.ts";
import { readAllOfficeText } from "./office-text.ts";
import { unpackTar } from "./unpack-tar.ts";

export interface NamedBytes {
  name: string;
  bytes: Uint8Array;
}

/** What somebody can read or see in a file. One with neither a text nor a picture holds what nobody can tell here. */
export interface FilePart {
  /** With the way to it: "week.zip/cups/cup.png". */
  name: string;
  text?: string;
  /** It is that text, and no document. */
  isPlain?: true;
  picture?: Blob;
}

/** Packed files may unpack to a thousand times their size. */
const largestUnpacked = 80_000_000;
const deepest = 4;

/** By how a file begins, in Latin letters: its name may say anything. */
const pictureTypes: readonly (readonly [type: string, start: RegExp])[] = [
  ["image/png", /^\x89PNG/], ["image/jpeg", /^\xFF\xD8\xFF/], ["image/gif", /^GIF8/], ["image/webp", /^RIFF[^]{4}WEBP/], ["image/bmp", /^BM[^]{4}\0{4}/], ["image/avif", /^[^]{4}ftypavi[fs]/],
];
const [zip, gzip, pdf] = ["PK", "\x1F\x8B", "%PDF"];
const packedStarts = [zip, gzip, pdf];
/** "<img src="data:image/png;base64,…">", and what a letter carries with it as its sender's program writes it. */
const packedInText = /[A-Za-z\d+/]{60,}(?:\r?\n[A-Za-z\d+/]+)*={0,2}/g;

/** All that a file holds, down to the pictures in a document that lies in an archive. */
export async function partsOf({ name, bytes }: NamedBytes, depth = 0): Promise<FilePart[]> {
  const start = strFromU8(bytes.subarray(0, 300), true);
  const within = async (files: readonly NamedBytes[]) => (await Promise.all(files.map((file) => partsOf({ ...file, name: `${name}/${file.name}` }, depth + 1)))).flat();
  const [type] = pictureTypes.find(([, begins]) => begins.test(start)) ?? [];
  if (type) return [{ name, picture: new Blob([bytes.slice()], { type }) }];
  if (start.startsWith(pdf)) return readPdf({ name, bytes });
  const packed = depth < deepest ? unpack(bytes, start) : null;
  if (packed instanceof Uint8Array) return partsOf({ name, bytes: packed }, depth + 1);
  if (packed) {
    const words = readAllOfficeText(bytes);
    // Behind a chart on a slide may lie the whole table.
    return words ? [{ name, text: words }, ...(await within(packed.filter((file) => isPicture(file.bytes) || /\/embeddings\//.test(file.name))))] : within(packed);
  }
  if (bytes.includes(0)) return [{ name }];
  const text = strFromU8(bytes);
  return [{ name, text, isPlain: true }, ...(await within(filesInText(text)))];
}

function isPicture(bytes: Uint8Array): boolean {
  const start = strFromU8(bytes.subarray(0, 20), true);
  return pictureTypes.some(([, begins]) => begins.test(start));
}

/** Null for what is no archive, or none that can be opened here; of "week.tar.gz", only its shell is taken off. */
function unpack(bytes: Uint8Array, start: string): NamedBytes[] | Uint8Array | null {
  try {
    if (start.startsWith(zip)) return unzip(bytes);
    if (start.startsWith("ustar", 257)) return unpackTar(bytes);
    const size = new DataView(bytes.buffer, bytes.byteOffset).getUint32(bytes.length - 4, true);
    return start.startsWith(gzip) && size < largestUnpacked ? gunzipSync(bytes) : null;
  } catch {
    return null;
  }
}

function unzip(bytes: Uint8Array): NamedBytes[] {
  let room = largestUnpacked;
  const left: NamedBytes[] = [];
  const files = unzipSync(bytes, {
    filter({ name, originalSize }) {
      if ((room -= originalSize) >= 0) return true;
      // It still counts, as one that nobody has read.
      left.push({ name, bytes: new Uint8Array(1) });
      return false;
    },
  });
  return [...Object.entries(files).flatMap(([name, content]) => (name.endsWith("/") ? [] : { name, bytes: content })), ...left];
}

/** A scanned paper is a picture in there, as it came from the scanner. */
async function readPdf({ name, bytes }: NamedBytes): Promise<FilePart[]> {
  const dataUrl = await toDataUrl(new Blob([bytes.slice()], { type: "application/pdf" }));
  const text = (await getShellBridge()?.extractPdfText?.({ dataUrl }).catch(() => null))?.text ?? "";
  const letters = strFromU8(bytes, true);
  const scans = Array.from(letters.matchAll(/stream\r?\n(?=\xFF\xD8\xFF)/g), ({ 0: { length }, index }) => bytes.slice(index + length, letters.indexOf("endstream", index + length)));
  const pictures = scans.map((scan, place) => ({ name: `${name}, picture ${place + 1}`, picture: new Blob([scan], { type: "image/jpeg" }) }));
  return [...(text || pictures.length === 0 ? [{ name, ...(text && { text }) }] : []), ...pictures];
}

function filesInText(text: string): NamedBytes[] {
  return Array.from(text.matchAll(packedInText), ([packed]) => packed).flatMap((packed, place) => {
    const opened = bytesIn(packed);
    return opened && (isPicture(opened) || packedStarts.some((begin) => strFromU8(opened.subarray(0, 4), true).startsWith(begin))) ? { name: `file ${place + 1} in its text`, bytes: opened } : [];
  });
}

function bytesIn(base64: string): Uint8Array | null {
  try {
    return Uint8Array.from(atob(base64.replace(/\s+/g, "")), (sign) => sign.charCodeAt(0));
  } catch {
    return null;
  }
}
