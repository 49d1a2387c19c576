// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { projectHub } from "#projects/hub/project-hub.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { isNotFoundPage } from "./not-found-page.ts";

const signal = new AbortController().signal;

beforeEach(() => localStorage.clear());

function agentAt(url: string) {
  const agent = createDockedBrowserAgent();
  agent.ensureScreenVisible = async () => {};
  agent.addTab({ url });
  return agent;
}

it("opens deep addresses of the site at work only when something speaks for them", () => {
  const agent = agentAt("https://www.shop.test/admin");
  agent.recordUserPromptUrls("Look at https://shop.test/orders/17/items. Then at /orders/18/items/!");
  const link = (href: string) => ({ tagName: "a", label: "", href, snapshotUrl: "https://shop.test/admin" });
  agent.lastSnapshotFingerprints = new Map([["1", link("/orders/20")], ["2", link("https://mail.test/?to=https%3A%2F%2Fshop.test%2Fhelp%2F(7)")]]);
  agent.noteReadPage({ url: "https://shop.test/orders/19?tab=2", title: "Order", text: "Manual: shop.test/help/manual.", httpStatus: 200 });
  // What was read before stays known.
  agent.lastSnapshotFingerprints = new Map();
  agent.recordUserPromptUrls("Now invoice 5 of Acme");
  const isAllowed = (address: string) => agent.verifyDeepUrlProvenance(address).allowed;
  const allowed = [
    "shop.test/orders", "https://shop.test/orders/17/items/", "shop.test/Orders/18/items", "https://shop.test/orders/19", "shop.test/orders/20",
    "https://shop.test/help/(7)", "https://shop.test/help/manual", "https://shop.test/acme/invoices/5", "https://shop.test/admin/invoices",
    "https://other.test/a/b/c", "localhost:3000/a/b", "two words", "word", "https://www.google.com/maps/place/x",
    "https://www.facebook.com/messages/t/1",
  ];
  expect(allowed.filter((address) => !isAllowed(address))).toEqual([]);
  expect(agent.verifyDeepUrlProvenance("https://shop.test/orders/21/")).toEqual({
    allowed: false,
    targetPathname: "/orders/21/",
    blockedMessage: expect.stringContaining("You attempted to guess a deep dashboard URL (/orders/21/) that does not exist on the page."),
  });

  const jobber = agentAt("https://secure.getjobber.com/home");
  const tried = ["clients", "Work_Orders", "settings", "clients/5"].map((path) => `https://secure.getjobber.com/${path}`);
  expect(tried.map((address) => jobber.verifyDeepUrlProvenance(address).allowed)).toEqual([true, true, false, false]);
});

it("remembers pages that are gone in every window, and what to open instead", () => {
  localStorage["vyra_known_404_routes_v1"] = JSON.stringify(["shop.test/old", { key: "shop.test/older", fallbackUrl: "https://shop.test/new" }, 7, {}]);
  const agent = agentAt("https://shop.test/");
  agent.loadPersistedKnown404RoutesSync();
  expect(agent.isUrlKnown404("http://www.shop.test/Old/?x=1")).toEqual({ blocked: true, fallbackUrl: "http://www.shop.test" });
  expect(agent.isUrlKnown404("shop.test/older")).toEqual({ blocked: true, fallbackUrl: "https://shop.test/new" });

  agent.recordUserPromptUrls("Open https://shop.test/a/b");
  agent.lastKnownValidUrlByTab.set("t", "https://shop.test/a/b/c");
  for (const address of ["https://shop.test/A/b?x", "https://shop.test", "http://localhost:3000/a/b", ""]) {
    agent.recordDead404RouteEverywhere(address, { fallbackUrl: "https://shop.test/home" });
  }
  expect(agent.getKnown404Urls()).toEqual(["shop.test/old", "shop.test/older", "shop.test/a/b"]);
  expect(agent.lastKnownValidUrlByTab.get("t")).toBe("https://shop.test/home");
  expect(agent.verifyDeepUrlProvenance("https://shop.test/a/b/")).toMatchObject({
    blockedMessage: expect.stringMatching(/^🚫 NAVIGATION BLOCKED \(Known 404 URL\): "\/a\/b\/" already returned/),
  });
  expect(agent.isUrlKnown404("https://shop.test")).toEqual({ blocked: false });

  const otherWindow = createDockedBrowserAgent();
  otherWindow.loadPersistedKnown404RoutesSync();
  expect(otherWindow.isUrlKnown404("shop.test/a/b")).toEqual({ blocked: true, fallbackUrl: "https://shop.test/home" });

  // The same request goes with every step; a new one means another try.
  agent.recordUserPromptUrls("Open https://shop.test/a/b");
  expect(agent.isUrlKnown404("shop.test/a/b").blocked).toBe(true);
  agent.setSessionPinnedRequirements([], "It is back: open shop.test/a/b.");
  agent.noteReadPage({ url: "https://shop.test/older", title: "", text: "Welcome", httpStatus: 200 });
  expect(agent.getKnown404Urls()).toEqual(["shop.test/old"]);
});

