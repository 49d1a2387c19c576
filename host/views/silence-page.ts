import { setTimeout as sleep } from "node:timers/promises";
import type { DevToolsSession } from "../browser/page-session.ts";

const patienceMs = 500;
/** The browser gives a page half a second to end by itself, then it ends its process. */
const endMs = 800;

/** Runs in the page. The exception ends loops that ask again and again. */
const silence = `(() => {
  const own = [alert, confirm, prompt];
  alert = confirm = prompt = () => { throw new Error("This page is being left."); };
  return () => { [alert, confirm, prompt] = own; };
})()`;

/**
 * Keeps a page from opening dialogs. One that comes just before the next document can't be answered any more, and the
 * next document never comes. Gives what lets the page speak again, or null for a page that is too busy asking.
 */
export async function silencePage(session: DevToolsSession): Promise<(() => void) | null> {
  const silenced = session.send("Runtime.evaluate", { expression: silence, silent: true }).catch(() => undefined);
  const objectId = (await Promise.race([silenced, sleep(patienceMs)]))?.result.objectId;
  if (!objectId) return null;
  const functionDeclaration = "function () { this(); }";
  return () => void session.send("Runtime.callFunctionOn", { objectId, functionDeclaration }).catch(() => {});
}

/** Only a document without a site gets a process of its own, and so needn't wait for the page to stand still. */
export async function dropPage(session: DevToolsSession): Promise<void> {
  let stopListening = () => {};
  const isGone = new Promise<void>((resolve) => {
    stopListening = session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) resolve();
    });
  });
  session.send("Page.navigate", { url: "data:text/html," }).catch(() => {});
  await Promise.race([isGone, sleep(patienceMs * 4)]);
  stopListening();
  await sleep(endMs);
}
