/*
 * Checks how prompts, paths, window titles and site addresses are tied to projects, and what is
 * told of a project elsewhere. One small set of projects serves nearly all cases; it is built so
 * that names, folders and companies overlap. Tables list a prompt or signal next to the project
 * expected, and the cases that must give nothing matter as much as the hits. Times are passed in
 * where a result depends on them.
 */
import { describe, expect, it } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { normalizeProjectRecord } from "../project-records.ts";
import { detectCompanyStack } from "./company-stack.ts";
import { classifyCrossCompanyIntent, findReferencedProject } from "./cross-company-intent.ts";
import { buildProjectAliases } from "./project-aliases.ts";
import { buildReadOnlyProjectReferenceSummary } from "./reference-summary.ts";
import { matchProjectFromWorkspaceSignals, type WorkspaceSignals } from "./project-matching.ts";

const project = (id: string, name: string, companyName: string, path: string, targetUrl = "") =>
  normalizeProjectRecord({ id, name, companyName, path, targetUrl });
/**
 * Name, company, folder and host all differ, so each way to call it can be tested by itself.
 */
const tea = project("tea", "Web Store", "Tea Shop", "C:\\code\\tea-shop", "https://www.teashop.test/cart");
const note = project("note", "Blue Note", "Blue Note", "/srv/blue-note", "http://localhost:3000");
/**
 * This project and the next share a company, and one folder lies in the other. That makes "Acme"
 * ambiguous and tests that the deeper path wins.
 */
const site = project("acme_site", "Acme Site", "Acme", "/srv/acme-site");
const app = project("acme_app", "Acme App", "Acme", "/srv/acme-site/app");
/**
 * "portal" comes from the address alone, so nobody who says "Portal" means this project.
 */
const yard = project("yard", "Brewery", "Hop Yard", "/srv/hops", "https://portal.hopyard.test");
const studio = project("vyra_bot", "vyra-bot", "", "/srv/vyra-bot");
const projects = [tea, note, site, app, yard, studio];

it("knows what the owner may call a project", () => {
  // The longest come first, and names of equal length keep the order in which they were collected.
  // The host label "teashop" is missing because "TeaShop" covers it.
  expect(buildProjectAliases(tea)).toEqual(["teashop.test", "Web Store", "Tea Shop", "WebStore", "tea-shop", "TeaShop"]);
  // "localhost" has no dot and gives no name.
  expect(buildProjectAliases(note)).toEqual(["Blue Note", "blue-note", "BlueNote"]);
  expect(buildProjectAliases(project("p1", "vyra-bot", "", ""))).toContain("daravor");
});

// "acme" fits two projects by company and falls to the first in the list. In the last title "Code"
// is dropped as an editor's name, but two projects remain, so none is chosen.
it.each<[WorkspaceSignals, string | undefined]>([
  [{ projectPath: "/SRV/acme-site/" }, "acme_site"],
  [{ projectPath: "/srv/acme-site/app/src" }, "acme_app"],
  [{ filePaths: ["c:/code/Tea-Shop/src/main.ts"] }, "tea"],
  [{ filePaths: ["/srv/blue-note-2/main.ts"] }, undefined],
  [{ companyEntityId: "tea_shop" }, "tea"],
  [{ companyEntityId: "acme" }, "acme_site"],
  [{ companyEntityId: "birch" }, undefined],
  [{ ideWindowTitle: "● main.ts - tea-shop - Cursor" }, "tea"],
  [{ ideWindowTitle: "Blue Note — Tea Shop — Code" }, undefined],
  [{}, undefined],
])("the signals %j belong to %s", (signals, id) => {
  expect(matchProjectFromWorkspaceSignals(projects, signals)?.id).toBe(id);
});

it.each([
  ["Make the header look like the one of tea shop", "tea"],
  ["Use the same colours as teashop.test", "tea"],
  ["Take the footer from Tea Shop", "tea"],
  ["How did we solve the cart at Tea Shop?", "tea"],
  ["Use Tea Shop's colours", "tea"],
  ["Send Tea Shop an invoice", undefined],
  ["Use the bank to pay Tea Shop", undefined],
  ["Write to Bob about Tea Shop", undefined],
  ["I would like the cart of Tea Shop repaired", undefined],
  ["Open the Tea Shop project", undefined],
  ["Make it like Blue Note", undefined],
  ["Make it like Tea Shop and Acme Site", undefined],
  ["Build it like vyra bot does", undefined],
])("the words %j take %s as a model", (prompt, id) => {
  expect(findReferencedProject(prompt, projects, "note")?.id).toBe(id);
});