it("tries a page again that was missing for strangers, once somebody has signed in", () => {
  const agent = agentAt("https://code.test/login");
  agent.addTab({ url: "https://shop.test/" });
  agent.resumeTaskOf("this chat");
  for (const address of ["https://code.test/acme/secret", "https://www.code.test/acme/tea?tab=2", "https://shop.test/a/b"]) agent.recordDead404RouteEverywhere(address);
  agent.currentUrl = "https://code.test/login";
  agent.setControlMode("user");
  agent.setControlMode("agent");
  expect(agent.getKnown404Urls()).toEqual(["shop.test/a/b"]);
  expect(agent.verifyDeepUrlProvenance("https://code.test/acme/secret").allowed).toBe(true);
  const otherWindow = createDockedBrowserAgent();
  otherWindow.loadPersistedKnown404RoutesSync();
  expect(otherWindow.getKnown404Urls()).toEqual(["shop.test/a/b"]);
  // He has signed in without taking control, and says "try again".
  agent.resumeTaskOf("another chat");
  expect(agent.verifyDeepUrlProvenance("https://shop.test/a/b").allowed).toBe(false);
  agent.resumeTaskOf("this chat");
  expect(agent.verifyDeepUrlProvenance("https://shop.test/a/b").allowed).toBe(true);
});

it("tries a page again for another company, whose account may see it", async () => {
  const work = (companyName: string) => projectHub.upsertProjectFromIdentityLock({ companyName, projectName: companyName, projectPath: `/work/${companyName}` });
  const agent = agentAt("https://code.test/");
  await work("Tea");
  agent.recordDead404RouteEverywhere("https://code.test/oak/app");
  const otherWindow = createDockedBrowserAgent();
  otherWindow.loadPersistedKnown404RoutesSync();
  const isRefused = () => [agent, otherWindow].map(({ verifyDeepUrlProvenance }) => JSON.stringify(verifyDeepUrlProvenance("https://code.test/oak/app")).includes("Known 404"));
  expect(isRefused()).toEqual([true, true]);
  await work("Oak");
  expect(isRefused()).toEqual([false, false]);
  projectHub.setProjectAside();
});

it("takes another record or program for another page, also after a reload", () => {
  const agent = agentAt("https://crm.test/");
  agent.recordDead404RouteEverywhere("https://crm.test/View.php?id=7");
  const otherWindow = createDockedBrowserAgent();
  otherWindow.loadPersistedKnown404RoutesSync();
  for (const { isUrlKnown404 } of [agent, otherWindow]) {
    const blocked = ["View.php?id=7", "View.php?id=8", "view.php"].map((page) => isUrlKnown404(`https://crm.test/${page}`).blocked);
    expect(blocked).toEqual([true, false, true]);
  }
  agent.recordDead404RouteEverywhere("http://10.0.0.7:5000/history");
  expect([5000, 8123].map((port) => agent.isUrlKnown404(`http://10.0.0.7:${port}/history`).blocked)).toEqual([true, false]);
  agent.forgetDeadRoute("http://10.0.0.7:5000/history");
  agent.forgetDeadRoute("https://crm.test/View.php?id=7");
  expect(localStorage["vyra_known_404_routes_v1"]).toBe("[]");
});

