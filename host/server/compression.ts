import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";

export type Coding = "br" | "gzip";

/** Beyond this, brotli takes several times as long for a tenth less, and the page waits for it after each start of the host. */
const quality = { params: { [constants.BROTLI_PARAM_QUALITY]: 2 } };

/** The best way to compress that a browser says it understands. It names brotli only where nobody can read along. */
export function chooseCoding(acceptEncoding = ""): Coding | null {
  const accepted = acceptEncoding.toLowerCase().split(",")
    .filter((entry) => !/;\s*q=0(\.0*)?\s*$/.test(entry))
    .map((entry) => entry.split(";")[0]?.trim());
  return (["br", "gzip"] as const).find((coding) => accepted.includes(coding)) ?? null;
}

export function compress(content: Buffer, coding: Coding): Promise<Buffer> {
  return coding === "br" ? promisify(brotliCompress)(content, quality) : promisify(gzip)(content);
}
