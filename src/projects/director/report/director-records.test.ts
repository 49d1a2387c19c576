// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import {
  giveBackEscalatedBugs,
  directorRecords, dropDirectorDirective, getOrCreateDirectorProjectRecord, markDirectorFixReady, recordDirectorPageAudit, recordDirectorQaResult, recordDirectorSectionCompleted,
  setDirectorReleaseMode, startDirectorDirective, upsertDirectorBug,
} from "./director-records.ts";
import { buildDirectorSpokenStatus, renderDirectorLiveReport } from "./live-report.ts";
import { triagePageHealth } from "./page-health-triage.ts";

/**
 * Capitals and the last slash in the path are deliberate: later steps spell it "\\work\\tea" and
 * "/work/tea" and must reach the same record.
 */
const project: SyncedProjectInfo = { projectName: "Tea shop", projectPath: "/work/Tea/", syncedAt: 0, routes: [], keyFiles: [] };
/**
 * The query lets a later report without it show that both addresses mean the same bug.
 */
const bug = { title: "The till throws", routeUrl: "http://localhost:3000/till?x=1", errorSummary: "TypeError" };
/**
 * Gives each bug as status and strikes, newest first, so one comparison covers order, state and
 * count.
 */
const statuses = () => getOrCreateDirectorProjectRecord(project).bugs.map(({ status, strikes }) => `${status} ${strikes}`);

// The records outlive a single test, and the counts and orders below hold only from an empty
// store.
beforeEach(() => directorRecords.update(() => []));

it("follows a bug from the report to the pass", () => {
  upsertDirectorBug(project, { ...bug, bridgeMessageId: "m1" });
  // Another spelling of the path and an address without the query still hit the first bug, which
  // gets its second strike instead of a twin.
  upsertDirectorBug({ ...project, projectPath: "\\work\\tea" }, { ...bug, routeUrl: "http://localhost:3000/till" });
  // The same title on the live site is a bug of its own. It comes in already escalated, with the
  // strikes it was given.
  upsertDirectorBug(project, { ...bug, routeUrl: "https://tea.example/till", escalated: true, strikes: 3, bridgeMessageId: "m2" });
  expect(statuses()).toEqual(["escalated_unresolved 3", "open_with_zerudoravoz 2"]);
  expect(markDirectorFixReady(project, { isLiveDeploy: false, title: "Till" }).activeStage).toBe("local_test_qa");
  // A failed check after the fix reopens the bug and raises its strikes from 2 to 3. The escalated
  // one is left as it was.
  recordDirectorQaResult(project, { passed: false, routeUrl: bug.routeUrl });
  expect(statuses()).toEqual(["escalated_unresolved 3", "open_with_zerudoravoz 3"]);
  // A pass doesn't settle an escalated bug: that one waits for the owner until it is given back.
  recordDirectorQaResult(project, { passed: true, routeUrl: bug.routeUrl });
  expect(statuses()).toEqual(["escalated_unresolved 3", "fixed_and_verified 3"]);
  // Once given back, the bug can be settled by the same kind of pass that left it alone a moment
  // ago.
  giveBackEscalatedBugs(project);
  recordDirectorQaResult(project, { passed: true, routeUrl: bug.routeUrl });
  expect(statuses()).toEqual(["fixed_and_verified 3", "fixed_and_verified 3"]);
  recordDirectorQaResult(project, { passed: true, routeUrl: bug.routeUrl, bugId: "m2" });
  // Reporting a mended bug again opens a new entry with one strike, and the old one stays as
  // history.
  upsertDirectorBug(project, bug);
  expect(statuses()).toEqual(["open_with_zerudoravoz 1", "fixed_and_verified 3", "fixed_and_verified 3"]);
  // The differently spelled path made no second project.
  expect(directorRecords.getState()).toHaveLength(1);
});

// One escalated bug and 61 mended ones make 62, of which 60 are kept. The escalated one is the
// oldest and would be the first to go by age alone; two mended ones make room instead.
it("keeps what is open, however much was mended since", () => {
  upsertDirectorBug(project, { ...bug, escalated: true });
  for (let number = 1; number <= 61; number += 1) {
    upsertDirectorBug(project, { ...bug, title: `Fault ${number}` });
    // Each fault is mended before the next arrives, so the escalated bug is the only unsettled one
    // when the list is cut.
    recordDirectorQaResult(project, { passed: true, routeUrl: bug.routeUrl });
  }
  const { bugs } = getOrCreateDirectorProjectRecord(project);
  expect([bugs.length, bugs[0]?.title, bugs.at(-1)?.status]).toEqual([60, "Fault 61", "escalated_unresolved"]);
});

// The directive and the section go through a pass on the test server and then one on the live
// site. Both flags must be true at the end, so the second pass may not wipe out what the first one
// noted.
it("counts a pass for the server that it was seen on", () => {
  startDirectorDirective(project, { id: "d1", title: "The till" });
  recordDirectorSectionCompleted(project, { id: "s1", title: "Drawer", content: "opens" });
  recordDirectorQaResult(project, { passed: true, routeUrl: bug.routeUrl });
  markDirectorFixReady(project, { isLiveDeploy: true, title: "The till" });
  // The address checked is the live one, and this pass closes the work.
  const { activeStage, completedSections } = recordDirectorQaResult(project, { passed: true, routeUrl: "https://tea.example" });
  expect(activeStage).toBe("live_verified_complete");
  // The directive has become a section under its own id and stands before "s1".
  expect(completedSections).toEqual(["d1", "s1"].map((id) => expect.objectContaining({ id, verifiedOnTestServer: true, verifiedOnLiveServer: true })));
});

