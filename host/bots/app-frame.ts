import type { IncomingMessage, ServerResponse } from "node:http";
import { appFramePage, appFramePolicy, appFrameSandbox } from "#common/bots/app-frame.ts";

const headers = {
  "content-type": "text/html; charset=utf-8",
  "content-security-policy": `${appFramePolicy}; frame-ancestors 'self'; sandbox ${appFrameSandbox}`,
  // The policy doesn't stop calls by WebRTC, names that are looked up ahead, and a page that goes elsewhere with what it knows.
  "connection-allowlist": "()",
  "referrer-policy": "no-referrer",
  "cache-control": "no-cache",
};

/** Sends the page in which a bot's app runs. It is empty: the studio gives it the app by message. */
export async function sendAppFrame(_request: IncomingMessage, response: ServerResponse): Promise<void> {
  response.writeHead(200, headers).end(appFramePage());
}
