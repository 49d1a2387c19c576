// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { projectHub } from "#projects/hub/project-hub.ts";
import { inPlanMode } from "../actions/guards/plan-mode-refusal.ts";
import type { ActivityLogEntry, AgentTab } from "../core/contract.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { noteRefusedSignIn } from "../sign-in/refused-sign-ins.ts";
import { findLiveHost } from "./browser-state-context.ts";
import { formatDevToolsDiagnosticReport } from "./devtools/devtools-report.ts";
import type { DevToolsDiagnostic } from "./devtools/page-diagnostic.ts";
import { formatOpenTabsSummary } from "./open-tabs.ts";
import { recentSecurityLines } from "./security-lines.ts";

it("lists the newest security events of the last half hour", () => {
  const now = new Date(2026, 0, 5, 9, 40).getTime();
  const entry = (minutesAgo: number, change: Partial<ActivityLogEntry>): ActivityLogEntry =>
    ({ id: "a", timestamp: now - minutesAgo * 60_000, actionType: "click", summary: "Clicked", url: "", status: "completed", ...change });
  const log = [
    entry(1, {}), entry(2, { status: "blocked", summary: inPlanMode('"click" was not run') }), entry(5, { actionType: "save_vault", summary: "Saved" }), entry(6, { summary: "Changed a PASSWORD field" }),
    ...Array.from({ length: 6 }, () => entry(7, { status: "blocked" })), entry(31, { status: "blocked" }),
  ];
  expect(recentSecurityLines(log, now)).toEqual([
    "[09:35:00] [COMPLETED] save_vault: Saved", "[09:34:00] [COMPLETED] click: Changed a PASSWORD field",
    ...Array.from({ length: 4 }, () => "[09:33:00] [BLOCKED] click: Clicked"),
  ]);
  expect(recentSecurityLines(log.slice(-1), now)).toEqual([]);
});

it("tells the model of one company nothing of another's sign-ins", async () => {
  const agent = createDockedBrowserAgent();
  await projectHub.createNewProject({ name: "Tea" });
  agent.logActivity("login", "Signed in as ana@tea.test");
  await projectHub.createNewProject({ name: "Coffee" });
  expect(agent.getDynamicBrowserStateContext()).not.toContain("ana@tea.test");
  await projectHub.selectProject(projectHub.getState().projects.find(({ name }) => name === "Tea")?.id ?? "");
  expect(agent.getDynamicBrowserStateContext()).toContain("ana@tea.test");
  projectHub.setProjectAside();
});

it("marks each tab with its account, and one of another company with that", () => {
  const tab: AgentTab = { id: "t1", url: "https://a.test/", title: "A", partition: "persist:a", signedInAccount: "ann@a.test", accountMatchStatus: "mismatch", userProtected: true };
  const other: AgentTab = { id: "t2", url: "https://b.test/", title: "", partition: "", accountMatchStatus: "unknown", userProtected: true, companyEntityId: "oak", companyName: "Oak" };
  const summary = formatOpenTabsSummary([tab, other], "t1", "tea");
  expect(summary).toContain("OPEN BROWSER TABS (2)");
  expect(summary).toContain('Tab 1 [ACTIVE]: "A" https://a.test/ [Signed-In: ann@a.test ⚠️ MISMATCH] | ');
  expect(summary).toMatch(/Tab 2: "Tab" https:\/\/b\.test\/ \[Company: Oak\] \[🖐️ User-Protected\]$/);
  // Also where it is in front, as after the owner has turned to another company.
  expect(formatOpenTabsSummary([other], "t2", "tea")).toContain("[Company: Oak]");
  expect(formatOpenTabsSummary([other], "t2", "oak")).not.toContain("Company");
  expect(formatOpenTabsSummary([], "", "")).toBe("");
});

it.each([
  [{ liveServerUrl: " https://www.Tea.test/shop " }, "tea.test"],
  [{ liveServerUrl: "", targetUrl: "http://localhost:3000" }, ""],
  [{ targetUrl: "[::1]:3000" }, ""],
  [{ targetUrl: "tea.test:8080/app" }, "tea.test"],
  [{ liveServerUrl: "https://", targetUrl: "https://tea.test" }, ""],
])("the live host of %j is %j", (project, host) => expect(findLiveHost(project)).toBe(host));

it("shows the model nothing of other companies", () => {
  const agent = createDockedBrowserAgent();
  const key = { id: "1", url: "", username: "", hasPassword: true, notes: "", updatedAt: 0, entryType: "api_key" } as const;
  agent.vaultEntries = [{ ...key, siteName: "Own key" }, { ...key, siteName: "Oak key", companyName: "Oak" }];
  const context = agent.getDynamicBrowserStateContext();
  expect(context).toContain("Own key");
  expect(context).not.toContain("Oak");
});

it("names the saved sign-in of the page until the site has refused it", () => {
  const agent = createDockedBrowserAgent();
  agent.vaultEntries = [{ id: "1", siteName: "Shop", url: "https://shop.test/", username: "ana@shop.test", hasPassword: true, notes: "", updatedAt: 0 }];
  agent.addTab({ url: "https://shop.test/login" });
  expect(agent.getDynamicBrowserStateContext()).toContain('Saved sign-in for this page: ana@shop.test ("Shop")');
  agent.vaultEntries = [...agent.vaultEntries, ...agent.vaultEntries.map((entry) => ({ ...entry, id: "2", username: "orders" }))];
  expect(agent.getDynamicBrowserStateContext()).toContain('means one: ana@shop.test ("Shop"), orders ("Shop")');
  noteRefusedSignIn(agent, "shop.test");
  expect(agent.getDynamicBrowserStateContext()).not.toContain("Saved sign-in");
  // Saved anew, perhaps in another window.
  agent.vaultEntries = agent.vaultEntries.map((entry) => ({ ...entry, updatedAt: Date.now() }));
  expect(agent.getDynamicBrowserStateContext()).toContain("Saved sign-in");
});

it("reports a page's diagnostic, each console line once", () => {
  const result: DevToolsDiagnostic = {
    isRecorded: false, url: "https://a.test/", title: "A", domContentLoadedMs: 1, loadCompleteMs: 2, jsHeapMemory: "N/A", totalDomNodes: 3, hasHorizontalOverflow: true,
    unlabeledButtons: 0, brokenImages: [], overlayText: "", slowResources: [], localKeys: ["cart"], sessionKeys: [], exceptions: [],
    consoleLogs: ["one", "two"], networkCalls: [{ method: "GET", url: "/api", status: 503, ok: false, error: "", durationMs: 7 }],
  };
  const report = formatDevToolsDiagnosticReport(result, ["two", "three"]);
  expect(report).toContain("\n\n--- CONSOLE ERRORS & WARNINGS (3) ---\ntwo\nthree\none\n\n");
  // What was heard before the page was loaded anew may be mended.
  expect(formatDevToolsDiagnosticReport({ ...result, isRecorded: true }, ["three"])).not.toContain("three");
  expect(report).toContain("[GET] /api -> HTTP 503 (FAILED, 7ms)");
  expect(report).toContain("localStorage (1): cart | sessionStorage (0): Empty");
  expect(formatDevToolsDiagnosticReport(null, [])).toBe("Chrome DevTools Inspection Error: Could not inspect page.");
});
