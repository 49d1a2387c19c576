/*
 * Loads a picture through the page's main frame, reads the browser's stream piece by piece and
 * joins the pieces into one data address. Failure and delay both end in an empty string, so
 * callers need no error handling.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { DevToolsSession } from "../browser/page-session.ts";

const longestMs = 1000;
const longestPicture = 4_000_000;

/** A picture that the page shows, from the browser's cache, as a data address: pages may not read those of other sites. "" where there is none in time. */
export function readLoadedPicture(session: DevToolsSession, url: string): Promise<string> {
  return Promise.race([read(session, url).catch(() => ""), sleep(longestMs, "", { ref: false })]);
}

async function read(session: DevToolsSession, url: string): Promise<string> {
  const { frameTree } = await session.send("Page.getFrameTree");
  const { resource } = await session.send("Network.loadNetworkResource", { frameId: frameTree.frame.id, url, options: { disableCache: false, includeCredentials: true } });
  const { stream: handle, headers = {} } = resource;
  if (!resource.success || !handle) return "";
  const pieces: Buffer[] = [];
  try {
    // The length grows after each round by the piece just read, so the limit is checked between
    // pieces and the last one may go beyond it.
    for (let isOver = false, length = 0; !isOver && length < longestPicture; length += pieces.at(-1)?.length ?? 0) {
      const { data, eof, base64Encoded } = await session.send("IO.read", { handle });
      pieces.push(Buffer.from(data, base64Encoded ? "base64" : "utf8"));
      isOver = eof;
    }
  } finally {
    // Frees the browser's stream also when a read has failed; nobody waits for the answer.
    session.send("IO.close", { handle }).catch(() => {});
  }
  // Header names may come in any case. Parameters are cut off below: "image/png; q=1" leaves
  // "image/png".
  const [, type = ""] = Object.entries(headers).find(([name]) => name.toLowerCase() === "content-type") ?? [];
  return `data:${String(type).split(";")[0]};base64,${Buffer.concat(pieces).toString("base64")}`;
}
