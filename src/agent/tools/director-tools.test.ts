// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import type { WritableAgent } from "#agent/browser/core/contract.ts";
import { withUsualNames } from "#agent/browser/actions/usual-names.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { getActiveE2eQaPlan } from "#agent/director/director-fields.ts";
import { currentTask } from "#agent/task/take-task-facts.ts";
import type { BridgeMessage, NewBridgeMessage } from "#common/operations/bridge-operations.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { getShellBridge, setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { directorTools } from "./director-tools.ts";

/**
 * Every test shares this one agent object, so a field that a test sets is still set in the next
 * unless beforeEach puts it back. Typing it as WritableAgent lets the tests assign such fields
 * directly.
 */
const agent: WritableAgent = dockedBrowserAgent;
/**
 * What the tools sent over the bridge since the test began, in order of sending.
 */
let posted: NewBridgeMessage[];

// Resets only the page, the plans, the project and the shell. The bridge offers nothing but
// posting, and projectPath is empty, so by default no plan can be read from a disk and no report
// written. Tests that need files or a server bring their own bridge.
beforeEach(() => {
  posted = [];
  setShellBridge({
    // push gives the new length, so the ids run br_1, br_2 and so on within a test.
    bridgePostMessage: async (message: NewBridgeMessage) => [{ id: `br_${posted.push(message)}`, timestamp: 1, ...message } as BridgeMessage],
  } as unknown as ShellBridge);
  Object.assign(agent, {
    currentUrl: "http://localhost:5173/cart", activeE2eQaPlan: null, otherE2eQaPlans: [],
    projectInfo: { projectName: "Tea shop", projectPath: "", syncedAt: 0, routes: [], keyFiles: [], targetUrl: "http://localhost:5173", liveServerUrl: "https://tea.example" },
  });
});

async function use(tool: keyof typeof directorTools, parameters: object): Promise<string> {
  // The signal is never aborted, so the throwIfAborted checks in the tools pass.
  const answer = await directorTools[tool]({ tool, ...parameters }, { agent, signal: new AbortController().signal, task: currentTask() } as Parameters<(typeof directorTools)[typeof tool]>[1]);
  // The outcome, such as "refused", is dropped here, so the tests can judge an answer by its text
  // alone.
  return typeof answer === "string" ? answer : answer.text;
}

it.each([
  [["Open /cart", "Press Pay"]],
  ["1. Open /cart\n2. Press Pay"],
])("sends the steps %j with a fault", async (reproductionSteps) => {
  // A list and a numbered text must give the same report: the tool numbers the steps anew, so
  // numbers the model wrote must not appear twice.
  const told = await use("send_bug_report", { title: "Pay does nothing", reproductionSteps });
  // The project has no folder.
  expect(told).not.toContain("DIRECTOR_REPORT.md");
  // The content is compared as a whole, which also proves that sections without a value, such as
  // the milestone, leave no empty bullet. Exactly one message may have been sent.
  expect(posted).toMatchObject([{ content: "• Reproduction Steps:\n  1. Open /cart\n  2. Press Pay" }]);
});

// An address on this computer or a bare page leads to the app's own server. "tea.example" is the
// project's liveServerUrl, so it reaches the guard and is refused.
it.each([
  [{ url: "localhost:5173/clients", targetRoutes: "/clients" }, "Localhost-Locked: http://localhost:5173)"],
  [{ url: "none", targetRoutes: "/clients, /jobs" }, "(/jobs)"],
  [{ url: "/clients" }, "Localhost-Locked: http://localhost:5173)"],
  [{ url: "tea.example" }, "hard-forbidden on Live Production"],
])("begins a functional test of %j only on this computer", async (parameters, text) => {
  expect(await use("generate_qa_test_plan", parameters)).toContain(text);
  // The row whose text starts with "hard" is the refused one: no plan was started there, so the
  // null from beforeEach remains and the optional chaining gives undefined.
  expect(agent.activeE2eQaPlan?.testServerUrl).toBe(text.startsWith("hard") ? undefined : "http://localhost:5173");
});

// statusIn reads qaStatus, status and passed, but not verified. The third row therefore needs
// withUsualNames first: unchanged, it would hold no verdict that statusIn knows and would count as
// passed.
it.each([{ status: "failed" }, { passed: "no" }, { verified: false }])("leaves a fix open after the verdict %j", async (verdict) => {
  const action = withUsualNames({ tool: "mark_bug_verified", targetMilestone: "Cart", bugId: "N/A", ...verdict });
  expect(await use("mark_bug_verified", action)).toContain("stays open");
});