it("leaves a page that does not exist, back or to the nearest page that may", async () => {
  const agent = agentAt("https://shop.test/");
  let canGoBack = true;
  const pages = { before: { httpStatus: 200, text: "Welcome", title: "Shop" }, gone: { httpStatus: 404, text: "404", title: "" } };
  let shown = pages.gone;
  agent.getActiveWebview = () => ({ canGoBack: () => canGoBack, goBack: async () => void (shown = pages.before), getTitle: () => "", getURL: () => "" }) as never;
  agent.waitForNetworkAndDomIdle = async () => {};
  agent.readPageSnapshot = async () => {
    agent.noteReadPage({ url: "https://shop.test/", ...shown });
    return shown.text;
  };
  const navigate = vi.spyOn(agent, "navigateToUrl").mockResolvedValue({ ok: true });

  await agent.readPageSnapshot();
  const recovery = await agent.autoRecoverFrom404IfDetected("https://shop.test/x/y", signal);
  expect(recovery).toMatch(/^\[🚨 AUTO-RECOVERED FROM 404: Your navigation to "https:\/\/shop\.test\/x\/y" returned .*\]\n\nWelcome$/);
  expect(navigate).not.toHaveBeenCalled();
  expect(await agent.autoRecoverFrom404IfDetected("https://shop.test/fine", signal)).toBeNull();
  expect(agent.getKnown404Urls()).toEqual(["shop.test/x/y"]);

  shown = pages.gone;
  await agent.readPageSnapshot();
  agent.currentUrl = "about:blank";
  expect(await agent.autoRecoverFrom404IfDetected("https://shop.test/first", signal)).not.toContain("returned to the previous");

  canGoBack = false;
  const openedInstead = async (visited: string) => {
    agent.lastKnownValidUrlByTab.clear();
    shown = pages.gone;
    await agent.readPageSnapshot();
    expect((await agent.autoRecoverFrom404IfDetected(visited, signal)) ?? "").not.toContain("returned to the previous");
    return navigate.mock.lastCall?.[0];
  };
  expect(await openedInstead("https://shop.test/a/b/c/d")).toBe("https://shop.test/a/b");
  expect(await openedInstead("https://dash.cloudflare.com/1f/zone/x")).toBe("https://dash.cloudflare.com/1f/workers-and-pages");
  expect(await openedInstead("https://shop.test/gone")).toBe("https://shop.test");
  const calls = navigate.mock.calls.length;
  await openedInstead("http://localhost:3000/a/b");
  expect(navigate).toHaveBeenCalledTimes(calls);
});

it.each([
  [404, "Page not found · Code", "x".repeat(2000), true],
  [404, "Seite fehlt", "Diese Seite gibt es nicht.", true],
  [404, "Teeladen", `Tee\nKannen\nDiese Seite wurde leider nicht gefunden.\n${"Unser Tee. ".repeat(60)}`, true],
  [200, "Boutique", "Page introuvable\nRetour à l’accueil", true],
  [404, "Acme Dashboard", `Revenue this week ${"x".repeat(2000)}`, false],
  [200, "404: This page could not be found.", "404\nThis page could not be found.", true],
  [200, "Acme", "Menu\nPage not found\nGo home", true],
  [200, "How to fix a 404 page", "x".repeat(5000), false],
  [200, "Page not found · Desk", `Page not found\nZoë Miller\n${"When I open your menu, it says so. ".repeat(8)}`, false],
  [200, "Sorry", "I get “Page not found” when I open your menu.", false],
  [200, "Search", "Order 404 was paid. Invoice not found.", false],
  [0, "Shop", "", false],
])("status %i, %j: gone %#", (httpStatus, title, text, isGone) => {
  expect(isNotFoundPage({ httpStatus, title, text })).toBe(isGone);
});

it("takes a ticket about a missing page for none, whichever way it shows that it is there", () => {
  const ticket = { url: "https://desk.test/tickets/7", title: "Page not found · Desk", text: "Page not found\nZoë Miller\nThat is what your menu says.", httpStatus: 200 };
  const isGone = (prepare: (agent: ReturnType<typeof agentAt>) => void) => {
    const agent = agentAt("https://desk.test/");
    prepare(agent);
    agent.noteReadPage(ticket);
    return agent.lastSnapshotWas404;
  };
  const gone = { ...ticket, title: "Acme", text: "Acme\nSorry, this page doesn't exist." };
  const agent = agentAt("https://desk.test/");
  agent.registerDiscoveredUrl(gone.url);
  agent.noteReadPage(gone);
  expect([agent.lastSnapshotWas404, [...agent.lastKnownValidUrlByTab.values()]]).toEqual([true, []]);
  const answer = { tagName: "textarea", label: "Your answer", href: "", snapshotUrl: ticket.url };
  expect([
    isGone(() => {}),
    isGone((agent) => agent.registerDiscoveredUrl(ticket.url)),
    isGone((agent) => void (agent.lastSnapshotFingerprints = new Map([["1", answer]]))),
  ]).toEqual([true, false, false]);
});
