import { lookup } from "node:dns";
import { request as requestHttp, type IncomingMessage, type OutgoingHttpHeaders, type ServerResponse } from "node:http";
import { request as requestHttps } from "node:https";
import type { LookupFunction } from "node:net";
import { buffer } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { z } from "zod";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { outOfReachStatus, outsideHeader, readOutsideHeader, writeOutsideHeader, type OutsideCall } from "#common/net/outside-call.ts";
import { isLoopbackHost, isMetadataHost, isPrivateHost } from "#common/net/private-address.ts";

const redirectStatuses = new Set([301, 302, 303, 307, 308]);
const mostRedirects = 10;
/** Taken over from the page's own call, and all that a redirect to another origin still gets. */
const harmlessHeaders = new Set(["accept", "accept-encoding", "accept-language", "content-type", "range", "user-agent"]);
/** These speak of one connection, not of the call. */
const connectionHeaders = new Set([
  "connection", "content-length", "expect", "host", "keep-alive", "te", "trailer", "transfer-encoding", "upgrade",
]);

const outsideCallSchema: z.ZodType<OutsideCall> = z.object({
  address: z.string(),
  method: z.string(),
  headers: z.record(z.string(), z.string()),
  isOwnersAddress: z.boolean(),
});

interface Call {
  address: URL;
  method: string;
  headers: OutgoingHttpHeaders;
  body: Buffer;
  /** The owner gave the address, so it may lie on this machine or in the local network. */
  isOwners: boolean;
  /** What it holds is for its first origin alone. */
  staysThere?: boolean;
}

/** A reason in words for the owner. */
export class Refusal extends Error {}

/** Makes a call to an outside service for the page. Nothing of it is logged: addresses and headers hold keys. */
export async function handleOutsideFetch(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const wanted = outsideCallSchema.safeParse(readOutsideHeader(request.headers[outsideHeader])).data;
  const address = wanted && parseWebAddress(wanted.address);
  if (!address) return fail(response, 400, "This is no web address.");
  const pageLeft = new AbortController();
  response.on("close", () => pageLeft.abort());
  try {
    const call: Call = {
      address,
      method: wanted.method.toUpperCase(),
      headers: {
        ...filterHeaders(request.headers, (name) => harmlessHeaders.has(name)),
        ...filterHeaders(wanted.headers, (name) => !connectionHeaders.has(name)),
      },
      body: await buffer(request),
      isOwners: wanted.isOwnersAddress,
    };
    const answer = await callWithRedirects(call, request.socket.localPort, pageLeft.signal);
    await passOn(answer, response);
  } catch (error) {
    if (response.headersSent) response.destroy();
    else if (error instanceof Refusal) fail(response, 502, error.message);
    else fail(response, outOfReachStatus, describeFailure(address, error));
  }
}

/** Reads an address that anybody may have written: never in the local network, nor by a redirect or a name that leads there. */
export function readPublicAddress(address: URL, headers: OutgoingHttpHeaders, signal: AbortSignal): Promise<IncomingMessage> {
  return callWithRedirects({ address, method: "GET", headers, body: Buffer.alloc(0), isOwners: false }, undefined, signal);
}

/** Calls a service that anybody may have named. Nobody but its own origin gets anything of the call. */
export function callPublicAddress(call: Omit<Call, "isOwners">, signal: AbortSignal): Promise<IncomingMessage> {
  return callWithRedirects({ ...call, isOwners: false, staysThere: true }, undefined, signal);
}

async function callWithRedirects(first: Call, ownPort: number | undefined, signal: AbortSignal): Promise<IncomingMessage> {
  let call = first;
  for (let redirects = 0; redirects <= mostRedirects; redirects += 1) {
    const refusal = refusalOf(call, ownPort);
    if (refusal) throw new Refusal(refusal);
    const answer = await send(call, signal);
    const next = redirected(call, answer);
    if (!next) return answer;
    answer.destroy();
    if (call.staysThere && next.address.origin !== call.address.origin) throw new Refusal(`${call.address.host} sends the call on to ${next.address.host}. Nothing was sent there.`);
    call = next;
  }
  throw new Refusal(`${first.address.host} redirects without end.`);
}

