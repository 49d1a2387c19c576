/*
 * Fetches one web document over Node's own http and https clients and follows redirects itself, so
 * that each new address passes the same check as the first. `send` repeats that check on the
 * addresses a name resolves to, just before connecting. The final answer is unpacked, cut to a
 * fixed size and decoded with the charset found in its header or its first bytes. A refusal, a
 * failed connection or too many redirects reject the promise.
 */
import { lookup } from "node:dns";
import { request as requestHttp, type IncomingMessage } from "node:http";
import { request as requestHttps } from "node:https";
import { isIPv6, type LookupFunction } from "node:net";
import type { Readable } from "node:stream";
import { createBrotliDecompress, createGunzip, createInflate } from "node:zlib";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { hostOf } from "#common/net/address.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import { decodeText } from "#common/text/decode-text.ts";

export interface FetchedDocument {
  /** After all redirects. */
  url: string;
  status: number;
  contentType: string;
  /** The site's guard has answered in its place. */
  isGuarded: boolean;
  /** Cut where it is longer than anybody reads. */
  text: string;
}

const limitMs = 12_000;
/**
 * Counted after unpacking, so a small packed body can't grow without limit in memory.
 */
const mostBytes = 3_000_000;
/**
 * The loop counts from 0 to 8, which makes nine requests: the first one and eight redirects.
 */
const mostRedirects = 8;
/**
 * The encodings offered here must match the cases in `unpacked`; a body in any other would be read
 * as it came.
 */
const headers = {
  "user-agent": "Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/141.0.0.0 Safari/537.36",
  accept: "text/html,application/xhtml+xml,text/plain;q=0.9,*/*;q=0.5",
  "accept-language": "en-US,en;q=0.8",
  "accept-encoding": "gzip, deflate, br",
};

export interface FetchOptions {
  /** Nothing on this computer, nor in its network: for whoever isn't at it. */
  isPublicOnly?: boolean;
}

/** Loads a page's own text as a browser would ask for it, without cookies. Rejects with a reason for the model. */
export async function fetchDocument(address: string, { isPublicOnly = false }: FetchOptions = {}): Promise<FetchedDocument> {
  // Gives the reason against an address, or null. It serves both the addresses in the loop and
  // those a name resolves to, which is why it takes a full address.
  const refusalOf = (place: string) => {
    const isLocal = isPublicOnly && isPrivateHost(hostOf(new URL(place)));
    return isLocal ? "This page is in the computer's own network. From another device, only public pages are read." : checkNavigationBlocklist(place);
  };
  // One signal for all hops, so redirects share the 12 seconds instead of starting them anew.
  const signal = AbortSignal.timeout(limitMs);
  let url = new URL(address);
  for (let redirects = 0; redirects <= mostRedirects; redirects += 1) {
    // Tested on each round, since a redirect can also lead to another scheme such as "file:".
    const refusal = /^https?:/.test(url.href) ? refusalOf(url.href) : "This is no web address.";
    if (refusal) throw new Error(refusal);
    const answer = await send(url, signal, refusalOf);
    const { statusCode: status = 0, headers: { location, "content-type": contentType = "" } } = answer;
    // A 3xx answer without a usable location, such as a 304, is read like any other document.
    if (status >= 300 && status < 400 && location && URL.canParse(location, url.href)) {
      // The body of a redirect is never read, and unread it would keep its connection open.
      answer.destroy();
      url = new URL(location, url);
      continue;
    }
    const bytes = await readStart(answer);
    const isGuarded = answer.headers["cf-mitigated"] === "challenge" || "x-datadome" in answer.headers;
    return { url: url.href, status, contentType, isGuarded, text: decodeText(bytes, { charset: charsetOf(bytes, contentType), isBeginning: true }) };
  }
  throw new Error(`${new URL(address).host} redirects without end.`);
}

type RefusalOf = (address: string) => string | null;

/**
 * Resolves once the headers are there, whatever the status; the body is still to be read.
 */
function send(url: URL, signal: AbortSignal, refusalOf: RefusalOf): Promise<IncomingMessage> {
  const request = url.protocol === "https:" ? requestHttps : requestHttp;
  return new Promise((resolve, reject) => {
    // No kept connection: it would go past the look-up's check.
    const outgoing = request(url, { headers, signal, agent: false, lookup: lookupAllowed(url, refusalOf) }, resolve);
    // An abort gets a readable reason. Other errors, including a refusal from the look-up, keep
    // their own text.
    outgoing.on("error", (error) => reject(signal.aborted ? new Error(`${url.host} does not answer in time.`) : error));
    outgoing.end();
  });
}

/** A name may lead to an address that is blocked itself. */
function lookupAllowed({ protocol, port }: URL, refusalOf: RefusalOf): LookupFunction {
  return (name, options, callback) => {
    lookup(name, options, (error, found, family) => {
      // Node asks for one address or for a list, depending on the options; after a failed look-up
      // there is none.
      const addresses = typeof found === "string" ? [found] : (found ?? []).map(({ address }) => address);
      const refusal = addresses
        .map((address) => refusalOf(`${protocol}//${isIPv6(address) ? `[${address}]` : address}${port && `:${port}`}/`))
        .find(Boolean);
      // One refused address is enough to refuse the name, even if others would pass.
      callback(error ?? (refusal ? new Error(refusal) : null), found, family);
    });
  };
}

async function readStart(answer: IncomingMessage): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let length = 0;
  const body = unpacked(answer);
  // `pipe` doesn't hand on errors: without this line, a connection that breaks would leave the
  // loop waiting for an unpacker that never ends.
  answer.on("error", (error) => body.destroy(error));
  for await (const piece of body) {
    pieces.push(piece as Buffer);
    length += (piece as Buffer).length;
    if (length >= mostBytes) break;
  }
  // Leaving the loop ends the unpacker but not the answer behind it, so the connection is closed
  // here.
  answer.destroy();
  // The last piece may reach beyond the limit.
  return Buffer.concat(pieces).subarray(0, mostBytes);
}

function unpacked(answer: IncomingMessage): Readable {
  switch (answer.headers["content-encoding"]) {
    case "gzip": return answer.pipe(createGunzip());
    case "deflate": return answer.pipe(createInflate());
    case "br": return answer.pipe(createBrotliDecompress());
    default: return answer;
  }
}

function charsetOf(bytes: Buffer, contentType: string): string | undefined {
  // Latin-1 turns each byte into one character, so a meta tag can be found before the real charset
  // is known. The header's charset goes first.
  const start = bytes.subarray(0, 2048).toString("latin1");
  return /charset=["']?([\w-]+)/i.exec(contentType)?.[1] ?? /<meta[^>]{0,200}charset=["']?([\w-]+)/i.exec(start)?.[1];
}
