/*
 * Runs the path from a signal to a verdict without a browser: sessions are created from made-up
 * signals, page visits are recorded into them, and the gate judges what was recorded. The tables
 * first pin down how addresses are spelt and which routes a signal requires, since the later
 * verdicts compare those spellings. After that come the reasons for refusal, the redirects and
 * file names that may stand for a route, work without any page, and the text of a passed check.
 * Reasons are compared word for word and in order.
 */
import { expect, it } from "vitest";
import { buildQaPassSummary, computeQaRouteGate } from "./qa-gate.ts";
import { canonicalizeQaRoute, collectRequiredQaRoutes, createDirectorQaSession, recordQaRouteVisit, type QaVisitInput } from "./qa-routes.ts";

const server = "http://localhost:3000";
/**
 * An empty `requestedUrl` is recorded as the final address, so by default no redirect takes place.
 * With no `httpStatus` the visit counts as 200.
 */
const visitOf = (path: string, more: Partial<QaVisitInput> = {}): QaVisitInput => ({
  requestedUrl: "", finalUrl: server + path, title: "Tea", is404Page: false, devOverlayErrorText: "", consoleErrors: [], failedNetworkCalls: [],
  domCheckSummary: "", ...more,
});
const gateAfter = (visits: QaVisitInput[], liveConsoleErrors: string[] = []) => {
  // The routes are stored as "/clients?tab=notes" and "/dashboard": sorted, in lower-case view
  // values and without `x`, which chooses no view. The bare server address adds no "/" because
  // other routes are listed.
  const session = createDirectorQaSession({
    signalId: "m1", signalTitle: "Discount", targetUrl: server, targetRoutes: ["/dashboard", "/clients?tab=Notes&x=1"], signalContent: "",
  });
  // Order matters: a later visit to the same page takes the place of the earlier one.
  for (const visit of visits) recordQaRouteVisit(session, visit);
  return computeQaRouteGate({ session, liveConsoleErrors });
};
const clients = visitOf("/clients?tab=notes");

// The path keeps its case while parameter names and values lose theirs. Of two `tab` values the
// first wins, the pairs are sorted, and an empty value such as "TAB=" is dropped.
it.each([
  ["dashboard/", "/dashboard"],
  [`${server}/dashboard/?utm=1#top`, "/dashboard"],
  ["/Clients?view=List&tab=Notes&tab=x", "/Clients?tab=notes&view=list"],
  ["/?TAB=", "/"],
  ["localhost:3000/dashboard", "/dashboard"],
  [" ", ""],
])("writes %j as %j", (address, route) => expect(canonicalizeQaRoute(address)).toBe(route));

// The target address is a fallback when it is "/", but is always added when it has a path, as with
// /cart. "/administrators" must not pass for "/admin". Where the signal tells the app's address,
// localhost addresses with another origin are ignored: with 3000 told, port 8000 is only where the
// data come from.
it.each([
  [{ targetUrl: `${server}/`, content: "Mended /api/clients." }, ["/"]],
  [{ targetUrl: server, content: "See `/settings/team?tab=a`, (http://localhost:3000/tea.) and /administrators." }, ["/settings/team?tab=a", "/tea"]],
  [{ targetUrl: `${server}/cart`, targetRoutes: ["/api/x", "clients/"], content: "" }, ["/cart", "/clients"]],
  [{ targetUrl: server, targetRoutes: ["GET /cart (new total)", "`/clients`, jobs", "/orders/:id", "/tea?sort=a,b", "None"], content: "" }, ["/cart", "/clients", "/jobs", "/orders/:id", "/tea"]],
  [{ targetUrl: "http://localhost:4100", toldUrl: server, content: `The shop is at ${server}/tea, its data come from http://localhost:8000/docs.` }, ["/tea"]],
  [{ targetUrl: server, toldUrl: "localhost:3000", content: "Its data come from http://localhost:8000/docs." }, ["/"]],
  [{ targetUrl: server, content: "Neu: /portal/aufträge/offen." }, ["/portal/auftr%C3%A4ge/offen"]],
])("requires for %j the routes %j", (signal, routes) => expect(collectRequiredQaRoutes(signal)).toEqual(routes));

// Columns are the name, the visits, the errors still in the live console, and the complete list of
// reasons. The failed request to /api/x is not the page's own call, so the page keeps status 200
// and is still reported as 500. The last row has the same error text three times, on two pages and
// in the console, and it counts once.
it.each<[string, QaVisitInput[], string[], string[]]>([
  ["clean visits", [visitOf("/dashboard"), clients], [], []],
  ["no visit", [], [], ["No real browser route navigation occurred during this QA turn."]],
  ["other pages only", [visitOf("/about")], [], [
    "Zero non-login target routes were successfully verified in this turn.", "Unvisited required route(s): /clients?tab=notes, /dashboard",
  ]],
  ["a sign-in page", [clients, visitOf("/login", { requestedUrl: `${server}/dashboard` })], [], [
    `Unexpected /login redirect on route(s): /dashboard -> ${server}/login`,
  ]],
  ["status 500", [clients, visitOf("/dashboard", { httpStatus: 500 })], [], ["HTTP error status on route(s): /dashboard (HTTP 500)"]],
  ["a missing page", [clients, visitOf("/dashboard", { is404Page: true })], [], ["HTTP error status on route(s): /dashboard (HTTP 404)"]],
  ["a failed request", [clients, visitOf("/dashboard", { failedNetworkCalls: [{ url: "/api/x", status: 503, method: "GET" }] })], [], [
    "HTTP error status on route(s): /dashboard (HTTP 500)",
  ]],
  ["an error that was mended since", [clients, visitOf("/dashboard", { consoleErrors: ["Uncaught Error"] }), visitOf("/dashboard")], [], []],
  ["one error on two pages", ["/dashboard", "/clients?tab=notes"].map((path) => visitOf(path, { consoleErrors: ["Uncaught Error"] })), ["Uncaught Error"], [
    "Console/runtime errors detected (1).",
  ]],
])("judges %s", (_name, visits, errors, reasons) => {
  // `toMatchObject` lets the verdict have further fields, but arrays must agree in length, so an
  // extra reason fails the test.
  expect(gateAfter(visits, errors)).toMatchObject({ allowed: reasons.length === 0, reasons });
});

