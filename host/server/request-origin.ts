import type { IncomingMessage } from "node:http";

/** The studio lives at one address, so that what the browser stores for it is never split over two. */
export const homeHost = "127.0.0.1";
const ownHosts = [homeHost, "localhost", "[::1]"];

/**
 * Whether another page sent this request. Any page in the owner's browser can reach this port, and pages of
 * other loopback ports even get the cookie sent along.
 */
export function isForeignRequest(request: IncomingMessage): boolean {
  const { host, origin } = request.headers;
  if (!host || !isOwnHost(host, request.socket.localPort)) return true;
  // Browsers name a path. Proxies are sent whole addresses, or only a star.
  if (!request.url?.startsWith("/")) return true;
  if (origin !== undefined) return origin !== `http://${host}`;
  return isFromOtherSite(request) && request.headers["sec-fetch-dest"] !== "document";
}

/**
 * Whether a program sent this request, and no page. Through a tunnel of the owner's it comes to another port than it names;
 * a page that makes its own name lead here can't name one of these hosts.
 */
export function isFromProgram({ headers: { host = "", origin, "sec-fetch-site": site }, url = "" }: IncomingMessage): boolean {
  return url.startsWith("/") && origin === undefined && site === undefined && ownHosts.includes(host.replace(/:\d+$/, ""));
}

/** Whether a link on another page led here. The browser then keeps the cookie back. */
export function isFromOtherSite(request: IncomingMessage): boolean {
  const sender = request.headers["sec-fetch-site"];
  return sender === "cross-site" || sender === "same-site";
}

function isOwnHost(host: string, port: number | undefined): boolean {
  return ownHosts.some((name) => host === new URL(`http://${name}:${port}`).host);
}
