/*
 * Loads the beginning of a text file for a component. For each address the effect starts
 * readBeginning and stores the outcome together with that address; the hook hands it out only
 * while the address is still the current one, so the text of one file never appears under another.
 * A change of address aborts the read under way, and an aborted read isn't stored as a failure.
 */
import { useEffect, useState } from "react";
import { decodeText } from "#common/text/decode-text.ts";

export interface FileBeginning {
  text: string;
  isWhole: boolean;
}

/**
 * Looked at between pieces, so the last piece may carry the total somewhat over it.
 */
const mostBytes = 1_000_000;

/** The beginning of a text file; null while it loads, or has no address yet. */
export function useFileText(address: string | null): FileBeginning | "failed" | null {
  const [loaded, setLoaded] = useState<{ address: string | null; file: FileBeginning | "failed" } | null>(null);
  useEffect(() => {
    if (address === null) return;
    const left = new AbortController();
    readBeginning(address, left.signal).then(
      (file) => setLoaded({ address, file }),
      () => left.signal.aborted || setLoaded({ address, file: "failed" }),
    );
    return () => left.abort();
  }, [address]);
  return loaded?.address === address ? loaded.file : null;
}

/** Reads a text as far as a preview needs it, however large the file is. */
async function readBeginning(address: string, signal: AbortSignal): Promise<FileBeginning> {
  const answer = await fetch(address, { signal });
  if (!answer.ok || !answer.body) throw new Error(`The file can't be read (status ${answer.status}).`);
  const reader = answer.body.getReader();
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  let isWhole = false;
  while (!isWhole && size < mostBytes) {
    const { done, value } = await reader.read();
    isWhole = done;
    if (value) pieces.push(value);
    size += value?.length ?? 0;
  }
  // Stops the download of the rest; after a stream that was read to its end this does nothing.
  await reader.cancel();
  const bytes = new Uint8Array(await new Blob(pieces).arrayBuffer());
  // The cut can fall inside a character of several bytes, such as the two of "é" in UTF-8, so
  // decodeText is told when the bytes are only a beginning.
  return { text: decodeText(bytes, { isBeginning: !isWhole }), isWhole };
}