it("counts no task as done that was taken back", () => {
  startDirectorDirective(project, { id: "d1", title: "The till" });
  // Only the path is given here, in lower case and without the last slash.
  dropDirectorDirective("/work/tea");
  // With the directive gone, a pass has nothing to count as completed and leaves the stage at
  // idle.
  const record = recordDirectorQaResult(project, { passed: true, routeUrl: bug.routeUrl });
  expect(record).toMatchObject({ activeStage: "idle", completedSections: [] });
  expect(buildDirectorSpokenStatus(record)).toContain("No milestones started yet.");
});

it("lets nobody but the owner raise the release policy", () => {
  // Plays a project synced with a release mode of its own, or with none, and reads back the mode
  // that the record then holds.
  const modeWith = (directorReleaseMode?: "full_auto_to_live" | "review_before_live") =>
    getOrCreateDirectorProjectRecord({ ...project, directorReleaseMode }).releaseMode;
  // Synced information asking for full auto doesn't lift the record above its cautious beginning.
  expect(modeWith("full_auto_to_live")).toBe("review_before_live");
  setDirectorReleaseMode(project, "full_auto_to_live");
  // The order of the two calls counts: the first shows that the owner's choice persists, the
  // second that synced information may lower it.
  expect([modeWith(), modeWith("review_before_live")]).toEqual(["full_auto_to_live", "review_before_live"]);
});

it("reports in the owner's words", () => {
  const empty = renderDirectorLiveReport(getOrCreateDirectorProjectRecord(project));
  for (const line of ["`idle`", "`Not configured`", "- No completed sections logged yet", "- ✅ Zero unresolved", "- No page audits"]) expect(empty).toContain(line);
  // Unflattened, the line break and "#" would start a heading in the Markdown report, and the
  // asterisks would turn bold. The line expected below has "A # B".
  upsertDirectorBug(project, { ...bug, title: "A\n# **B**" });
  recordDirectorPageAudit(project, { url: bug.routeUrl, healthy: false, consoleErrorCount: 1, httpErrorCount: 0 });
  const record = getOrCreateDirectorProjectRecord(project);
  expect(renderDirectorLiveReport(record)).toContain("- **[🔧 OPEN — WITH CODING AGENT (ZERUDORAVOZ)] A # B** (`test_server` @ `http://localhost:3000/till?x=1`, Attempt 1/3)");
  expect(buildDirectorSpokenStatus(record)).toContain("Found 1 total issue: 0 fixed and verified, and 1 still open with Zerudoravoz (A");
  // An escalated bug is counted apart: the number still open stays at 1, and this one is listed as
  // waiting for a decision.
  const given = upsertDirectorBug(project, { ...bug, title: "Given up", escalated: true });
  expect(buildDirectorSpokenStatus(given)).toContain("and 1 still open with Zerudoravoz (A");
  expect(buildDirectorSpokenStatus(given)).toContain(" and 1 waiting for your decision (Given up).");
  // The escalated bug is taken out of the store directly, since a pass wouldn't settle it and the
  // sentence for "all fixed" needs a record without it.
  directorRecords.update((records) => records.map((known) => ({ ...known, bugs: known.bugs.filter(({ title }) => title !== "Given up") })));
  expect(buildDirectorSpokenStatus(recordDirectorQaResult(project, { passed: true, routeUrl: bug.routeUrl }))).toBe(
    "Director status report for Tea shop: No milestones started yet. All 1 discovered error was fixed by Zerudoravoz and verified clean. Release policy is set to Review Before Live.",
  );
});

/**
 * A page with nothing wrong; each row below changes only what it is about.
 */
const page = { url: "http://localhost:3000/till", title: "", is404Page: false, devOverlayErrorText: "", consoleErrors: [], failedNetworkCalls: [] };
/**
 * The status is 502 unless a row says otherwise, and the address may be relative, as in "/x".
 */
const failed = (url: string, status = 502) => ({ failedNetworkCalls: [{ url, status, method: "" }] });

it.each([
  [{}, ""],
  [{ consoleErrors: ["GET /favicon.ico Uncaught Error", "ResizeObserver loop Uncaught Error", "Some warning"] }, ""],
  [{ url: "http://localhost:3000/log-in", is404Page: true }, ""],
  [failed("http://localhost:30001/x"), ""],
  [failed("/x", 404), ""],
  [failed("/x"), "HTTP 502 Server Error on /x"],
  [{ is404Page: true }, "404 Page Not Found on http://localhost:3000/till"],
  [{ consoleErrors: ["Uncaught (in promise) TypeError: x"], ...failed("/x") }, "Uncaught Runtime Exception: Uncaught (in promise) TypeError: x"],
])("finds what is wrong with a page that has %j", (more, bugTitle) => {
  // A page is healthy exactly when no title was found for a bug.
  expect(triagePageHealth({ ...page, ...more })).toMatchObject({ bugTitle, healthy: bugTitle === "" });
});

it("reports the same fault again only after a while", () => {
  // The clock is passed in as milliseconds, so the test needs no waiting.
  const reportsAt = (minutes: number) => triagePageHealth({ ...page, devOverlayErrorText: "Broken" }, minutes * 60_000).shouldAutoReportBug;
  // The calls build on each other: minute 0 reports, minute 9 is held back, minute 11 reports
  // again. The silent call at 9 doesn't restart the wait, or 11 would be held back too.
  expect([0, 9, 11].map(reportsAt)).toEqual([true, false, true]);
  // Another project's app, which runs at the same address now.
  expect(triagePageHealth({ ...page, devOverlayErrorText: "Broken", projectPath: "/work/oak" }, 12 * 60_000).shouldAutoReportBug).toBe(true);
});
