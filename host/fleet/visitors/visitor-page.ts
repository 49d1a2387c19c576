/*
 * Decides whether a request is for the visitors' chat, and builds that page. The page is a bare
 * shell: its script reads title and bot from attributes filled from the query.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { escapeHtml } from "#common/text/escape-html.ts";

/** Another website shows it in a frame: the studio itself may stand in none. */
export function isForVisitors({ url = "", headers }: IncomingMessage): boolean {
  const asked = new URL(url, "http://door").searchParams;
  return asked.get("role") === "visitor" || asked.get("widget") === "true" || headers["sec-fetch-dest"] === "iframe";
}

/**
 * Scripts and connections are limited to the door itself, while any site may frame the page.
 */
const policy = "default-src 'none'; script-src 'self'; connect-src 'self'; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'; frame-ancestors *";

/** A page with nothing but the chat. */
export function sendVisitorPage({ url = "" }: IncomingMessage, response: ServerResponse): void {
  const asked = new URL(url, "http://door").searchParams;
  // Cut before escaping, so that no escaped character is split. An empty value leaves the
  // attribute out.
  const setting = (name: string, value: string | null) => (value ? ` ${name}="${escapeHtml(value.slice(0, 100))}"` : "");
  const title = asked.get("owner") || "Assistant";
  response.setHeader("content-security-policy", policy);
  response.writeHead(200, { "content-type": "text/html; charset=utf-8", "cache-control": "no-cache" }).end(`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title.slice(0, 100))}</title>
<body><script src="/vyra-embed.js" data-fills-page data-endpoint="/"${setting("data-title", title)}${setting("data-bot-id", asked.get("bot"))}></script>
`);
}