// The first row visits /home twice: the redirect from "/" rewrites the required route to /home, so
// the second visit, which no longer mentions "/", still satisfies it. Redirects count only to a
// page below, to the same page under a language prefix, or from a sign-in page into the app. A
// pattern needs the same number of path parts, so /orders is not /orders/[id].
it.each<[string, string, QaVisitInput[], boolean]>([
  ["the start page that the app leads on to, also when it is read again", "/", [visitOf("/home", { requestedUrl: server }), visitOf("/home")], true],
  ["the sign-in page before it", "/", [visitOf("/login", { requestedUrl: server })], false],
  ["a sign-in page by another name", "/", [visitOf("/auth", { requestedUrl: server })], false],
  ["the page in the visitor's language", "/dashboard", [visitOf("/de/dashboard", { requestedUrl: `${server}/dashboard` })], true],
  ["the app", "/login", [visitOf("/dashboard", { requestedUrl: `${server}/login` })], true],
  ["another page in the visitor's language", "/admin", [visitOf("/de/dashboard", { requestedUrl: `${server}/admin` })], false],
  ["the start page by its file", "/index.html", [visitOf("/", { requestedUrl: `${server}/index.html` })], true],
  ["a page that the server calls by its name alone", "/about.html?tab=team", [visitOf("/about?tab=team")], true],
  ["another file of the section", "/about/team.html", [visitOf("/about")], false],
  ["the first page of a section", "/settings", [visitOf("/settings/profile", { requestedUrl: `${server}/settings` })], true],
  ["another page than the one that was asked for", "/settings", [visitOf("/home", { requestedUrl: `${server}/settings` })], false],
  ["one of the pages that a pattern names", "/orders/:id", [visitOf("/orders/12?tab=notes")], true],
  ["their list", "/orders/[id]", [visitOf("/orders")], false],
])("takes %s for %s: %#", (_name, route, visits, isAllowed) => {
  const session = createDirectorQaSession({ signalId: "m1", signalTitle: "", targetUrl: server, targetRoutes: [route], signalContent: "" });
  for (const visit of visits) recordQaRouteVisit(session, visit);
  expect(computeQaRouteGate({ session, liveConsoleErrors: [] }).allowed).toBe(isAllowed);
});

// An empty list of documents still makes the work pageless, since only `undefined` means that
// there are pages to visit. A failed run decides even where the text was read.
it.each([
  ["a text that nobody has read", ["README.md"], {}, ["Nobody has read README.md."]],
  ["a text that was read", ["README.md"], { readDocuments: ["README.md"] }, []],
  ["code that was never run", [], {}, ["Nothing that tests the work has been run."]],
  ["tests that pass", [], { lastRun: { command: "npm test", hasPassed: true } }, []],
  ["tests that fail", ["README.md"], { readDocuments: ["README.md"], lastRun: { command: "npm test", hasPassed: false } }, ['"npm test" ended with an error.']],
])("judges work without a page by what fits it: %s", (_name, pagelessDocuments, seen, reasons) => {
  const session = createDirectorQaSession({ signalId: "m1", signalTitle: "Notes", targetUrl: server, signalContent: "", pagelessDocuments });
  // Fills in what the check would have gathered meanwhile; `?? {}` merely satisfies the type, as
  // each row sets `pagelessDocuments`.
  Object.assign(session.pageless ?? {}, seen);
  // The console error is passed in on purpose: it belongs to some page and must not weigh on work
  // that has none.
  expect(computeQaRouteGate({ session, liveConsoleErrors: ["TypeError of another page"] })).toMatchObject({ allowed: reasons.length === 0, reasons });
});

it("tells what was seen, and nothing hollow", () => {
  // /dashboard is visited first but listed second, as the summary follows the sorted required
  // routes. Its DOM summary takes the place of the title.
  const gate = gateAfter([visitOf("/dashboard", { domCheckSummary: "3 buttons" }), clients]);
  const lines = buildQaPassSummary({ milestoneTitle: "", gate, extraNotes: "Verified working on Virtual Screen." }).split("\n");
  // The whole text is compared, which also proves that the stock note left no "Findings:" line.
  expect(lines).toEqual([
    "QA Verification PASSED — Active Milestone", "Verified Routes (2):",
    `- ${server}/clients?tab=notes (HTTP 200, consoleErrors: 0 | Title: "Tea")`,
    `- ${server}/dashboard (HTTP 200, consoleErrors: 0 | DOM: 3 buttons)`,
    "Console Errors Total: 0",
  ]);
});
