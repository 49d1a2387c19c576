/*
 * Checks that the object is found within fences, behind thoughts or not at all.
 */
import { expect, it } from "vitest";
import { jsonInReply } from "./json-in-reply.ts";

// "None." leaves an empty slice, which JSON.parse refuses.
it.each([
  ['Here it is:\n```json\n{"a":1}\n```', { a: 1 }], ['<think>{"a":0}?</think>{"a":1}', { a: 1 }], ['{"a":"A page with <think> in it"}', { a: "A page with <think> in it" }], ["None.", undefined],
])("finds the object in %j", (reply, found) => {
  expect(jsonInReply(reply)).toEqual(found);
});
