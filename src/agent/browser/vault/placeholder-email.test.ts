import { expect, it } from "vitest";
import { isPlaceholderEmail } from "./placeholder-email.ts";

it.each([
  ["Ana@mail.example.com", [], true],
  ["ana@shop.invalid", [], true],
  ["@example.com", [], false],
  ["ana@shop.test", ["", "e.g. Ana@shop.test"], true],
  ["ana@shop.test", ["shop.test"], false],
  ["", ["anything"], false],
])("%s with placeholders %j is one: %s", (address, further, isPlaceholder) => {
  expect(isPlaceholderEmail(address, further)).toBe(isPlaceholder);
});
