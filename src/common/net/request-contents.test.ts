/*
 * Checks that contentsOf tries JSON first, then form fields, and else returns the text.
 */
import { expect, test } from "vitest";
import { contentsOf } from "./request-contents.ts";

// "Lunch at noon" has spaces before its "=".
test.each([
  ['{"to":"Ana","ids":[1,2]}', { to: "Ana", ids: [1, 2] }],
  ["17", 17],
  ["to=Ana+B&note=", { to: "Ana B", note: "" }],
  ["id=1&id=2&do=pay", { id: ["1", "2"], do: "pay" }],
  ["Lunch at noon = fine", "Lunch at noon = fine"],
  ["", ""],
])("%s holds %o", (body, contents) => {
  expect(contentsOf(body)).toEqual(contents);
});
