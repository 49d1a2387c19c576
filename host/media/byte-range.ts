/** The first and last byte that a player asks for, of a file that isn't empty. */
export interface ByteRange {
  start: number;
  end: number;
}

/** Null where the whole file is to be sent, "outside" where the file ends before the range begins. */
export function readByteRange(header: string | undefined, size: number): ByteRange | "outside" | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? "") ?? [];
  if (first === undefined || last === undefined || (!first && !last)) return null;
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  if (start >= size) return "outside";
  return end < start ? null : { start, end };
}
