import { setTimeout as sleep } from "node:timers/promises";
import type { DevToolsSession } from "../browser/page-session.ts";

const emptyPage = "data:text/html,";
const patienceMs = 10_000;
/** The browser gives a page half a second to end by itself, then it ends its process. */
const endMs = 800;

/** Only a document without a site gets a process of its own, and so needn't wait for the page to stand still. */
export async function dropPage(session: DevToolsSession): Promise<void> {
  let stopListening = () => {};
  const isGone = new Promise<void>((resolve) => {
    stopListening = session.on("Page.frameNavigated", ({ frame }) => {
      // The page may have gone where it was taken after all.
      if (!frame.parentId && frame.url === emptyPage) resolve();
    });
  });
  session.send("Page.navigate", { url: emptyPage }).catch(() => {});
  await Promise.race([isGone, sleep(patienceMs, undefined, { ref: false })]);
  stopListening();
  await sleep(endMs);
}