function refusalOf({ address, isOwners }: Call, ownPort: number | undefined): string | null {
  const host = hostOf(address);
  // The blocklist keeps pages and agents away from model servers. The owner's own calls go there on purpose.
  if (!isOwners || isMetadataHost(host)) {
    const reason = checkNavigationBlocklist(address.href);
    if (reason) return reason;
  }
  if (!isOwners && isPrivateHost(host)) return localNetworkRefusal(host);
  const isStudio = isLoopbackHost(host) && address.port === String(ownPort);
  return isStudio ? "The studio does not call itself." : null;
}

function localNetworkRefusal(host: string): string {
  return `${host} lies in the local network. Only addresses from the settings may be called there.`;
}

function send({ address, method, headers, body, isOwners }: Call, signal: AbortSignal): Promise<IncomingMessage> {
  const request = address.protocol === "https:" ? requestHttps : requestHttp;
  return new Promise((resolve, reject) => {
    // No kept connection: it could have been made without the look-up's check, or be closed by the service just now.
    const options = { method, headers, signal, agent: false, lookup: isOwners ? undefined : lookupPublic } as const;
    const outgoing = request(address, options, resolve);
    outgoing.on("error", reject);
    // An answer that would switch to another protocol ends the connection without an error.
    outgoing.on("close", () => reject(new Error("closed")));
    // Node tells the length by itself, but not of what a DELETE sends.
    if (body.length) outgoing.setHeader("content-length", body.length);
    outgoing.end(body.length ? body : undefined);
  });
}

/** Refuses public names that lead into the local network. */
const lookupPublic: LookupFunction = (name, options, callback) => {
  lookup(name, options, (error, found, family) => {
    const addresses = typeof found === "string" ? [found] : (found ?? []).map(({ address }) => address);
    callback(error ?? (addresses.some(isPrivateHost) ? new Refusal(localNetworkRefusal(name)) : null), found, family);
  });
};

/** The call that a redirect asks for, or null when this is the answer. */
function redirected(call: Call, { statusCode = 0, headers: { location } }: IncomingMessage): Call | null {
  if (!redirectStatuses.has(statusCode) || !location || !URL.canParse(location, call.address.href)) return null;
  const address = new URL(location, call.address);
  const isSameOrigin = address.origin === call.address.origin;
  const next = {
    ...call,
    address,
    isOwners: call.isOwners && isSameOrigin,
    headers: isSameOrigin ? call.headers : filterHeaders(call.headers, (name) => harmlessHeaders.has(name)),
  };
  const becomesGet = statusCode === 303 ? call.method !== "HEAD" : statusCode < 303 && call.method === "POST";
  if (!becomesGet) return next;
  return { ...next, method: "GET", body: Buffer.alloc(0), headers: filterHeaders(next.headers, (name) => name !== "content-type") };
}

async function passOn(answer: IncomingMessage, response: ServerResponse): Promise<void> {
  const { statusCode = 0, statusMessage: statusText = "" } = answer;
  const { "content-encoding": encoding, "set-cookie": _cookies, ...others } = answer.headers;
  const headers = filterHeaders(others, (name) => !connectionHeaders.has(name)) as Record<string, string>;
  response.setHeader(outsideHeader, writeOutsideHeader({ status: statusCode, statusText, headers }));
  response.setHeader("cache-control", "no-store");
  // The browser unpacks the body on its way into the page.
  if (encoding) response.setHeader("content-encoding", encoding);
  response.flushHeaders();
  await pipeline(answer, response);
}

function fail(response: ServerResponse, status: number, reason: string): void {
  response.writeHead(status, { "content-type": "text/plain; charset=utf-8" }).end(reason);
}

export function describeFailure({ host }: URL, error: unknown): string {
  const { code } = error as NodeJS.ErrnoException;
  return `${host} can't be reached${code ? ` (${code})` : ""}. Check the address and the connection.`;
}

function filterHeaders(headers: OutgoingHttpHeaders, isWanted: (name: string) => boolean): OutgoingHttpHeaders {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => isWanted(name.toLowerCase())));
}
