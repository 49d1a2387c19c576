// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { isSentToAccount, noteAccount } from "./known-accounts.ts";

it("a password typed in an earlier chat tells of an account, where the owner names the site", () => {
  const isSent = (ownersChat: string) => isSentToAccount("http://help.test/x", { ownersChat });
  expect(isSent("The glove on help.test was found")).toBe(false);
  noteAccount("http://help.test/login");
  expect(["The glove on help.test was found", "What does this page say?", "Write to ana@help.test"].map(isSent)).toEqual([true, false, false]);
});
