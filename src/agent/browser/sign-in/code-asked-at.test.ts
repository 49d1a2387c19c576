import { expect, it } from "vitest";
import { codeAskedAt, strangerToCode } from "./code-asked-at.ts";

it("keeps a one-time code from a site that hasn't asked for it", () => {
  codeAskedAt.set("c1", "https://login.tea.test/code");
  expect(["https://tea.test/in", "https://prizes.test/code"].map((address) => strangerToCode("c1", address))).toEqual(["", expect.stringContaining("login.tea.test has asked for the code, and the page in front belongs to prizes.test")]);
  expect(strangerToCode("c2", "https://prizes.test")).toBe("");
});
