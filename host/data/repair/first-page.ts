const beginning = Buffer.from("SQLite format 3\0");

/** Each run of the studio counts one on. Null where the page isn't whole. */
export function runNumberOf(firstPage: Buffer | undefined): number | null {
  if (!firstPage?.subarray(0, beginning.length).equals(beginning)) return null;
  const number = firstPage.readUInt32BE(24);
  // The library writes it a second time, further on.
  return number > 0 && number === firstPage.readUInt32BE(92) ? number : null;
}
