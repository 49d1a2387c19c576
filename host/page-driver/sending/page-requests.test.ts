/*
 * Drives PageRequests with a hand-made session in place of a browser. One test follows a press
 * through endLoading and reloading.run to the commands sent; the other plays a navigation to the
 * listeners that hear has registered, then asks isFree about a single request.
 */
import { expect, test, vi } from "vitest";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { PageRequests } from "./page-requests.ts";

test("after a no, the page loads anew from where it was pressed, and only once", async () => {
  const send = vi.fn(async () => ({}));
  let address = "http://bank.test/transfers";
  const requests = new PageRequests({ session: { send } as Partial<DevToolsSession> as DevToolsSession, addressOf: () => address, hasLink: async () => false, hasPicture: async () => false }, () => {});
  requests.endLoading();
  address = "http://bank.test/confirm/17";
  // A page that stays keeps its frames.
  const emptyFrames = vi.fn(async () => {});
  // The first run marks the press as used before it waits for anything, so the second returns
  // without calling emptyFrames or sending a command.
  for (const _ of ["the press", "the page, as it loads"]) requests.reloading.run(emptyFrames);
  expect(emptyFrames).toHaveBeenCalledOnce();
  await vi.waitFor(() => expect(send.mock.calls).toEqual([["Runtime.evaluate", { expression: 'history.replaceState(null, "", "http://bank.test/transfers")' }], ["Page.reload"]]));
  // This press begins at /confirm/17, which is also the address shown. Nothing has to be turned
  // back, so only one more command follows the first two.
  requests.endLoading();
  requests.reloading.run();
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(3));
});

test.each([
  ["POST", "None", false],
  ["POST", "Lax", true],
  ["GET", "None", true],
])("a page that has just opened may %s to another site, which knows the owner by a cookie for %s: %s", async (method, sameSite, isFree) => {
  const listeners: [event: string, listener: (news: object) => void][] = [];
  const session = { send: async () => ({ cookies: [{ sameSite }] }), on: (...listener: (typeof listeners)[number]) => listeners.push(listener) } as unknown as DevToolsSession;
  const requests = new PageRequests({ session, addressOf: () => "http://letters.test/", hasLink: async () => false, hasPicture: async () => false }, () => {});
  requests.hear(session);
  // Several parts listen for the same event, and each must get it to know which page is shown.
  for (const [event, listener] of listeners) if (event === "Page.frameNavigated") listener({ frame: { id: "page", loaderId: "1", url: "http://letters.test/", securityOrigin: "http://letters.test" } });
  const paused = { requestId: "1", frameId: "page", resourceType: "Fetch", isBySiteWorker: true, request: { method, url: "http://bank.test/transfer", headers: {} } };
  expect(await requests.isFree(paused as unknown as Parameters<PageRequests["isFree"]>[0], { isByItself: false, isJudged: true, isUnderWay: true, holdsLoading: false, accounts: new Set() })).toBe(isFree);
});
