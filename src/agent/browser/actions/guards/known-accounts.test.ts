// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { DockedViewEvent } from "#common/operations/docked-view-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { followSignIns, knownAccountsOf, noteAccount } from "./known-accounts.ts";

const accounts = (ownersChat: string) => knownAccountsOf({ vaultEntries: [], tabs: [] }, { bySite: new Map(), secrets: new Map(), readings: [], choices: new Map() }, ownersChat);

it("a password typed in an earlier chat tells of an account, where the owner names the site", () => {
  const isOwn = (ownersChat: string) => accounts(ownersChat).ownSites.has("help.test");
  expect(isOwn("The glove on help.test was found")).toBe(false);
  noteAccount("http://help.test/login");
  expect(["The glove on help.test was found", "What does this page say?", "Write to ana@help.test"].map(isOwn)).toEqual([true, false, false]);
});

it("the browser tells where the owner has signed in himself, and a site that only says so isn't trusted", () => {
  let tell = (_event: DockedViewEvent) => {};
  setShellBridge({ onDockedViewEvent: (listener: typeof tell) => (tell = listener, () => {}) } as Partial<ShellBridge> as ShellBridge);
  followSignIns();
  tell({ webContentsId: 1, type: "signed-in", url: "https://www.club.test/back?code=7", hasTyped: false });
  tell({ webContentsId: 1, type: "signed-in", url: "https://guild.test/in", hasTyped: true });
  const { ownSites, knownAt } = accounts("What is new at club.test and guild.test?");
  expect(["club.test", "guild.test"].map((site) => [knownAt.has(site), ownSites.has(site)])).toEqual([[true, false], [true, true]]);
});
