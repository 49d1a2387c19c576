import { withProtocol } from "#settings/provider-address.ts";

/** Where a server shows a route of the app, which may lie below an address of its own. */
export function addressOfRoute(server: string, route: string): string {
  return withPath(server, openablePart(route));
}

/** The same page of the same app, on another server. */
export function movedTo(server: string, page: string): string {
  const address = URL.parse(page);
  return address ? new URL(`${address.pathname}${address.search}${address.hash}`, server).href : server;
}

/** What the owner typed: a path of the app, or an address, which may be no more than ":5173". */
export function readLiveAddress(typed: string, server: string): string {
  const text = typed.trim();
  const isAddress = /^(?:[\w.-]*:|(?:localhost|127\.0\.0\.1)(?:\/|$)|www\.)/i.test(text);
  if (server && !isAddress) return withPath(server, text);
  // Apps that are still being built have no certificate, wherever they run.
  return URL.parse(/^[\w.-]+:\d/.test(text) ? `http://${text}` : withProtocol(text))?.href ?? "";
}

function withPath(server: string, path: string): string {
  return new URL(path.replace(/^\/+/, ""), server.replace(/\/*$/, "/")).href;
}

/** Of "/clients/[id]" only the list can be opened: which client is meant, nobody has said. */
function openablePart(route: string): string {
  const segments = route.split("/");
  const end = segments.findIndex((segment) => /^[[:*]/.test(segment));
  return (end < 0 ? segments : segments.slice(0, end)).join("/");
}
