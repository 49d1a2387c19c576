/*
 * Streams a package to `path` and hashes the same pieces on the way, so the finished file needn't
 * be read again. It resolves only if the hash equals the release's digest.
 */
import { createHash } from "node:crypto";
import { open } from "node:fs/promises";
import type { ReleasedPackage } from "./llama-cpp-releases.ts";

/**
 * Limits the gap between pieces, not the whole download, so a slow connection may take as long as
 * it needs.
 */
const longestSilenceMs = 60_000;

/** Stores a package, and rejects unless it is the one that its release lists. */
export async function downloadChecked(
  { name, digest, browser_download_url: address }: ReleasedPackage, path: string, onBytes: (count: number) => void,
): Promise<void> {
  // Refused before the file is opened or anything is fetched.
  if (!digest?.startsWith("sha256:")) throw new Error(`The release lists no digest for ${name}, so it can't be checked.`);
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), longestSilenceMs);
  const hash = createHash("sha256");
  const file = await open(path, "w");
  try {
    const { ok, status, body } = await fetch(address, { signal: silence.signal });
    if (!ok || !body) throw new Error(`status ${status}`);
    for await (const piece of body) {
      // Each piece starts the minute anew.
      timer.refresh();
      hash.update(piece);
      // Writes on an open handle continue where the last one ended. Awaiting them keeps the pieces
      // in order.
      await file.writeFile(piece);
      onBytes(piece.length);
    }
  } catch (cause) {
    throw new Error(`The download of ${name} broke off. Check the connection and the free disk space, then try again.`, { cause });
  } finally {
    // Runs after a failure too, so no timer or open file is left behind.
    clearTimeout(timer);
    await file.close();
  }
  if (`sha256:${hash.digest("hex")}` === digest.toLowerCase()) return;
  throw new Error(`${name} isn't the file that its release lists, so it was not installed.`);
}
