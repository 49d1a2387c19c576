// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { projectHub } from "#projects/hub/project-hub.ts";
import { createDockedBrowserAgent } from "../../core/docked-browser-agent.ts";

it("takes a saved sign-in for no sign that anybody has signed in, and for nothing on other sites", () => {
  const agent = createDockedBrowserAgent();
  agent.vaultEntries = [{ id: "shop", siteName: "Shop", url: "https://shop.test/", username: "ana@shop.test", hasPassword: true, notes: "", updatedAt: 0 }];
  const { id } = agent.addTab({ url: "https://shop.test/" });
  // Each call syncs the same tab and reads it back, so the cases build on one another and their
  // order matters.
  const account = (signals: string[]) => {
    agent.syncPassiveTabAccountSignals(id, signals);
    const { signedInAccount, profileLabel = "", expectedAccount, accountMatchStatus } = agent.tabs.find((tab) => tab.id === id) ?? {};
    return [signedInAccount, profileLabel, expectedAccount, accountMatchStatus];
  };
  // The saved login provides the expected account, while the signed-in account and the label stay
  // empty.
  expect(account([])).toEqual(["", "", "ana@shop.test", "unknown"]);
  expect(account(["bob@shop.test"])).toEqual(["bob@shop.test", "bob@shop", "ana@shop.test", "mismatch"]);
  expect(account(["ana@shop.test"])).toEqual(["ana@shop.test", "ana@shop", "ana@shop.test", "matched"]);
  // Signed out.
  expect(account([])).toEqual(["", "", "ana@shop.test", "unknown"]);

  account(["ana@shop.test"]);
  agent.updateTabUrlAndTitle(id, "https://news.test/", "News");
  // The expectation came only from the login saved for the shop, so it does not follow the tab to
  // another site.
  expect(account([])).toEqual(["", "", "", "unknown"]);
  expect(account(["bob@news.test"])).toEqual(["bob@news.test", "bob@news", "", "matched"]);
});

it("stays where the owner has signed in by hand when his password is saved afterwards", () => {
  const agent = createDockedBrowserAgent();
  const { id, partition } = agent.addTab({ url: "https://mill.test/" });
  // Ana is seen in the tab's partition before any login is saved, and so the partition is
  // remembered as hers.
  agent.syncPassiveTabAccountSignals(id, ["ana@mill.test"]);
  agent.vaultEntries = ["ana", "bob"].map((name) =>
    ({ id: name, siteName: name, url: `https://${name === "ana" ? "mill" : "oven"}.test/`, username: `${name}@mill.test`, hasPassword: true, notes: "", updatedAt: 0 }));
  expect(agent.getEffectiveTargetPartitionForUrl("https://mill.test/orders").partition).toBe(partition);
  // Bob has not been seen anywhere, so he gets a partition named after his address.
  expect(agent.getEffectiveTargetPartitionForUrl("https://oven.test/").partition).toBe("persist:acct_bob__mill_test");
});

it("takes a page that names one of the owner's companies for the wrong one only while he works for another", async () => {
  const agent = createDockedBrowserAgent();
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Tea Shop", projectName: "tea-app", projectPath: "/work/tea-app" });
  // The project added last is the active one, which makes Tea Shop another company here.
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Oak", projectName: "oak-desk", projectPath: "/work/oak-desk" });
  const { id } = agent.addTab({ url: "https://tea.test/" });
  const status = () => {
    agent.syncPassiveTabAccountSignals(id, ["ana@tea.test"], "Orders · Tea Shop");
    return agent.tabs.find((tab) => tab.id === id)?.accountMatchStatus;
  };
  // Nobody in particular is expected, so the mismatch comes from the company's name in the title
  // alone.
  expect(status()).toBe("mismatch");
  projectHub.setProjectAside();
  // With no project open, no other company's name is looked for, and any signed-in account will
  // do.
  expect(status()).toBe("matched");
});

