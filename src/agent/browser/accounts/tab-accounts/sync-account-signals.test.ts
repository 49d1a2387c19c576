// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { createDockedBrowserAgent } from "../../core/docked-browser-agent.ts";

it("takes a saved sign-in for no sign that anybody has signed in, and for nothing on other sites", () => {
  const agent = createDockedBrowserAgent();
  agent.vaultEntries = [{ id: "shop", siteName: "Shop", url: "https://shop.test/", username: "ana@shop.test", hasPassword: true, notes: "", updatedAt: 0 }];
  const { id } = agent.addTab({ url: "https://shop.test/" });
  const account = (signals: string[]) => {
    agent.syncPassiveTabAccountSignals(id, signals);
    const { signedInAccount, profileLabel = "", expectedAccount, accountMatchStatus } = agent.tabs.find((tab) => tab.id === id) ?? {};
    return [signedInAccount, profileLabel, expectedAccount, accountMatchStatus];
  };
  expect(account([])).toEqual(["", "", "ana@shop.test", "unknown"]);
  expect(account(["bob@shop.test"])).toEqual(["bob@shop.test", "bob@shop", "ana@shop.test", "mismatch"]);
  expect(account(["ana@shop.test"])).toEqual(["ana@shop.test", "ana@shop", "ana@shop.test", "matched"]);
  // Signed out.
  expect(account([])).toEqual(["", "", "ana@shop.test", "unknown"]);

  account(["ana@shop.test"]);
  agent.updateTabUrlAndTitle(id, "https://news.test/", "News");
  expect(account([])).toEqual(["", "", "", "unknown"]);
  expect(account(["bob@news.test"])).toEqual(["bob@news.test", "bob@news", "", "matched"]);
});
