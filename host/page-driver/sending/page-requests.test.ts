import { expect, test, vi } from "vitest";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { PageRequests } from "./page-requests.ts";

test("after a no, the page loads anew from where it was pressed, and only once", () => {
  const send = vi.fn(async () => ({}));
  let address = "http://bank.test/transfers";
  const requests = new PageRequests({ session: { send } as Partial<DevToolsSession> as DevToolsSession, addressOf: () => address, hasLink: async () => false }, () => {});
  requests.endLoading();
  address = "http://bank.test/confirm/17";
  for (const _ of ["the press", "the page, as it loads"]) requests.reload();
  expect(send.mock.calls).toEqual([["Page.navigate", { url: "http://bank.test/transfers" }]]);
  requests.endLoading();
  requests.reload();
  expect(send).toHaveBeenLastCalledWith("Page.reload");
});
