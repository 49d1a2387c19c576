// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { takePlace } from "#agent/task/take-task-facts.ts";
import type { WritableAgent } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { markDirectorQaTerminalVerdictEmitted } from "#agent/director/director-mode.ts";
import { markBugVerified } from "#agent/director/qa/mark-verified.ts";
import { startDirectorQaRun } from "#agent/director/qa/qa-run.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { publishRecordedWorkflow } from "#knowledge/hive/recorded-workflow.ts";
import { recordQaRouteVisit } from "#projects/director/qa/qa-routes.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { judgeTestedFix, keepLearnedWay } from "./after-turn-checks.ts";
import { finishTurn } from "./finish-turn.ts";
import { findOpenWork, plainEnd } from "./open-work.ts";
import { TurnRun } from "../turn-run.ts";

/**
 * The shared agent under a writable type, so that the tests can set its fields directly. What one
 * test sets stays until the next setup overwrites it.
 */
const agent: WritableAgent = dockedBrowserAgent;

// Vitest lifts these calls above the imports and replaces the exports with empty mocks. The checks
// therefore get the mocks too, even where they import the module only when needed.
vi.mock("#agent/director/qa/mark-verified.ts");
vi.mock("#knowledge/hive/recorded-workflow.ts");

/**
 * Builds a real run and lays the given fields over it, so a test names only what matters to it,
 * such as the step log or the recorded steps.
 */
