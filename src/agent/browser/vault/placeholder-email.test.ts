/*
 * Checks which addresses count as samples, and that findPageAccount passes over a login with such
 * a user name unless it was saved for a local server.
 */
import { expect, it } from "vitest";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { findPageAccount } from "./page-account.ts";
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

it.each([["https://shop.test/login", false], ["http://localhost:3000/login", true]])("signs in at %s with a sample address: %s", (url, isUsed) => {
  const entry = { username: "ana@example.com", url, hasPassword: true } as VaultEntry;
  expect(findPageAccount([entry], url)).toBe(isUsed ? entry : undefined);
});