it("takes no search, letter or public website that names another company for a page that is signed in for it", async () => {
  const agent = createDockedBrowserAgent();
  for (const name of ["Tea Shop", "Invoices", "Oak"]) await projectHub.upsertProjectFromIdentityLock({ companyName: name, projectName: name, projectPath: `/work/${name}` });
  // Each case opens a tab of its own, so no account or label is left over from the case before.
  const read = (url: string, title: string, signals: string[] = []) => {
    const tab = agent.addTab({ url });
    agent.syncPassiveTabAccountSignals(tab.id, signals, title);
    return agent.tabs.find(({ id: opened }) => opened === tab.id)?.accountMatchStatus;
  };
  // No account is shown here, yet the company's name as a part of the title is enough for a
  // mismatch.
  expect(read("https://books.test/?p=1", "Bill 1 · Tea Shop · Books")).toBe("mismatch");
  expect(read("https://mail.test/", "Inbox - ana@mail.test - Tea Shop Mail", ["ana@mail.test"])).toBe("mismatch");
  // Site and account are those of the case before; only the place of the name differs. In the
  // subject of a letter it says nothing about who is signed in.
  expect(read("https://mail.test/", "Bill for Tea Shop - ana@mail.test - Mail", ["ana@mail.test"])).toBe("matched");
  // The name is what was searched for, as the address shows, so the signed-in account decides.
  expect(read("https://search.test/?q=tea+shop", "tea shop - Search", ["ana@mail.test"])).toBe("matched");
  expect(read("https://search.test/maps/place/Tea+Shop/@30,9", "Tea Shop - Maps", ["ana@mail.test"])).toBe("matched");
  // The company's name is in the site's own host. As no account is shown either, the status stays
  // unknown instead of becoming a mismatch.
  expect(read("https://www.tea-shop.test/", "Tea Shop | Austin")).toBe("unknown");
  // "Invoices" is one of the companies, but also an ordinary heading of a page.
  expect(read("https://books.test/", "Invoices · Books", ["ana@mail.test"])).toBe("matched");
});

it("takes the account of another company for somebody whom the owner writes to", async () => {
  const agent = createDockedBrowserAgent();
  for (const name of ["Tea", "Oak"]) await projectHub.upsertProjectFromIdentityLock({ companyName: name, projectName: name, projectPath: `/work/${name}` });
  // Both logins are for the same site, so the address alone cannot tell which account is meant.
  agent.vaultEntries = ["Tea", "Oak"].map((companyName) =>
    ({ id: companyName, siteName: companyName, companyName, url: "https://mail.test/", username: `${companyName}@mail.test`, hasPassword: true, notes: "", updatedAt: 0 }));
  const { id } = agent.addTab({ url: "https://mail.test/" });
  const status = (prompt: string) => {
    agent.setSessionPinnedRequirements([], prompt);
    agent.syncPassiveTabAccountSignals(id, ["oak@mail.test"]);
    return agent.tabs.find((tab) => tab.id === id)?.accountMatchStatus;
  };
  // The address in the request is that of a recipient. It sets no expectation, and the account of
  // the active company matches.
  expect(status("Let tea@mail.test know that the shelves come on Tuesday")).toBe("matched");
  // The same address after "Sign in as" is the wanted account, so the one shown is now wrong.
  expect(status("Sign in as tea@mail.test")).toBe("mismatch");
});

it("keeps the account that the owner is content with, until he names another", () => {
  const agent = createDockedBrowserAgent();
  agent.vaultEntries = [{ id: "shop", siteName: "Shop", url: "https://shop.test/", username: "ana@shop.test", hasPassword: true, notes: "", updatedAt: 0 }];
  const { id, partition } = agent.addTab({ url: "https://shop.test/" });
  const look = (prompt: string) => {
    agent.setSessionPinnedRequirements([], prompt);
    agent.syncPassiveTabAccountSignals(id, ["bob@shop.test"]);
    const tab = agent.tabs.find((other) => other.id === id);
    const next = agent.getEffectiveTargetPartitionForUrl("https://shop.test/offers");
    // The last value tells whether the next page of the site would open in the partition that this
    // tab already has.
    return [tab?.accountMatchStatus, next.expectedAccount, next.partition === partition];
  };
  // Until the owner accepts Bob, the saved login counts, and the next page would go to another
  // partition.
  expect(look("Post the offer")).toEqual(["mismatch", "ana@shop.test", false]);
  agent.dismissTabMismatch(id);
  // The request is the same as before; only the dismissal has made Bob the expected account.
  expect(look("Post the offer")).toEqual(["matched", "bob@shop.test", true]);
  // This request is a new one and names an account, which ends the acceptance.
  expect(look("Use ana@shop.test")).toEqual(["mismatch", "ana@shop.test", false]);
  agent.dismissTabMismatch(id);
  // Now the acceptance was given under this very request, so the account named in it no longer
  // counts against Bob.
  expect(look("Use ana@shop.test")).toEqual(["matched", "bob@shop.test", true]);
  // A new request that names nobody leaves the acceptance in force.
  expect(look("Now the next one")).toEqual(["matched", "bob@shop.test", true]);
  // The same account is named as before, but in a different text, and the texts are what is
  // compared.
  expect(look("Now use ana@shop.test")).toEqual(["mismatch", "ana@shop.test", false]);
});
