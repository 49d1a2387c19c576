/*
 * Fetches an address on the web and hands back the open response, with its body still to be read.
 * When sound is wanted and the answer is an HTML page, the page's beginning is searched for the
 * first address of a sound file, and that is fetched with the same headers and signal.
 */
import type { IncomingMessage, OutgoingHttpHeaders } from "node:http";
import { parseWebAddress } from "#common/net/address.ts";
import { readPublicAddress, Refusal } from "../server/outside-fetch.ts";

const mostPageBytes = 4 * 1024 * 1024;
const audioAddress = /https:(?:\\?\/|\\u002f){2}[^\s"'<>]+?\.(?:mp3|wav|ogg|m4a)\b/i;

/** Opens media on the web. Of a page about a voice it gives the sound that the page plays. */
export async function openWebMedia(
  place: string,
  isAudio: boolean,
  headers: OutgoingHttpHeaders,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  const address = parseWebAddress(place);
  if (!address) throw new Refusal("This is no web address.");
  const answer = await readPublicAddress(address, headers, signal);
  if (!isAudio || !answer.headers["content-type"]?.startsWith("text/html")) return answer;
  const [written] = audioAddress.exec(await beginningOf(answer)) ?? [];
  if (!written) throw new Refusal(`${address.host} has no sound there.`);
  return readPublicAddress(new URL(written.replace(/\\u002f|\\\//gi, "/")), headers, signal);
}

async function beginningOf(page: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of page as AsyncIterable<Buffer>) {
    pieces.push(piece);
    size += piece.length;
    // Leaving the loop destroys the stream, so the rest of a long page isn't read. The piece that
    // crosses the limit is kept.
    if (size > mostPageBytes) break;
  }
  return Buffer.concat(pieces).toString("utf8");
}
