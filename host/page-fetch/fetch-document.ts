import { lookup } from "node:dns";
import { request as requestHttp, type IncomingMessage } from "node:http";
import { request as requestHttps } from "node:https";
import { isIPv6, type LookupFunction } from "node:net";
import type { Readable } from "node:stream";
import { createBrotliDecompress, createGunzip, createInflate } from "node:zlib";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { decodeText } from "../media/decode-text.ts";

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
const mostBytes = 3_000_000;
const mostRedirects = 8;
const headers = {
  "user-agent": "Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/141.0.0.0 Safari/537.36",
  accept: "text/html,application/xhtml+xml,text/plain;q=0.9,*/*;q=0.5",
  "accept-language": "en-US,en;q=0.8",
  "accept-encoding": "gzip, deflate, br",
};

/** Loads a page's own text as a browser would ask for it, without cookies. Rejects with a reason for the model. */
export async function fetchDocument(address: string): Promise<FetchedDocument> {
  const signal = AbortSignal.timeout(limitMs);
  let url = new URL(address);
  for (let redirects = 0; redirects <= mostRedirects; redirects += 1) {
    refuseBlocked(url.href);
    const answer = await send(url, signal);
    const { statusCode: status = 0, headers: { location, "content-type": contentType = "" } } = answer;
    if (status >= 300 && status < 400 && location && URL.canParse(location, url.href)) {
      answer.destroy();
      url = new URL(location, url);
      continue;
    }
    const bytes = await readStart(answer);
    const isGuarded = answer.headers["cf-mitigated"] === "challenge" || "x-datadome" in answer.headers;
    return { url: url.href, status, contentType, isGuarded, text: decodeText(bytes, charsetOf(bytes, contentType)) };
  }
  throw new Error(`${new URL(address).host} redirects without end.`);
}

function refuseBlocked(address: string): void {
  const refusal = checkNavigationBlocklist(address);
  if (refusal) throw new Error(refusal);
  if (!/^https?:/.test(address)) throw new Error("This is no web address.");
}

function send(url: URL, signal: AbortSignal): Promise<IncomingMessage> {
  const request = url.protocol === "https:" ? requestHttps : requestHttp;
  return new Promise((resolve, reject) => {
    // No kept connection: it would go past the look-up's check.
    const outgoing = request(url, { headers, signal, agent: false, lookup: lookupAllowed(url) }, resolve);
    outgoing.on("error", (error) => reject(signal.aborted ? new Error(`${url.host} does not answer in time.`) : error));
    outgoing.end();
  });
}

/** A name may lead to an address that is blocked itself. */
function lookupAllowed({ protocol, port }: URL): LookupFunction {
  return (name, options, callback) => {
    lookup(name, options, (error, found, family) => {
      const addresses = typeof found === "string" ? [found] : (found ?? []).map(({ address }) => address);
      const refusal = addresses
        .map((address) => checkNavigationBlocklist(`${protocol}//${isIPv6(address) ? `[${address}]` : address}${port && `:${port}`}/`))
        .find(Boolean);
      callback(error ?? (refusal ? new Error(refusal) : null), found, family);
    });
  };
}

async function readStart(answer: IncomingMessage): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let length = 0;
  const body = unpacked(answer);
  answer.on("error", (error) => body.destroy(error));
  for await (const piece of body) {
    pieces.push(piece as Buffer);
    length += (piece as Buffer).length;
    if (length >= mostBytes) break;
  }
  answer.destroy();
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

function charsetOf(bytes: Buffer, contentType: string): string {
  const start = bytes.subarray(0, 2048).toString("latin1");
  return /charset=["']?([\w-]+)/i.exec(contentType)?.[1] ?? /<meta[^>]{0,200}charset=["']?([\w-]+)/i.exec(start)?.[1] ?? "utf-8";
}
