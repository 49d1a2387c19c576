/*
 * Checks which ids a press counts as having created, and whether sending a request again follows
 * one that may have been taken. Fake DevTools sessions stand in for the browser: the first table
 * feeds answers to namedIn, the second hands network events to the listeners that hear has
 * registered. Each row makes its own CreatedRecords, so no row sees what another has noted.
 */
import { expect, it } from "vitest";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { PausedRequest } from "../../browser/request-gate.ts";
import { CreatedRecords } from "./created-records.ts";

const shop = "http://shop.test";

it.each<[what: string, answer: string, sent: string, next: string, found: string[]]>([
  ["what was created", '{"id":17}', "/goods", '{"article":17}', ["17"]],
  ["it in the midst of an answer, but not who has created it", '{"data":{"create":{"id":"a-1","by":{"id":"u-7"}}}}', "/goods", '{"article":"a-1","user":"u-7"}', ["a-1"]],
  ["nothing that stood in the request", '{"id":44}', "/members/44/note", '{"id":44}', []],
  ["nothing that the page shows", '{"id":9}', "/goods", '{"id":9}', []],
  ["no list", '{"items":[{"id":1},{"id":2},{"id":3},{"id":4}]}', "/goods", '{"to":[1,2,3,4]}', []],
  ["no part of a number", '{"id":17}', "/goods", '{"price":170}', []],
])("finds %s", async (_what, answer, sent, next, found) => {
  const session = { send: async () => ({ body: answer, base64Encoded: false }) } as unknown as DevToolsSession;
  const records = new CreatedRecords();
  records.note({ networkId: "1", request: { method: "POST", url: shop + sent, postData: "{}" } } as unknown as PausedRequest, session);
  const request = { method: "POST", url: `${shop}/more`, body: next };
  expect(await records.namedIn(request, `${shop}/shelves/9`)).toEqual(found);
  // What goes on with it says its name, too.
  records.note({ networkId: "2", request: { method: "POST", url: request.url, postData: next } } as unknown as PausedRequest, session);
  // The second request gets the same answer, but its own body already holds the 17, so that adds
  // nothing. The first answer is compared only with the page and the first request, so its 17
  // stays.
  expect(await records.namedIn(request, `${shop}/shelves/9`)).toEqual(found);
  records.forget();
  // The page is the bare shop here, so its address no longer rules out the 9: the list is empty
  // because nothing is noted any more.
  expect(await records.namedIn(request, shop)).toEqual([]);
});

it.each<[answer: string, event: string, news: object, isAgain: boolean]>([
  ["no answer yet", "", {}, true],
  ["a yes", "Network.responseReceived", { response: { status: 200 } }, true],
  ["a no", "Network.responseReceived", { response: { status: 503 } }, false],
  ["no answer at all", "Network.loadingFailed", {}, false],
])("to send the same again after %s is a second try or a second deed", (_answer, event, news, isAgain) => {
  const listeners = new Map<string, (news: object) => void>();
  const session = { on: (name: string, listener: (news: object) => void) => listeners.set(name, listener) } as unknown as DevToolsSession;
  const records = new CreatedRecords();
  records.hear(session);
  const send = (networkId: string) => records.followsAnother({ networkId, request: { method: "POST", url: `${shop}/remind`, postData: "to=Ana" } } as unknown as PausedRequest);
  expect(send("1")).toBe(false);
  // The first row's empty event name has no listener, so request 1 stays unanswered.
  listeners.get(event)?.({ requestId: "1", ...news });
  expect(send("2")).toBe(isAgain);
});