it("knows at the next test what the last one has left in the app", async () => {
  // The tag has to be taken from this first plan before the tool is called again, since the next
  // call puts a new plan in its place.
  await use("generate_qa_test_plan", { wholeApp: true, targetRoutes: "/clients" });
  await use("record_qa_test_result", { testCaseId: "TC-01", status: "failed", cleanupVerified: false });
  const { syntheticTag = "" } = agent.activeE2eQaPlan ?? {};
  expect(await use("generate_qa_test_plan", {})).toContain(`look for [${syntheticTag}] in TC-01 (Clients) and delete them first.`);
  // The plan before this third call is the second one, for which no result was recorded, so it has
  // no cleanup to miss. Only the plan directly before is looked at.
  expect(await use("generate_qa_test_plan", {})).not.toContain("left records behind");
});

it("still knows it once the studio has started anew", async () => {
  // Plays the disk: what one call writes, a later one can read, even after the plan in memory is
  // gone.
  const files = new Map<string, string>();
  setShellBridge({
    // A missing file is answered with a text and not with an error, and readPlan has to tell the
    // two apart.
    projectReadFile: async (_folder: string, file: string) => files.get(file) ?? `File not found: ${file}`,
    projectsWriteFile: async ({ relativePath, content }: { relativePath: string; content: string }) => ({ ok: true, files: [...files.set(relativePath, content).keys()] }),
  } as unknown as ShellBridge);
  Object.assign(agent.projectInfo ?? {}, { projectPath: "/tea" });
  expect(await use("generate_qa_test_plan", { wholeApp: true, targetRoutes: "/clients" })).not.toContain("left records behind");
  const { syntheticTag = "" } = agent.activeE2eQaPlan ?? {};
  // Dropping the plan stands for the restart. Only the written QA_EXECUTION_REPORT.md can still
  // name the tag, and as the cases aren't known from it, the warning says "in the app" and not
  // TC-01.
  agent.activeE2eQaPlan = null;
  expect(await use("generate_qa_test_plan", {})).toContain(`look for [${syntheticTag}] in the app and delete them first.`);
});

it("goes on with the test of a project after that of another one", async () => {
  const turnTo = (projectPath: string) => Object.assign(agent.projectInfo ?? {}, { projectPath });
  turnTo("/tea");
  await use("generate_qa_test_plan", { wholeApp: true, targetRoutes: "/clients" });
  const { runId } = agent.activeE2eQaPlan ?? {};
  turnTo("/oak");
  await use("generate_qa_test_plan", { wholeApp: true, targetRoutes: "/trees" });
  turnTo("/tea");
  await use("record_qa_test_result", { testCaseId: "TC-01", status: "failed", cleanupVerified: false });
  // The same runId shows that the result went to the plan of /tea, although the plan of /oak was
  // started later.
  expect(getActiveE2eQaPlan(agent)).toMatchObject({ runId, testCases: expect.arrayContaining([expect.objectContaining({ id: "TC-01", status: "failed" })]) });
});

it("claims no report that was not written", async () => {
  Object.assign(agent.projectInfo ?? {}, { projectPath: "/tea" });
  // Writing answers with ok: false here and doesn't throw. The plan still becomes the active one
  // in memory, which is why finalizing gets as far as its own failed write.
  setShellBridge({ ...getShellBridge(), projectsWriteFile: async () => ({ ok: false, error: "The disk is full." }) } as unknown as ShellBridge);
  expect(await use("generate_qa_test_plan", {})).toContain("QA_TEST_PLAN.md was not written: The disk is full.");
  expect(await use("finalize_qa_execution_report", {})).toContain("QA_EXECUTION_REPORT.md was not written: The disk is full.");
});

