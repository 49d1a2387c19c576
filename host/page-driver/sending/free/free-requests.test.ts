import { expect, test } from "vitest";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { FreeRequests } from "./free-requests.ts";

function makeSession() {
  const listeners: [event: string, listener: (news: object) => void][] = [];
  const session = { on: (...listener: (typeof listeners)[number]) => listeners.push(listener) } as unknown as DevToolsSession;
  const tell = (event: string, news: object) => listeners.forEach(([name, listener]) => name === event && listener(news));
  return { session, tell };
}

test("what a page sends while it is left isn't free, though the next one already stands in its place", () => {
  const free = new FreeRequests();
  const [page, worker] = [makeSession(), makeSession()];
  const show = (url: string) => page.tell("Page.frameNavigated", { frame: { id: "page", loaderId: url, url } });
  free.hear(page.session);
  show("http://bank.test/");
  free.hear(worker.session);
  show("http://shop.test/next");
  const isFree = (url: string, more: object = {}) => {
    const paused = { requestId: "1", frameId: "page", resourceType: "XHR", request: { method: "GET", url, headers: {} }, ...more };
    const source = { address: "http://shop.test/next", originsBefore: ["http://bank.test"], begun: undefined, redirectedFrom: undefined, isByItself: false, holdsLoading: false, leadsElsewhere: false };
    return free.include(paused as Parameters<FreeRequests["include"]>[0], source);
  };
  expect(isFree("http://shop.test/order")).toBe(false);
  expect(isFree("http://bank.test/pay?to=x", { resourceType: "Image" })).toBe(false);
  worker.tell("Network.requestWillBeSent", { requestId: "2", loaderId: "", type: "Fetch", initiator: {}, request: { method: "GET", url: "http://bank.test/pay?to=y" } });
  expect(isFree("http://bank.test/pay?to=y")).toBe(false);
  expect(isFree("http://127.0.0.1:4812/relay?turn=on", { isBySiteWorker: true })).toBe(false);
  page.tell("Network.responseReceived", { type: "Script", loaderId: "http://shop.test/next", response: { url: "http://shop.test/assets/app.js", mimeType: "text/javascript" } });
  const files: [string, string, boolean][] = [
    ["Script", "/assets/later/part.js", true], ["Script", "/assets/app.js?v=2", true], ["Image", "/photos/tea.jpg?w=90", true], ["Other", "/favicon.ico", true],
    ["Script", "/api/pay.js?id=8", false], ["Stylesheet", "/api/pay.css?id=9", false], ["Media", "/rent/7.mp4?price=4.99", false], ["Fetch", "/api/pay.js?id=9", false],
  ];
  for (const [resourceType, path, isFile] of files) expect([path, isFree(`http://shop.test${path}`, { resourceType })]).toEqual([path, isFile]);
  // The new page has asked a worker of its site for it.
  expect(isFree("http://shop.test/order", { isBySiteWorker: true })).toBe(true);
});