it("tells of another project what was last said there, and nothing that acts", () => {
  const said = (content: string, more = {}) => ({ id: content, role: "user" as const, content, timestamp: 1, ...more });
  // Seven messages, of which the blank one and the receipt fall out. Of the five that remain the
  // last four are quoted, so "1" is missing from the summary below. The unclosed tag has to vanish
  // too, leaving "4 x".
  const messages = [said("1"), said("2"), said(" "), said("3", { isRoutedReceipt: true }), said("<vyra_speak>4</vyra_speak>\n<vyra_action>x"), said("5"), said("6")];
  const session = { id: "s", title: "", messages, createdAt: 1, updatedAt: 1 } as unknown as ChatSession;
  const summary = buildReadOnlyProjectReferenceSummary({ ...tea, masterPlanExcerpt: "# Tea\n\nGreen." }, [session]);
  expect(summary).toMatch(/^\[🔗 READ-ONLY CROSS-COMPANY REFERENCE SNAPSHOT FROM "Tea Shop" \(C:\\code\\tea-shop\)\]\n/);
  expect(summary).toContain("- Master Plan Excerpt: # Tea Green.\n- Recent Reference Messages:\n- [USER]: 2\n- [USER]: 4 x\n- [USER]: 5\n- [USER]: 6");
});

it("quotes the newest of several chats", () => {
  // All messages of one chat share a timestamp, so just the order between the chats is tested. The
  // newer chat is passed first: without sorting, the last four would be the old ones.
  const chat = (id: string, timestamp: number) =>
    ({ id, title: "", messages: [1, 2, 3, 4].map((number) => ({ id: `${id}${number}`, role: "user", content: `${id} ${number}`, timestamp })), createdAt: 1, updatedAt: timestamp }) as unknown as ChatSession;
  const summary = buildReadOnlyProjectReferenceSummary(tea, [chat("new", 9), chat("old", 1)]);
  expect(summary.match(/\[USER\]: \w+/g)).toEqual(Array.from({ length: 4 }, () => "[USER]: new"));
});

it("learns a company's services from tabs and logins, and keeps what it knows", () => {
  // No address speaks of payroll here; it follows from the accounting provider.
  expect(detectCompanyStack({}, ["https://app.qbo.intuit.com/"])).toEqual({ stack: { accountingProvider: "quickbooks", payrollProvider: "quickbooks_payroll" }, isDetected: true });
  // A field that is known is not searched for, so these signs count neither as a change nor as a
  // detection.
  expect(detectCompanyStack({ telephonyProvider: "telnyx" }, ["Twilio https://twilio.com", "https://openphone.com"])).toEqual({ stack: { telephonyProvider: "telnyx" }, isDetected: false });
  // "gusto" inside another site's name is no sign of the payroll provider.
  expect(detectCompanyStack({}, ["pasta-gusto.com", "app.xero.com"]).stack).toEqual({ accountingProvider: "xero" });
  // The order of the services decides between two signs, not the order of the addresses.
  expect(detectCompanyStack({}, ["https://openphone.com", "https://twilio.com"]).stack).toEqual({ telephonyProvider: "twilio" });
});

