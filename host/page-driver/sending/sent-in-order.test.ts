/*
 * Queues five requests, answers them out of turn and records what each is told, to show which
 * answers pass at once and which are held for an earlier request of the same kind.
 */
import type { Protocol } from "devtools-protocol";
import { expect, test } from "vitest";
import { SentInOrder } from "./sent-in-order.ts";

test("a newer text leaves after the older one that still waits, and nothing else waits for that", async () => {
  const order = new SentInOrder();
  const left: string[] = [];
  const send = (postData: string, path = "/save") => order.queue({ method: "POST", url: `http://notes.test${path}`, headers: {}, postData } as Protocol.Network.Request, (isAllowed) => void left.push(isAllowed ? postData : `no ${postData}`));
  const [first, second, third, list, other] = [send('{"text":"C"}'), send('{"text":"Ch"}'), send('{"text":"Cha"}'), send('{"page":1}'), send('{"text":"C"}', "/find")];
  for (const answer of [third, list, other]) answer(true);
  // A refusal is told at once, but `third` stays held: the turn of `second` ends only when `first`
  // has its answer.
  second(false);
  await new Promise((resolve) => setTimeout(resolve));
  expect(left).toEqual(['{"page":1}', '{"text":"C"}', 'no {"text":"Ch"}']);
  first(true);
  await new Promise((resolve) => setTimeout(resolve));
  expect(left.slice(3)).toEqual(['{"text":"C"}', '{"text":"Cha"}']);
});
