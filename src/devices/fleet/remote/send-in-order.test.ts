// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { RequestResult } from "#platform/http/request.ts";
import { sendInOrder } from "./send-in-order.ts";

it("sends what was written without a connection once there is one: each once, in its order, and nothing that was taken back", async () => {
  let isOnline = false;
  const sent: string[] = [];
  const tellWait = vi.fn();
  const write = (text: string, signal?: AbortSignal) => sendInOrder(async (): Promise<RequestResult> => {
    if (!isOnline) return { ok: false, reason: "network", error: "" };
    sent.push(text);
    return { ok: true, response: new Response() };
  }, tellWait, signal);
  const takenBack = new AbortController();
  const all = Promise.allSettled([write("one"), write("two", takenBack.signal), write("three")]);
  await vi.waitFor(() => expect(tellWait).toHaveBeenCalled());
  takenBack.abort();
  isOnline = true;
  dispatchEvent(new Event("online"));
  expect((await all).map(({ status }) => status)).toEqual(["fulfilled", "rejected", "fulfilled"]);
  expect(sent).toEqual(["one", "three"]);
});