// Each row is a way in which models word a result. A vague word such as "maybe" counts as passed,
// a pass with a shortcoming ("passed partly") as failed, and a denied fault ("no failures", "0
// failed") doesn't spoil a pass.
it.each([
  [{ status: "passed" }, "PASSED"],
  [{ status: "maybe" }, "PASSED"],
  [{ status: "Failing" }, "FAILED"],
  [{ status: "not passed" }, "FAILED"],
  [{ status: "error" }, "FAILED"],
  [{ status: "❌ it doesn't work" }, "FAILED"],
  [{ status: "passed partly" }, "FAILED"],
  [{ status: "✅ passed, no failures" }, "PASSED"],
  [{ status: "5/5 passed, 0 failed" }, "PASSED"],
  [{ status: "no errors" }, "PASSED"],
  [{ status: "not tested" }, "SKIPPED"],
  [{ status: "done", passed: false }, "FAILED"],
  [{ status: "passed", postReloadDbPersisted: false }, "FAILED [AUTO-DOWNGRADED"],
  [{ status: "passed", postReloadDbPersisted: "yes" }, "PASSED"],
  [{ status: "passed", postReloadDbPersisted: undefined, assertions: { postReloadDbPersisted: "No" } }, "FAILED [AUTO-DOWNGRADED"],
])("takes the result %j for %s, and says at the end what nobody has tested", async (result, status) => {
  const callouts: string[] = [];
  const stop = onWindowEvent("daravor-director-voice-callout", ({ text }) => void callouts.push(text));
  setTaskAtWork(currentTask());
  await use("generate_qa_test_plan", { wholeApp: "yes", targetRoutes: "/clients" });
  // Full proof, so that a pass isn't downgraded for lack of it. The row is spread after it and can
  // take single proofs away.
  const proof = { uiInteractionOk: true, network2xxOk: true, postReloadDbPersisted: true, negativeGuardOk: true, cleanupVerified: true };
  // A crud_workflow case is chosen because the rows on postReloadDbPersisted expect a downgrade
  // when that proof is lacking.
  const [{ id = "" } = {}] = agent.activeE2eQaPlan?.testCases.filter(({ kind }) => kind === "crud_workflow") ?? [];
  expect(await use("record_qa_test_result", { testCaseId: id, ...proof, ...result })).toContain(`-> ${status}`);
  await use("finalize_qa_execution_report", {});
  // Only one case got a result, so the others are still pending. The last callout is the one of
  // the finished report, as a failed case has already caused one of its own.
  expect(callouts.at(-1)).toMatch(/ \d+ of \d+ were not tested\./);
  stop();
  setTaskAtWork(null);
});

it("takes over what the studio has found by itself, and calls an app sound only when all of it was tried", async () => {
  const fault = { page: "/cart", title: "“Order now” doesn't work: TypeError", steps: ["Open /cart", "Press “Order now”"] };
  const trial = { pages: ["/", "/cart", "/teas/1"], buttons: 4, forms: 1, faults: [fault], untried: [{ page: "/", part: "“Pay”", reason: "it wants to reach pay.test" }] };
  Object.assign(agent.projectInfo ?? {}, { projectPath: "/tea" });
  Object.assign(agent, { bridgeMessages: [] });
  // Builds a shell whose server runs in the project's folder on port 5199. What is passed in
  // replaces parts of the trial, so the second round can be one without faults.
  const find = (seen: object) => {
    const shell = {
      ...getShellBridge(), qaManageDevServer: async () => ({ ok: true, cwd: "/tea", running: true, url: "http://localhost:5199/" }),
      qaTryApp: async () => ({ ok: true, trial: { ...trial, ...seen } }), qaBuildApp: async () => ({ ok: true, build: { result: "built", output: "", seconds: 3 } }),
    };
    setShellBridge(shell as unknown as ShellBridge);
  };
  // Port 3000 is deliberately not that of the running server: the plan must be locked to 5199 all
  // the same.
  const wholeApp = { scope: "full_suite", url: "http://localhost:3000" };
  find({});
  const told = await use("generate_qa_test_plan", wholeApp);
  expect(told).toContain("Localhost-Locked: http://localhost:5199)");
  // "/" stays pending because its “Pay” was not tried, while "/teas/1" had neither fault nor gap
  // and has passed already. "/cart" appears with its fault instead of a case for opening it.
  expect(agent.activeE2eQaPlan?.testCases.map(({ route, title, status }) => [route, title, status])).toEqual([
    ["/", "Home opens and its controls work", "pending"], ["/teas/1", "Teas 1 opens and its controls work", "passed"],
    ["/cart", fault.title, "failed"], ["/", "What the studio couldn't try by itself", "pending"], ["/", "The project can be built", "passed"],
  ]);
  // TC-03 is the fault on /cart. The model's claim can't overrule what the studio saw fail.
  expect(await use("record_qa_test_result", { testCaseId: "TC-03", status: "passed", uiInteractionOk: true, network2xxOk: true })).toContain("FAILED [AUTO-DOWNGRADED: The studio has seen it fail");
  // The coding program has it already.
  Object.assign(agent, { bridgeMessages: [{ id: "1", type: "bug_report", sender: "daravor", timestamp: Date.now() + 1000, url: "http://localhost:5199/cart" }] });
  expect(await use("finalize_qa_execution_report", {})).toMatch(/\n- \/cart: “Order now” doesn't work: TypeError\n[^]*1 FAILURE\(S\) DETECTED[^]*✅ PASS \| ✅ \| ✅ \| — \|/);
  // The only failure was already reported for /cart, so nothing goes over the bridge a second
  // time.
  expect(posted).toEqual([]);
  find({ faults: [], untried: [] });
  expect(await use("generate_qa_test_plan", wholeApp)).toContain("All test cases recorded!");
  expect(await use("finalize_qa_execution_report", {})).toContain("ALL E2E WORKFLOWS PASSED");
});
