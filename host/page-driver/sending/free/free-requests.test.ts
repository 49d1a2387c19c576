import { expect, test } from "vitest";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { FreeRequests } from "./free-requests.ts";

test("what a page sends while it is left isn't free, though the next one already stands in its place", () => {
  const listeners: ((event: object) => void)[] = [];
  const session = { on: (event: string, listener: (event: object) => void) => event === "Page.frameNavigated" && listeners.push(listener) };
  const free = new FreeRequests();
  free.hear(session as unknown as DevToolsSession);
  for (const tell of listeners) tell({ frame: { id: "page", loaderId: "next", url: "http://shop.test/next" } });
  const isFree = (url: string, more: object) => {
    const paused = { requestId: "1", frameId: "page", resourceType: "XHR", request: { method: "GET", url, headers: {} }, ...more };
    const source = { address: "http://shop.test/next", originsBefore: ["http://bank.test"], begun: undefined, redirectedFrom: undefined };
    return free.include(paused as Parameters<FreeRequests["include"]>[0], source);
  };
  expect(isFree("http://shop.test/order", {})).toBe(false);
  expect(isFree("http://bank.test/pay?to=x", { resourceType: "Image" })).toBe(false);
  // The new page has asked a worker for it.
  expect(isFree("http://shop.test/order", { isBySiteWorker: true })).toBe(true);
});
