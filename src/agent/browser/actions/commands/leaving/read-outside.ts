import { runToRead } from "../run-to-read.ts";

/** Of a long output, the host leaves out the middle. */
const atOnce = 22_500;
const mostPieces = 40;

/** A file that the studio may not open by itself, as a command prints it. Null for one that is too large for that. */
export async function readOutside(path: string, cwd: string): Promise<Uint8Array | null> {
  if (!/^[\w./ ~@%+,-]+$/.test(path)) return null;
  const size = Number((await runToRead(`wc -c < "${path}"`, cwd))?.stdout);
  const count = Math.ceil(size / atOnce);
  if (!(count > 0 && count <= mostPieces)) return null;
  const pieces = await Promise.all(Array.from({ length: count }, async (_, place) => (await runToRead(`tail -c +${place * atOnce + 1} "${path}" | head -c ${atOnce} | base64`, cwd))?.stdout ?? ""));
  const bytes = pieces.flatMap((piece) => [...atob(piece.replace(/\s+/g, ""))].map((sign) => sign.charCodeAt(0)));
  return bytes.length === size ? Uint8Array.from(bytes) : null;
}
