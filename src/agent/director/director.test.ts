// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { completeSteps } from "#bots/manager/checklist.ts";
import type { BridgeMessage, BridgeProgram, NewBridgeMessage, SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { storeIntentClassification } from "#conversation/intent/session-intent.ts";
import { makeClassification } from "#conversation/intent/task-intent.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { getTurnSessionId, setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { getShellBridge, setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { enqueueFeatureIntoMasterPlanBacklog, lastErrorOf, markBacklogMilestoneInProgress } from "#projects/coder/bridge-plan-state.ts";
import { resetQaBounceStrikes } from "#projects/coder/qa-bounce-strikes.ts";
import type { E2eQaPlan } from "#projects/director/qa/e2e-plan.ts";
import { directorRecords, getOrCreateDirectorProjectRecord, markDirectorFixReady, setDirectorStage, upsertDirectorBug } from "#projects/director/report/director-records.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { updateSettings } from "#settings/settings-store.ts";
import type { WritableAgent } from "../browser/core/contract.ts";
import { dockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";
import { joinDocuments, type PageReading } from "../browser/snapshot/page-reading.ts";
import { directZerudoravozTask } from "../ide-bridge/bridge-methods.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { emitDirectorVoiceCallout, errorsOfApp, isAutonomousDirectorModeActive } from "./director-mode.ts";
import { tellFaults } from "./found-faults.ts";
import { turnChecksTo } from "#workbench/studio/security/check-project.ts";
import { directReading } from "./qa/audit-page.ts";
import { markBugVerified } from "./qa/mark-verified.ts";
import { endDirectorQaRun, ensureDirectorQaTerminalBridgeVerdict, startDirectorQaRun } from "./qa/qa-run.ts";
import { noteRequestedAddress, resolveDirectorSpokenSectionInfo } from "./qa/spoken-sections.ts";
import { watchControls } from "./qa/unresponsive-controls.ts";
import { setProjectDirectorReleaseMode, triggerLiveServerDeployment } from "./release/live-release.ts";
import { enforceDirectorTabIsolation } from "./release/tab-isolation.ts";
import { reportBug } from "./report-bug.ts";

/**
 * One agent object serves all the tests. beforeEach puts back the fields it lists and no others,
 * so a run, a plan or tabs that a test leaves behind are still there for the next one. That is why
 * several tests set activeDirectorQaSession to null before they begin.
 */
const agent: WritableAgent = dockedBrowserAgent;

const server = "http://localhost:3000";
/**
 * Has both a test server and a live server, so a test can tell which of the two a page belongs to.
 * Tests that need another project spread this object into a new one and leave it unchanged.
 */
const projectInfo: SyncedProjectInfo = {
  projectName: "Tea shop", projectPath: "/tea", syncedAt: 0, routes: [], keyFiles: [], testServerUrl: server, liveServerUrl: "https://tea.example",
};
/**
 * The delivery that most runs are about. Its timestamp of 1 leaves room for a message before it
 * (0) and one after it (2), and its open status is what lets it count as waiting.
 */
const fix: BridgeMessage = {
  id: "br_fix", timestamp: 1, sender: "cursor", type: "fix_ready", title: "M4 Discount", content: "", url: server, consoleErrors: [], status: "open",
};
/**
 * Not connected by default: beforeEach sets bridgePrograms to an empty list, and a test that needs
 * a coding program puts this one in.
 */
const program: BridgeProgram = { id: "prog", platform: "cursor", label: "Cursor", addedAt: 1, lastSeenAt: 1, isConnected: true, projectPath: "" };
/**
 * Stands in for the project folder, by relative path. The write stub changes it in place, so a
 * test can compare the whole text of the plan after a verdict.
 */
let files: Record<string, string>;
const changeBegin = vi.fn<NonNullable<ShellBridge["changeBegin"]>>(async () => ({ ok: true, begun: "tick" }));
const guard = vi.fn<NonNullable<ShellBridge["browserSetDirectorNetworkGuard"]>>(async () => {});
/** What the page's own records hold. */
let exceptions: string[];
/** The docked page goes on by itself, without loading anything. */
let loadedAt: number;

// The order matters little here, but each part does: strikes are counted by project name and would
// otherwise add up over the tests, and the records in the store would bring their bugs and stages
// along.
beforeEach(async () => {
  localStorage.clear();
  directorRecords.update(() => []);
  resetQaBounceStrikes(projectInfo.projectName);
  // Written with CRLF line ends and a second open milestone, so that a tick which rewrites line
  // ends or touches the neighbour shows up.
  files = { "MASTER_PLAN.md": "- [ ] M4 Discount\r\n- [ ] M5 Mails\r\n" };
  exceptions = [];
  loadedAt = 1;
  // Belongs to one test, since the stub below closes over it. New messages go to the front.
  let messages = [fix];
  setShellBridge({
    browserSetDirectorNetworkGuard: guard.mockClear(),
    changeBegin: changeBegin.mockClear(),
    // The fields of the fix serve as defaults, and the message's own fields win. With one message
    // there, the next gets the id br_1 and timestamp 2. A message that brings a known id replaces
    // the old one instead of standing beside it.
    bridgePostMessage: async (message: NewBridgeMessage) => {
      const posted = { ...fix, id: `br_${messages.length}`, timestamp: messages.length + 1, ...message } as BridgeMessage;
      return (messages = [posted, ...messages.filter(({ id }) => id !== posted.id)]);
    },
    // A missing file is answered with a text, not with an exception, so callers have to recognise
    // that text.
    projectReadFile: async (_folder: string, file: string) => files[file] ?? `File not found: ${file}`,
    projectsWriteFile: async ({ relativePath, content }: { relativePath: string; content: string }) => {
      files[relativePath] = content;
      return { ok: true, files: [] };
    },
  } as unknown as ShellBridge);
  await updateSettings((settings) => ({ ...settings, directorQaEnabled: true }));
  // Answers whatever script is run in the page with the same records. The two variables are read
  // at the time of the call, so a test changes what the page has run into by assigning them
  // between two readings.
  vi.spyOn(agent, "execScriptInPage").mockImplementation(async () => ({ ok: true, value: { exceptions, loadedAt } }));
  Object.assign(agent, { projectInfo, bridgeMessages: [fix], bridgePrograms: [], recentConsoleErrors: [], currentUrl: `${server}/`, controlMode: "agent", lastSnapshotWas404: false });
});

/**
 * Without an argument the run belongs to the waiting fix, and a verdict can close that message.
 * Another id, such as br_run, names no message in the list. Routes left out mean an empty list.
 */
function startRun(signalId = fix.id, ...targetRoutes: string[]): void {
  startDirectorQaRun(agent, { signalId, signalTitle: fix.title, targetUrl: server, targetRoutes, signalContent: "" });
}

/**
 * Takes the same way as a real reading, with "page" as the snapshot. directReading puts its
 * reports in front of the snapshot, so a result of exactly "page" means that nothing was added for
 * the model.
 */
async function read(path: string, httpStatus = 200): Promise<string> {
  agent.currentUrl = server + path;
  // Only the fields that the audit reads are filled in. satisfies still checks their names and
  // types, which the cast in the next line alone would not do.
  const page = { url: agent.currentUrl, title: path, text: "", elements: [], httpStatus, devError: "" } satisfies Partial<PageReading>;
  return directReading(agent, page as unknown as ReturnType<typeof joinDocuments>, "page");
}

/**
 * The list has the newest message first, so it is turned round to give the reports in the order in
 * which they were sent.
 */
const reports = () => agent.bridgeMessages.filter(({ type }) => type === "bug_report").map(({ title, url }) => `${title} @ ${url}`).toReversed();

it("verifies what works: the plan is ticked as it was written, and the message is closed with the faults before it", async () => {
  const bug = { ...fix, type: "bug_report" };
  // The fix has timestamp 1. The fault with 0 was known when it was delivered and is closed with
  // it, while the one with 2 came afterwards and has to stay open.
  agent.bridgeMessages = [{ ...bug, id: "later", timestamp: 2 }, fix, { ...bug, id: "earlier", timestamp: 0 }];
  startRun(fix.id, "/discount");
  expect(await read("/discount")).toBe("page");
  expect(await ensureDirectorQaTerminalBridgeVerdict(agent)).toBe('✅ Verified: M4 Discount. "M4 Discount" is ticked in MASTER_PLAN.md.');
  expect(files["MASTER_PLAN.md"]).toBe("- [x] M4 Discount\r\n- [ ] M5 Mails\r\n");
  expect(agent.bridgeMessages.filter(({ status }) => status === "open")).toMatchObject([{ id: "later" }]);
});

// No run is started by hand: the owner's words match ownersCheck and a fix waits, which is enough
// for directReading to start one under the id of that fix.
it("begins the check that the owner asks for in his own words, in front of his app with a fix that waits", async () => {
  agent.activeDirectorQaSession = null;
  agent.lastUserPromptText = "Verify the fix";
  setPinnedPrompt(getTurnSessionId(), agent.lastUserPromptText);
  expect(await read("/")).toBe("page");
  expect(agent.activeDirectorQaSession).toMatchObject({ signalId: fix.id });
  expect(await ensureDirectorQaTerminalBridgeVerdict(agent)).toContain("✅ Verified: M4 Discount.");
  // The same words a second time start nothing. The verdict has closed the fix, and the project
  // has no masterPlanExcerpt with an open phase that could be checked instead.
  agent.activeDirectorQaSession = null;
  await read("/");
  expect(agent.activeDirectorQaSession).toBeNull();
  // Empties the pinned request, so that later tests don't read it as a wish for a check.
  setPinnedPrompt(getTurnSessionId(), "");
});

it("reports each broken page once, and a clean page after it is clean", async () => {
  startRun("br_run", "/throws", "/broken", "/fine");
  exceptions = ["app.js:1 Uncaught TypeError: tea is undefined"];
  // The agent's own list gets the error too and isn't emptied before the later readings. The audit
  // goes by the page's records, so /fine still comes out clean.
  agent.recentConsoleErrors = ["Uncaught TypeError: tea is undefined"];
  // The report names the two routes that are left, and the snapshot follows after a blank line, so
  // the model still gets the page itself.
  expect(await read("/throws")).toMatch(/AUTO-BUG-REPORT[\s\S]*still to be checked: \/broken, \/fine\n\npage$/);
  exceptions = [];
  // There is no exception this time. The status of 500 alone makes the page count as a failed
  // call.
  await read("/broken", 500);
  expect(await read("/fine")).toBe("page");
  expect(await ensureDirectorQaTerminalBridgeVerdict(agent)).toBeNull();
  expect(reports()).toEqual([
    `Uncaught Runtime Exception: app.js:1 Uncaught TypeError: tea is undefined @ ${server}/throws`,
    `HTTP 500 Server Error on ${server}/broken @ ${server}/broken`,
  ]);
  const { bugs, pageAudits } = getOrCreateDirectorProjectRecord(projectInfo);
  // Two different faults get one strike each instead of two on one count. The audits are listed
  // from the newest, so the healthy one is /fine.
  expect([bugs.map(({ strikes }) => strikes), pageAudits.map(({ healthy }) => healthy)]).toEqual([[1, 1], [true, false, false]]);
});

// The audit drops the requested address when it meets a page outside the project. Otherwise
// /orders would be noted as the answer to the address on the other site. The visit therefore names
// /orders itself, and "/" remains to be visited.
it("takes no page of the app for the answer to another site's address", async () => {
  startRun("br_run", "/");
  noteRequestedAddress(agent, "https://docs.example/");
  const elsewhere = { url: "https://docs.example/", title: "", text: "", elements: [], httpStatus: 200, devError: "" } satisfies Partial<PageReading>;
  await directReading(agent, elsewhere as unknown as ReturnType<typeof joinDocuments>, "page");
  await read("/orders");
  expect(agent.activeDirectorQaSession).toMatchObject({ requiredRoutes: ["/"], visitedRoutes: [{ requestedUrl: `${server}/orders` }] });
});

// The records keep the same exception during all three readings. With loadedAt at 1, the first
// page that shows it keeps it, which gives 1 error for /throws and 0 for /fine.
it("blames no page for what another has thrown before, in an app that loads only once", async () => {
  startRun("br_run", "/throws", "/fine");
  exceptions = ["app.js:1 Uncaught TypeError: milk is undefined"];
  await read("/throws");
  expect(await read("/fine")).toBe("page");
  expect(agent.activeDirectorQaSession?.visitedRoutes.map(({ consoleErrors }) => consoleErrors.length)).toEqual([1, 0]);
  // A new load makes the same text a new fault, and now /fine is the first page to show it. Its
  // earlier visit is replaced, so there are still two entries: 1 and 1.
  loadedAt = 2;
  await read("/fine");
  expect(agent.activeDirectorQaSession?.visitedRoutes.map(({ consoleErrors }) => consoleErrors.length)).toEqual([1, 1]);
});

it("tells the program of a sign-in page in the way, and gives up after three rejected deliveries", async () => {
  const verdicts = [];
  // A bug that was known and handed back as mended before the runs. The rejected deliveries have
  // to open it again, and the test looks at its strikes at the end.
  upsertDirectorBug(projectInfo, { title: "The till throws", routeUrl: server, errorSummary: "" });
  markDirectorFixReady(projectInfo, { isLiveDeploy: false, title: "Till" });
  for (const run of ["br_a", "br_b", "br_c"]) {
    startRun(run, "/accounting");
    // Set anew in each round, because the audit empties it after every page. Without it, nothing
    // would show that /accounting was asked for when /login appeared.
    agent.lastRequestedNavigateUrl = `${server}/accounting`;
    await read("/login");
    verdicts.push(await ensureDirectorQaTerminalBridgeVerdict(agent));
  }
  expect(verdicts).toEqual([expect.stringMatching(/^\[QA_STUCK_ON_LOGIN\]/), expect.stringMatching(/^\[QA_STUCK/), expect.stringContaining("3-Strike")]);
  // Three runs, but two reports: the third rejection goes to the owner as an escalation and isn't
  // sent to the program.
  expect(reports()).toHaveLength(2);
  expect(getOrCreateDirectorProjectRecord(projectInfo).bugs.at(-1)).toMatchObject({ title: "The till throws", status: "open_with_zerudoravoz", strikes: 2 });
});

// Three names for one milestone with the same fault. If each name had its own count, none would
// get past one strike, and the third report would not escalate.
it("counts the rejections of what a program delivers together, whatever the milestone is called each time", async () => {
  const escalations = [];
  for (const targetMilestone of ["M4", "Discount", "M4 Discount"]) {
    startRun(`br_${targetMilestone}`);
    escalations.push((await reportBug(agent, { title: "10 % off", content: "", url: `${server}/`, targetMilestone })).escalation !== "");
  }
  expect(escalations).toEqual([false, false, true]);
});

it("calls nobody's work rejected without a coding program, and gives one all its tries again when the owner has decided", async () => {
  // Without a run there is no delivery under test, so whether a rejection counts depends on a
  // program being connected.
  agent.activeDirectorQaSession = null;
  const report = async () => (await reportBug(agent, { title: "10 % off", content: "", url: `${server}/` })).escalation !== "";
  const reportThrice = async () => [await report(), await report(), await report()];
  expect(await reportThrice()).toEqual([false, false, false]);
  agent.bridgePrograms = [program];
  // The three reports made without a program have left no strikes. Had they counted, the first
  // report here would already escalate, not the third.
  expect(await reportThrice()).toEqual([false, false, true]);
  // An order with the owner's decision starts the count again, so what would have been a fourth
  // rejection is an ordinary report.
  await directZerudoravozTask(agent, "Write the discount anew", "");
  expect(await report()).toBe(false);
});

it("verifies a test that has ended in the owner's mail, whatever that site has printed", async () => {
  // The project stands at checking the live site, but the run is on the test server. A pass there
  // must not complete the live check, which the stage at the end shows.
  setDirectorStage(projectInfo, "live_verify_qa");
  startRun();
  await read("/");
  // The browser has moved on to a site outside the project, and the errors in the agent's list
  // come from there. They must not hold back the verdict on the app.
  Object.assign(agent, { currentUrl: "https://mail.example/", recentConsoleErrors: ["Uncaught Error: blocked by client"] });
  expect(await ensureDirectorQaTerminalBridgeVerdict(agent)).toContain("✅ Verified: M4 Discount.");
  expect(getOrCreateDirectorProjectRecord(projectInfo).activeStage).not.toBe("live_verified_complete");

  // The site under test counts also where the project doesn't name it.
  startDirectorQaRun(agent, { signalId: "br_staging", signalTitle: "", targetUrl: "https://staging.example/", targetRoutes: [], signalContent: "" });
  // The list of errors stays the same for both expectations. Only the current address changes: the
  // mail site's errors don't count, and those on the run's own target do.
  expect(errorsOfApp(agent)).toEqual([]);
  agent.currentUrl = "https://staging.example/cart";
  expect(errorsOfApp(agent)).toHaveLength(1);
});

it("leaves a test alone that begins while the last one's verdict is on its way", async () => {
  startRun();
  await read("/");
  // Deliberately not awaited: the next run has to begin while this verdict is still writing. If
  // the verdict marked whatever run is current when it finishes, br_next would count as decided
  // without a single page read.
  const verdict = ensureDirectorQaTerminalBridgeVerdict(agent);
  startRun("br_next");
  await verdict;
  expect(agent.activeDirectorQaSession).toMatchObject({ signalId: "br_next", terminalVerdictEmitted: false });
});

it("tells the owner what it has found, and who has it", async () => {
  // Faults are kept under the task object itself, and noteFault finds it through the task at work.
  // So the task is set before the page is read and passed by hand afterwards.
  const task = currentTask();
  setTaskAtWork(task);
  startRun();
  exceptions = ["app.js:1 Uncaught TypeError: tea is undefined"];
  await read("/till");
  setTaskAtWork(null);
  expect(tellFaults(agent, task)).toMatch(/TypeError: tea is undefined \(http:\/\/localhost:3000\/till\)\n\nNo coding program is connected/);
  // A copy with the same fields is another key in the WeakMap, so nothing is found under it.
  expect(tellFaults(agent, { ...task })).toBe("");
});

// The run's page was clean, and the fault comes from a direct call of reportBug. A claim that all
// works, made later in the same run, must not outweigh it.
it("never verifies what it has reported, and keeps that with the milestone", async () => {
  enqueueFeatureIntoMasterPlanBacklog({ featureTitle: fix.title });
  markBacklogMilestoneInProgress(fix.title);
  startRun();
  await read("/");
  await reportBug(agent, { title: "10 % off", content: "20 % expected", url: `${server}/` });
  expect(await markBugVerified(agent, { passed: true, notes: "Works." })).toMatchObject({ isVerified: false });
  expect(getOrCreateDirectorProjectRecord(projectInfo).bugs).toMatchObject([{ status: "open_with_zerudoravoz" }]);
  // The milestone keeps the title of the report, not its content.
  expect(lastErrorOf(fix.title)).toBe("10 % off");
});

it("keeps the turn when a fault's report doesn't get through", async () => {
  agent.bridgePrograms = [program];
  const takeBack = vi.spyOn(projectHub, "forceReclaimTurnBaton");
  // Copies the bridge of this test and swaps one method, so everything up to the posting works as
  // usual and only the delivery fails.
  setShellBridge({ ...getShellBridge(), bridgePostMessage: () => Promise.reject(new Error("The disk is full.")) } as unknown as ShellBridge);
  await expect(reportBug(agent, { title: "10 % off", content: "", url: `${server}/` })).rejects.toThrow("The disk is full.");
  // The program never got the report, so it must not hold the turn. The error still reaches the
  // caller, and a report made by an audit then ends in the catch of directReading.
  expect(takeBack).toHaveBeenCalledOnce();
});

// Three things point to the live site: the stage, the pinned words, which are marked as not the
// owner's, and the last prompt. The run's own target is the test server, and that decides.
it("keeps a test on this computer off the live site, whatever was checked before and whatever a program writes", async () => {
  const navigate = vi.spyOn(agent, "navigateToUrl").mockResolvedValue({ ok: true });
  setDirectorStage(projectInfo, "live_verify_qa");
  setPinnedPrompt(getTurnSessionId(), "Check the live site", { isOwners: false });
  agent.lastUserPromptText = "Check the live site";
  startRun();
  expect(await read("/clients")).toBe("page");
  expect(navigate).not.toHaveBeenCalled();
});

it("tests a website that has no test server where it is", async () => {
  const navigate = vi.spyOn(agent, "navigateToUrl").mockResolvedValue({ ok: true });
  storeIntentClassification(getTurnSessionId(), makeClassification({ kind: "software_director_or_qa", confidence: 1, source: "fast_path" }));
  agent.lastUserPromptText = "Run QA on our website";
  setPinnedPrompt(getTurnSessionId(), agent.lastUserPromptText);
  agent.activeDirectorQaSession = null;
  const open = async (testServerUrl: string) => {
    agent.projectInfo = { ...projectInfo, testServerUrl };
    agent.currentUrl = "https://tea.example/";
    const page = { url: agent.currentUrl, title: "", text: "", elements: [], httpStatus: 200, devError: "" } satisfies Partial<PageReading>;
    await directReading(agent, page as unknown as ReturnType<typeof joinDocuments>, "page");
    return navigate.mock.calls.length;
  };
  // The calls are counted over both rounds. The first, without a test server, adds none; the
  // second adds one, because the project now has a server where the test belongs.
  const moves = [await open(""), await open(server)];
  navigate.mockClear();
  setPinnedPrompt(getTurnSessionId(), "");
  expect(moves).toEqual([0, 1]);
});

it("takes no task in another project for a part of a functional test that was left open", () => {
  storeIntentClassification(getTurnSessionId(), makeClassification({ kind: "software_director_or_qa", confidence: 1, source: "fast_path" }));
  agent.activeDirectorQaSession = null;
  // The open plan counts for the project at /tea although it is written as /Tea/: neither case nor
  // a slash at the end makes it another project. /oak is one, so its plan doesn't put this task
  // into testing.
  const isTesting = ["/Tea/", "/oak"].map((projectPath) => {
    agent.activeE2eQaPlan = { projectPath } as E2eQaPlan;
    return isAutonomousDirectorModeActive(agent);
  });
  // Taken away by hand, as beforeEach doesn't reset the plan.
  agent.activeE2eQaPlan = null;
  expect(isTesting).toEqual([true, false]);
});

it("reports a button that does nothing after three tries, not one that works", async () => {
  startRun();
  // Each press follows a reading of the page, so watchControls can compare what is shown now with
  // what was there at the press before.
  const press = async (path: string) => {
    await read(path);
    await watchControls(agent, { tool: "click", target: "#3" }, "Pay");
  };
  // The first three presses each meet another page than the one before, which is what a working
  // button looks like. From the third on the page stays /a. Two more presses there are still no
  // report, and only the next makes three without a change.
  for (const path of ["/a", "/b", "/a", "/a", "/a"]) await press(path);
  expect(reports()).toEqual([]);
  await press("/a");
  expect(reports()).toEqual([expect.stringContaining('click on "Pay" produced zero URL/DOM change after 3')]);
});

it("gives no order to go live that nobody would get, and says who gets it late", async () => {
  // Stands for a click in the app's own window, so a refusal here is about the missing program and
  // not about who asks.
  const order = () => triggerLiveServerDeployment(agent, "", { source: "host_ui", userGestureTrusted: true });
  await expect(order()).rejects.toThrow("No coding program is connected");
  // A refused order leaves no trace: no message is posted and the stage doesn't move. Otherwise
  // the project would seem to be on its way to the live site.
  expect([agent.bridgeMessages, getOrCreateDirectorProjectRecord(projectInfo).activeStage]).toEqual([[fix], "idle"]);
  await setProjectDirectorReleaseMode(agent, "full_auto_to_live", { source: "host_ui", userGestureTrusted: true });
  markDirectorFixReady(projectInfo, { isLiveDeploy: false, title: "" });
  // M4 is the only entry, so nothing in the plan is open once it is ticked.
  files["MASTER_PLAN.md"] = "- [ ] M4 Discount";
  startRun();
  await read("/");
  expect(await ensureDirectorQaTerminalBridgeVerdict(agent)).toContain("the order to go live did not get through. No coding program is connected");
  // The pass itself stands. Only the order failed, so the project waits for the owner, who can
  // give it later.
  expect(getOrCreateDirectorProjectRecord(projectInfo).activeStage).toBe("awaiting_live_approval");
  // A program that is known but not running is different from none: the order is taken, and the
  // answer says that it has to wait.
  agent.bridgePrograms = [{ ...program, isConnected: false }];
  expect(await order()).toContain("Cursor isn't running");
});

it("goes live by itself only after the owner's own click", async () => {
  agent.bridgePrograms = [program];
  const raise = (userGestureTrusted: boolean) => setProjectDirectorReleaseMode(agent, "full_auto_to_live", { source: "host_ui", userGestureTrusted });
  // Without a real click the mode stays as it was. The second call differs only in that flag.
  expect(await raise(false)).toMatchObject({ ok: false, state: { releaseMode: "review_before_live" } });
  expect(await raise(true)).toMatchObject({ ok: true, state: { releaseMode: "full_auto_to_live" } });
  // Even with the automatic mode switched on, an order that comes by voice or chat is refused, and
  // the list still holds nothing but the fix.
  expect(await triggerLiveServerDeployment(agent, "", { source: "voice_or_chat" })).toContain("PHYSICAL HOST-UI CLICK");
  expect(agent.bridgeMessages).toHaveLength(1);
  markDirectorFixReady(projectInfo, { isLiveDeploy: false, title: "" });
  files["MASTER_PLAN.md"] = "- [ ] M4 Discount";
  startRun();
  await read("/");
  expect(await ensureDirectorQaTerminalBridgeVerdict(agent)).toContain("Dispatched `deploy_to_live`");
  expect(agent.bridgeMessages.find(({ type }) => type === "deploy_to_live")).toMatchObject({ projectPath: "/tea" });
  expect(getOrCreateDirectorProjectRecord(agent.projectInfo).activeStage).toBe("deploying_live");
});

it("asks the owner where his plan says so, also when it may go live by itself", async () => {
  await setProjectDirectorReleaseMode(agent, "full_auto_to_live", { source: "host_ui", userGestureTrusted: true });
  markDirectorFixReady(projectInfo, { isLiveDeploy: false, title: "" });
  // The second milestone itself asks for a review before going live. It is still open after M4 is
  // ticked, and it outweighs the automatic mode.
  files["MASTER_PLAN.md"] = "- [ ] M4 Discount\n- [ ] M5 Review before live";
  startRun();
  await read("/");
  expect(await ensureDirectorQaTerminalBridgeVerdict(agent)).toContain("you can push it live");
  expect(getOrCreateDirectorProjectRecord(agent.projectInfo).activeStage).toBe("awaiting_live_approval");
});

// Runs once with the checks still on the project under test and once with them turned to another
// one in the middle. The result has to be the same, so the findings must be kept for the project
// they were made for.
it.each(["/tea", "/coffee"])("asks the owner where the project's checks have found something, also when it may go live by itself and he has turned to %s", async (turnedTo) => {
  const found = { id: "tsc", label: "", passed: false, blocking: true, severity: "fail", detail: "", durationMs: 0 };
  // Adds invoke to the bridge that beforeEach has just made, so the next test starts without it.
  // One channel reports a blocking failure and the others find nothing, which leaves that failure
  // as the reason named in the verdict.
  Object.assign(getShellBridge() ?? {}, {
    invoke: async (channel: string) => {
      turnChecksTo(turnedTo);
      return channel === "ide:pre-deploy-launchpad-run" ? { ok: true, readyToDeploy: false, checks: [found] } : { ok: true, findings: [] };
    },
  });
  await setProjectDirectorReleaseMode(agent, "full_auto_to_live", { source: "host_ui", userGestureTrusted: true });
  markDirectorFixReady(projectInfo, { isLiveDeploy: false, title: "" });
  files["MASTER_PLAN.md"] = "- [ ] M4 Discount";
  startRun();
  await read("/");
  expect(await ensureDirectorQaTerminalBridgeVerdict(agent)).toContain("did not go live by itself. The checks found something against it: errors in the code.");
  expect(getOrCreateDirectorProjectRecord(agent.projectInfo).activeStage).toBe("awaiting_live_approval");
});

it("lets nothing go live after a stop, neither what was checked nor what the owner has turned to", async () => {
  agent.bridgePrograms = [program];
  setTaskAtWork(currentTask());
  // The stop and the change of project both happen during the checks, after the verdict has begun.
  // What was true before that wait has to be looked at again after it.
  Object.assign(getShellBridge() ?? {}, {
    invoke: async () => {
      setTaskAtWork(null);
      agent.projectInfo = { ...projectInfo, projectName: "Coffee shop", projectPath: "/coffee", liveServerUrl: "https://coffee.example" };
      return { ok: false, error: "" };
    },
  });
  await setProjectDirectorReleaseMode(agent, "full_auto_to_live", { source: "host_ui", userGestureTrusted: true });
  markDirectorFixReady(projectInfo, { isLiveDeploy: false, title: "" });
  files["MASTER_PLAN.md"] = "- [ ] M4 Discount";
  startRun();
  await read("/");
  expect(await ensureDirectorQaTerminalBridgeVerdict(agent)).toContain("did not go live by itself");
  expect(agent.bridgeMessages.filter(({ type }) => type === "deploy_to_live")).toEqual([]);
  // The tea shop passed its test and waits for the owner. The coffee shop, which is now in front,
  // was never tested, so its stage must not move.
  expect([projectInfo, agent.projectInfo].map((project) => getOrCreateDirectorProjectRecord(project).activeStage)).toEqual(["awaiting_live_approval", "idle"]);
});

it("leaves the owner's tabs alone when it turns to one server, and blocks the other meanwhile", () => {
  const tab = (id: string, url: string) => ({ id, url, title: "", partition: "" });
  // Four cases: the owner's tab on the live site, the task's tab on the same site under www, the
  // task's tab on a site outside the project, and the tab in front.
  agent.tabs = [tab("owners", "https://tea.example/orders"), tab("tasks", "https://www.tea.example/"), tab("mail", "https://mail.example"), tab("front", "https://tea.example/x")];
  agent.activeTabId = "front";
  agent.taskTabs.ids = ["tasks", "mail"];
  const navigate = vi.spyOn(agent, "navigateToUrl").mockResolvedValue({ ok: true });
  enforceDirectorTabIsolation(agent, "test_server");
  // Only "tasks" is closed, as it belongs to the task and shows the live site. "mail" belongs to
  // the task but isn't the live site, and the other two are the owner's.
  expect(agent.tabs.map(({ id }) => id)).toEqual(["owners", "mail", "front"]);
  expect(navigate).not.toHaveBeenCalled();
  // Now the tab in front belongs to the task, so it may be moved. It keeps its path: /x on the
  // live site becomes /x on the test server.
  agent.taskTabs.ids = ["front"];
  enforceDirectorTabIsolation(agent);
  expect(navigate).toHaveBeenCalledExactlyOnceWith(`${server}/x`, { forceCurrentTab: true });
  const block = { blockedProductionHosts: ["lindbrook.com", "tea.example"], allowedLocalOrigin: server };
  expect(guard).toHaveBeenLastCalledWith({ localTestQaActive: true, ...block });
  endDirectorQaRun(agent);
  endDirectorQaRun(agent);
  // Ending twice lifts the block once. If the second end called the guard too, the last two calls
  // would both have localTestQaActive false.
  expect(guard.mock.calls.slice(-2)).toEqual([[{ localTestQaActive: true, ...block }], [{ localTestQaActive: false, ...block }]]);
});

// Ids that nobody would say aloud are left out, while 2026 stays as part of a name. Encoded
// letters are decoded. /authors shows that a path which merely begins like a sign-in address isn't
// taken for one.
it.each([
  ["/", "home overview", false],
  ["/settings/payroll-gl?tab=ap", "settings payroll GL, AP tab", false],
  ["/k%C3%BChe", "kühe", false],
  ["/clients/550e8400-e29b-41d4-a716-446655440000/notes", "clients notes", false],
  ["/offers/cm4x9k2p00001s8u5", "offers", false],
  ["/summer-sale-2026", "summer sale 2026", false],
  ["/oauth/callback", "oauth callback", true],
  ["/authors", "authors", false],
])("calls %s “%s”", (path, spokenName, isAuthScreen) => {
  expect(resolveDirectorSpokenSectionInfo(agent, server + path)).toMatchObject({ spokenName, isAuthScreen, isProjectQaUrl: true });
});

it("tells the owner which section is tested, also where a press has led there", async () => {
  const said: string[] = [];
  const stopHearing = onWindowEvent("daravor-director-voice-callout", ({ text }) => said.push(text));
  // In smoke mode the audit announces clean pages instead of the start of a section, so the mode
  // has to be changed for this test.
  await updateSettings((settings) => ({ ...settings, directorQaMode: "e2e_functional" }));
  // Callouts are heard only while a task is at work.
  setTaskAtWork(currentTask());
  startRun();
  const show = async (path: string, ...tabs: string[]) => {
    agent.currentActiveSubTabs = tabs;
    await read(path);
  };
  // Only the first page is asked for by its address. The later ones appear without a request, as
  // after a press, and have to be announced all the same.
  noteRequestedAddress(agent, `${server}/clients`);
  await show("/clients", "Active");
  await show("/clients", "Notes");
  // This tab was already on show when the section was announced, so going back to it adds nothing.
  // Four readings give three callouts.
  await show("/clients", "Active");
  await show("/quotes");
  setTaskAtWork(null);
  stopHearing();
  // Put back by hand, because beforeEach sets only directorQaEnabled.
  await updateSettings((settings) => ({ ...settings, directorQaMode: "smoke" }));
  expect(said).toEqual(["clients", "clients, Notes tab", "quotes"].map((name) => `Starting QA test on section ${name}.`));
});

it("says nothing more of a check that the owner has stopped", () => {
  const said: string[] = [];
  const stopHearing = onWindowEvent("daravor-director-voice-callout", ({ text }) => said.push(text));
  setTaskAtWork(currentTask());
  emitDirectorVoiceCallout("Clean.");
  setTaskAtWork(null);
  emitDirectorVoiceCallout("Broken.");
  stopHearing();
  expect(said).toEqual(["Clean."]);
});

it("stops a milestone's clock with a test that ends without a pass, and ticks it with one that passes", async () => {
  const { id: projectId = "" } = await projectHub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/tea" }) ?? {};
  // Looks the project up at each call, so it gives the phase of that moment.
  const phase = () => projectHub.findProject(projectId)?.workspaceState.telemetry.currentPhase;
  await projectHub.updateProjectChecklist(projectId, completeSteps([{ step: "Cart" }, { step: "Checkout" }]));
  // The program gets the turn for "Cart" and hands it back, so the run that follows has a
  // delivered milestone to test.
  await projectHub.acquireTurnBatonForCodingAgent({ projectId, milestoneTitle: "Cart" });
  await projectHub.completeCodingAgentTurnAndReclaimBaton({ projectId });
  startRun();
  expect(phase()).toBe("running_playwright_qa");
  endDirectorQaRun(agent);
  // The run ended without a verdict: the phase goes back to idle, and the milestone is left for
  // the next run to tick.
  expect(phase()).toBe("idle");

  startRun();
  await read("/");
  expect(await ensureDirectorQaTerminalBridgeVerdict(agent)).toContain('The project\'s milestone "Cart" is done.');
  expect(projectHub.findProject(projectId)?.checklist.map(({ status }) => status)).toEqual(["done", "in_progress"]);
  // The owner has the program's work taken back all the same.
  const { activeDirectiveId: request = "" } = projectHub.getTurnBatonState(projectId);
  // The tick in the plan is recorded as a change under the same request as the program's work,
  // limited to the plan file. This is how taking that work back can find the milestone again.
  expect(changeBegin).toHaveBeenCalledExactlyOnceWith({ cwd: "/tea", request, chat: "", title: "Cart", only: ["MASTER_PLAN.md"] });
  expect(await projectHub.turnMilestones(projectId, { request, isTakenBack: true })).toEqual(["Cart"]);

  // Starts the list afresh, with "Cart" open again, to see what an explicitly named milestone
  // does.
  await projectHub.updateProjectChecklist(projectId, completeSteps([{ step: "Cart" }, { step: "Checkout" }]));
  startRun();
  await read("/");
  expect((await markBugVerified(agent, { passed: true, targetMilestone: "Checkout", notes: "" })).text).toContain('milestone "Checkout" is done');
  const statuses = () => projectHub.findProject(projectId)?.checklist.map(({ status }) => status);
  // The name given decides, not the order: "Checkout" is done although "Cart" comes before it and
  // is still in progress.
  expect(statuses()).toEqual(["in_progress", "done"]);
  // What was mended there once more is no other milestone.
  await markBugVerified(agent, { passed: true, targetMilestone: "Checkout", notes: "" });
  // A second pass for a milestone that is done must not move on to the next open one, or "Cart"
  // would be ticked without a test.
  expect(statuses()).toEqual(["in_progress", "done"]);

  markDirectorFixReady(projectInfo, { isLiveDeploy: false, title: "" });
  // Drops the entries that are still open and keeps the ticked M4. The dot stops before the line
  // end, which the \s* then takes along.
  files["MASTER_PLAN.md"] = String(files["MASTER_PLAN.md"]).replace(/^- \[ \] M\d.*\s*/gm, "");
  // With "Cart" done, neither the checklist nor the plan has anything open, and only then is the
  // owner offered the live site.
  expect((await markBugVerified(agent, { passed: true, targetMilestone: "Cart", notes: "" })).text).toContain("you can push it live");
});
