import { expect, it, vi } from "vitest";
import type { DevToolsSession } from "../browser/page-session.ts";
import { hearSignIns } from "./owners-sign-ins.ts";

interface Sent {
  id: string;
  url: string;
  method?: string;
  /** Where a redirect came from. */
  from?: string;
  cookie?: string;
}

const form = "https://shop.test/login";

it.each<[string, Sent[], string[]]>([
  ["a form", [{ id: "1", url: form, cookie: "guest=1; HttpOnly" }, { id: "2", url: form, method: "POST", cookie: "session=8f3a; Path=/; HttpOnly" }], [form]],
  ["a form that only keeps a visitor", [{ id: "1", url: form, cookie: "guest=1; HttpOnly" }, { id: "2", url: form, method: "POST", cookie: "guest=2; HttpOnly" }], []],
  ["what scripts can read", [{ id: "1", url: form, method: "POST", cookie: "theme=dark" }], []],
  ["another site that sends him back", [{ id: "1", url: form }, { id: "2", url: "https://id.test/in" }, { id: "2", url: "https://shop.test/back?code=7", from: "https://id.test/in", cookie: "session=1; httponly" }], ["https://shop.test/back?code=7"]],
  ["a search engine that sends a visitor on", [{ id: "1", url: "https://shop.test/", from: "https://find.test/go?to=shop", cookie: "guest=1; HttpOnly" }], []],
])("a site may know the owner after %s, or not", (_case, all, told) => {
  const listeners = new Map<string, (params: unknown) => void>();
  const session = { on: (name: string, listener: (params: unknown) => void) => void listeners.set(name, listener), send: async () => ({}) } as unknown as DevToolsSession;
  const tell = vi.fn<(url: string) => void>();
  hearSignIns(session, tell);
  for (const { id, url, method = "GET", from, cookie } of all) {
    listeners.get("Network.requestWillBeSent")?.({ requestId: id, type: "Document", documentURL: url, request: { url, method }, ...(from && { redirectResponse: { url: from } }) });
    listeners.get("Network.responseReceivedExtraInfo")?.({ requestId: id, headers: cookie ? { "Set-Cookie": cookie } : {} });
  }
  expect(tell.mock.calls.map(([url]) => url)).toEqual(told);
});