describe("a prompt written while working on Blue Note", () => {
  const lastRoute = { projectId: "tea", lastPromptText: "Buy cups", timestamp: 1000 };
  // `more` is spread last, so a case can replace any fact, such as the projects or the time.
  const classify = (prompt: string, more = {}) =>
    classifyCrossCompanyIntent({ prompt, projects, activeProjectId: "note", lastRoute: null, now: 2000, ...more });

  it.each([
    ["Tea Shop: buy new cups", "route_instant", "buy new cups", true],
    ["Hey Vyra, for the tea shop project: pay the invoice", "route_instant", "pay the invoice", true],
    ["In teashop.test: what did we decide about the colours?", "route_instant", "what did we decide about the colours?", true],
    ["Tea Shop's backlog: dark mode", "route_instant", "dark mode", false],
    ["Tea Shops notes: the oven is broken", "route_instant", "the oven is broken", false],
    ["Tea Shop queue: the weekly report", "route_queue_heavy", "the weekly report", undefined],
    ["Tea Shop: the new supplier is https://cups.test", "route_instant", "the new supplier is https://cups.test", true],
    ["Für Tea Shop: der Ofen ist kaputt", "route_instant", "der Ofen ist kaputt", true],
  ])("%j goes to the tea shop", (prompt, mode, cleanPrompt, mayBeTask) => {
    expect(classify(prompt)).toEqual({ mode, targetProject: tea, cleanPrompt, ...(mayBeTask !== undefined && { mayBeTask }) });
  });

  // Most of these name the shop without addressing it at the start and with a colon. "Acme:" is
  // addressed but two projects score 0 each, and such a tie stays. In "For tea shops:" the plural
  // is no name, as an added "s" counts only before a word like "notes" or "queue".
  it.each([
    "Make the header look like the one of Tea Shop",
    "For the tea shop project, log in to the bank and pay the invoice",
    "Add a note to Tea Shop: check the oven",
    "Send an offer to Tea Shop: 20 cups for 100 dollars",
    "For Tea Shop, we used Stripe. Do the same here.",
    "Tea Shop, our best customer, wants a discount",
    "Write to Tea Shop: we are late",
    "Add an invoice for Tea Shop: 20 cups",
    "Make a website for Tea Shop: green, with a cart",
    "Switch to the Tea Shop workspace",
    "Show me what is in the Tea Shop backlog",
    "Add that to the Tea Shop notes",
    "For Tea Shop, no wait, for Acme Site, fix the cart",
    "For Tea Shop, sorry, for Acme Site, fix the cart",
    "Per Tea Shop, we are late",
    "And for Tea Shop, too, please",
    "Blue Note: fix the menu",
    "Acme: fix the menu",
    "Portal: add a login",
    "Hey Vyra Bot: open the bank",
    "For tea shops: a list of suppliers",
    "Fix the menu",
    "Add this to that note: and pots",
    "",
  ])("%j stays", (prompt) => {
    // The prompt has to come back whole, with no address cut off.
    expect(classify(prompt)).toEqual({ mode: "none", cleanPrompt: prompt });
  });

  it("takes no everyday word for a project of that name", () => {
    const letters = project("letters", "Newsletter", "", "/srv/newsletter");
    expect(classify("For the newsletter, write something about spring", { projects: [letters] }).mode).toBe("none");
  });

  it("knows a company by its name as it is dictated or typed on a phone", () => {
    // Each name has one difficulty: "&", an apostrophe, "and", an article with a legal form, a
    // possessive, single letters and accents.
    const others = [project("smith", "Smith & Sons", "", "/srv/smith"), project("roofs", "O'Brien Roofs", "", "/srv/roofs"), project("pots", "Cups and Pots", "", "/srv/p"), project("kettle", "The Copper Kettle Ltd.", "", "/srv/k"), project("pizza", "Joe's Pizza", "", "/srv/j"), project("pipes", "A&T Plumbing", "", "/srv/a"), project("cafe", "Café Süd", "", "/srv/c")];
    const meant = ["Smith and Sons: call them back", "Für Smith und Sons: call them back", "O’Brien Roofs: call them back", "Cups & Pots: call them back", "For Copper Kettle: order tins", "joes pizza: order flour", "A and T Plumbing : order pipes", "for cafe sud: order milk", "Café Süd: order milk"].map((prompt) => classify(prompt, { projects: others }).targetProject?.id);
    expect(meant).toEqual(["smith", "smith", "roofs", "pots", "kettle", "pizza", "pipes", "cafe", "cafe"]);
  });

  // The last route was at 1000 and the clock stands at 2000, well within the ten minutes.
  it("goes on with the last route for a while", () => {
    const prompt = "Also add to that note: and pots";
    expect(classify(prompt, { lastRoute })).toEqual({
      mode: "route_followup", targetProject: tea, cleanPrompt: "and pots", previousPrompt: "Buy cups",
    });
    // The earlier prompt is itself a follow-up. Its prefix is removed, so that a chain of notes
    // doesn't grow with each link.
    const second = { ...lastRoute, lastPromptText: '[Follow-up to previous note "Buy cups"]: and pots' };
    expect(classify(prompt, { lastRoute: second })).toMatchObject({ previousPrompt: "and pots" });
    // 3,599,000 ms have passed, more than the 600,000 allowed.
    expect(classify(prompt, { lastRoute, now: 3_600_000 }).mode).toBe("none");
    // The owner is now in the project of the last route, so there is nowhere else to send it.
    expect(classify(prompt, { lastRoute, activeProjectId: "tea" }).mode).toBe("none");
  });

  it("takes the project whose folder it names where a company has several", () => {
    // The path in the prompt gives the site 8 points and its folder name 2 more. The app gets 0,
    // as its deeper path isn't named and "app" is too short to count, so the tie of plain "Acme:"
    // is broken.
    expect(classify("Acme: fix the menu in /srv/acme-site/menu.ts")).toMatchObject({ targetProject: site });
  });

  it("holds nobody up who has hundreds of projects", () => {
    const many = Array.from({ length: 600 }, (_, index) => project(`p${index}`, `Shop Number ${index}`, `Company ${index} & Sons`, `/srv/shop-${index}`));
    // The letter holds "like", so `findReferencedProject` gets past its first check and has to go
    // through the projects.
    const letter = "Write a long letter to my landlord about the heating, like the last one. ".repeat(10);
    expect(isQuick(() => [classify(letter, { projects: many }), findReferencedProject(letter, many, "p0")])).toBe(true);
  });
});