function turn(text: string, did: Partial<TurnRun> = {}): TurnRun {
  const session = { id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" };
  return Object.assign(new TurnRun({ text, ownersWords: text, session, attachments: [], options: {}, place: takePlace(), maySpeak: () => false }), did);
}

describe("a fix that waits to be tested", () => {
  const waitingFix = { id: "br_1", type: "fix_ready", status: "open", title: "Cart" } as BridgeMessage;

  beforeEach(async () => {
    // Clearing forgets earlier calls, on which the "not called" expectations rest, and the answer
    // is then set anew.
    vi.mocked(markBugVerified).mockClear().mockResolvedValue({ isVerified: true, text: "Verified." });
    // A local address and an empty error list are both conditions for verifying on its own, so
    // each test starts from a fix that would pass.
    Object.assign(agent, { bridgeMessages: [waitingFix], projectInfo: null, recentConsoleErrors: [], currentUrl: "http://localhost:3020/cart" });
    await updateSettings((settings) => ({ ...settings, directorQaEnabled: true }));
    startDirectorQaRun(agent, { signalId: "br_1", signalTitle: "Cart", milestoneId: "m1", targetUrl: agent.currentUrl, signalContent: "" });
    // The visit is recorded in the session that the line above starts, so the order matters:
    // without a session, see() throws.
    see("/cart");
  });

  function see(path: string, httpStatus = 200): void {
    if (!agent.activeDirectorQaSession) throw new Error("No check is running.");
    recordQaRouteVisit(agent.activeDirectorQaSession, {
      requestedUrl: "", finalUrl: `http://localhost:3020${path}`, httpStatus, title: "", is404Page: false, devOverlayErrorText: "", consoleErrors: [],
      failedNetworkCalls: [], domCheckSummary: "",
    });
  }

  it("stays open when the turn broke off, though the pages were clean", async () => {
    // The pages are clean, so the gate is open, and only the last argument, false, keeps the fix
    // from being verified.
    expect(await judgeTestedFix(turn("Go on"), "Is 10 % right?", false)).toBe("");
    expect(markBugVerified).not.toHaveBeenCalled();
  });

  // No bug report went out and the session has no verdict, so the reply itself has to tell the
  // owner that the fix is still open.
  it("stays open when the model tells the owner that it doesn't work, and reports nothing", async () => {
    expect(await judgeTestedFix(turn("Go on", { tellsOfFault: true }), "The cart still shows 10 %.", true)).toContain("“Cart” is not verified yet.");
    expect(markBugVerified).not.toHaveBeenCalled();
  });

  it("asks once for an outcome, and names what was not looked at", async () => {
    const run = turn("Go on");
    agent.activeDirectorQaSession?.requiredRoutes.push("/till");
    const hear = async () => (await findOpenWork(plainEnd(run, "It works.")))?.text;
    // Both calls share one run, and the array awaits them in turn: the first hears the question,
    // the second gets undefined, so the model isn't asked forever.
    expect([await hear(), await hear()]).toEqual([expect.stringContaining("Not looked at yet: /till."), undefined]);
  });

  it("is verified after a clean run through the app, which ends there", async () => {
    expect(await judgeTestedFix(turn("Go on"), " Works. ", true)).toBe("\n\nVerified.");
    // The final text becomes the notes without its outer spaces: " Works. " arrives as "Works.".
    expect(markBugVerified).toHaveBeenCalledExactlyOnceWith(agent, { passed: true, notes: "Works.", bugId: "br_1", milestoneId: "m1", targetMilestone: "Cart" });
    expect(agent.activeDirectorQaSession).toBeNull();
  });

  // The second column is text the reply must contain; "" asks for none. The third changes the
  // state, and may return a run of its own.
  it.each<[string, string, () => TurnRun | void]>([
    ["the owner has stopped the turn", "", () => {
      const run = turn("");
      run.stop();
      return run;
    }],
    ["too little was seen", "", () => void agent.activeDirectorQaSession?.requiredRoutes.push("/till")],
    ["the model has reported a bug", "", () => markDirectorQaTerminalVerdictEmitted(agent)],
    ["the model has said that it doesn't work", "", () => turn("Go on", { stepLog: ["mark_bug_verified"] })],
    ["the page had an error", "[QA_VERIFICATION_FAILED]", () => void (agent.recentConsoleErrors = ["TypeError"])],
    ["the server had an error", "[QA_VERIFICATION_FAILED]", () => see("/cart", 500)],
  ])("stays open when %s", async (_reason, told, change) => {
    // The change has to run first, since the step log depends on it: only the row that marks a
    // verdict as given gets a "send_bug_report" step. The rows that return nothing fall through to
    // this default run.
    const run = change() ?? turn("Go on", { stepLog: agent.activeDirectorQaSession?.terminalVerdictEmitted ? ['send_bug_report "Cart"'] : [] });
    expect(await judgeTestedFix(run, "Done.", true)).toContain(told);
    expect(markBugVerified).not.toHaveBeenCalled();
    // Only the two rows with an error, on the page or from the server, file a report, and just one
    // each.
    expect(agent.bridgeMessages.filter(({ type }) => type === "bug_report")).toHaveLength(told ? 1 : 0);
    expect(agent.activeDirectorQaSession).toBeNull();
  });
});

describe("a way through a site", () => {
  // Every step counts as progress on the page, so the tests vary only the tool, the label or the
  // number of steps.
  const step = (tool: string) => ({ url: "https://shop.test/", tool, description: tool, domProgressed: true });
  const steps = [step("navigate"), step("click")];
  const lookup = "Just check the price";

  beforeEach(() => {
    vi.mocked(publishRecordedWorkflow).mockReset().mockImplementation(async ({ workflowKind }) => ({
      promotedPublicDomains: ["shop.test", "bank.test"], savedLocalOnlyDomains: ["localhost"], workflowKind,
    }));
  });

  // The first three share a prompt, so %# adds the row number to tell them apart. A harvested
  // table, a "Save order" button or a wish for a change each turns a look-up into a mutation.
  it.each([
    [lookup, steps, "read_only"],
    [lookup, [...steps, step("harvest_table")], "mutation"],
    [lookup, [...steps, { ...step("click"), ariaName: "Save order" }], "mutation"],
    ["Add a note, and don't change the price", steps, "mutation"],
  ])("is kept: %s, %#", async (prompt, recordedSteps, workflowKind) => {
    await keepLearnedWay(turn(prompt, { recordedSteps, hasPageProgress: true }));
    expect(publishRecordedWorkflow).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ workflowKind }));
  });

  // Each row breaks one condition and keeps the others: a single step is left after slice(1), no
  // page moved, or the goal is no look-up and nothing was captured or saved.
  it.each([
    ["one step is none", lookup, { recordedSteps: steps.slice(1), hasPageProgress: true }],
    ["no page changed", lookup, { recordedSteps: steps, hasPageProgress: false }],
    ["nothing came of it", "Order milk", { recordedSteps: steps, hasPageProgress: true }],
  ])("is not kept: %s", async (_reason, prompt, did) => {
    await keepLearnedWay(turn(prompt, did));
    expect(publishRecordedWorkflow).not.toHaveBeenCalled();
  });

  it("stands in the log, and not in the answer", async () => {
    const run = turn(lookup, { recordedSteps: steps, hasPageProgress: true, replyId: "reply" });
    const reply = { id: "reply", role: "assistant" as const, content: "", timestamp: 0 };
    // The reply must already be in the chat under the run's replyId, so that the finished text has
    // a message to land in.
    chatStore.updateSessions(() => [{ id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [reply], provider: "", model: "" }]);
    await finishTurn(run, { text: "It costs 5." });
    // Polls for the line, so the test doesn't depend on the way being stored by the time
    // finishTurn resolves.
    await vi.waitFor(() => expect(JSON.stringify(agent.getState().activityLog)).toContain("Remembered the way through localhost"));
    expect(findSession("chat")?.messages?.[0]?.content).toBe("It costs 5.");
  });

  it("may fail to be kept", async () => {
    // Sharing may fail without harm to the turn: the error is swallowed and the promise still
    // resolves.
    vi.mocked(publishRecordedWorkflow).mockRejectedValue(new Error("offline"));
    await expect(keepLearnedWay(turn(lookup, { recordedSteps: steps, hasPageProgress: true }))).resolves.toBeUndefined();
  });
});
