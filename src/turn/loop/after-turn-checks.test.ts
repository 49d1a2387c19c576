// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { evaluateActiveDirectorQaGate, getActiveDirectorQaSession } from "#agent/director/director-mode.ts";
import { getBridgeState } from "#agent/ide-bridge/bridge-methods.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { publishRecordedWorkflow, type PublishedWorkflow } from "#knowledge/hive/recorded-workflow.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { autoVerifyDirectorQa, promoteHiveBlueprint } from "./after-turn-checks.ts";
import { finishTurn } from "./finish-turn.ts";
import { TurnRun } from "../turn-run.ts";

vi.mock("#agent/director/director-mode.ts");
vi.mock("#agent/ide-bridge/bridge-methods.ts");
vi.mock("#knowledge/hive/recorded-workflow.ts");

/**
 * A real run with the given fields laid over it after construction, so a test can start from what
 * a turn would have done by its end.
 */
function turn(text: string, did: Partial<TurnRun> = {}): TurnRun {
  const session = { id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" };
  return Object.assign(new TurnRun({ text, prompt: text, session, attachments: [], options: {}, maySpeak: () => false }), did);
}

describe("a fix that waits to be tested", () => {
  // The agent is the real one; the spy keeps the action from being carried out and gives a text to
  // look for in the result.
  const executeAction = vi.spyOn(agent, "executeAction").mockResolvedValue("Verified.");
  const waitingFix = { type: "fix_ready", status: "open" } as BridgeMessage;

  // Sets up the state in which a fix does get verified: a waiting fix, a gate that allows it, the
  // setting switched on and a local page without errors. The tests below then change what they are
  // about, and the next one starts afresh.
  beforeEach(async () => {
    executeAction.mockClear();
    vi.mocked(evaluateActiveDirectorQaGate).mockClear().mockReturnValue({ allowed: true });
    vi.mocked(getActiveDirectorQaSession).mockReturnValue(null);
    vi.mocked(getBridgeState).mockReturnValue({ bridgeMessages: [waitingFix], projectInfo: null });
    await updateSettings((settings) => ({ ...settings, directorQaEnabled: true }));
    show("http://localhost:3020/cart");
  });

  // Writes the agent's fields directly, and emits only once both are set, so no listener is told
  // of the new address with the old errors.
  function show(url: string, ...consoleErrors: string[]): void {
    agent.currentUrl = url;
    agent.recentConsoleErrors = consoleErrors;
    agent.emit();
  }

  it("is verified after a clean run through the app", async () => {
    // The doubled space in the prompt doesn't hide the request. The reply goes into the action
    // trimmed, and the result starts with a blank line, ready to be put behind the reply.
    expect(await autoVerifyDirectorQa(turn("Please verify  the fix"), " Works. ")).toBe("\n\nVerified.");
    expect(executeAction.mock.calls[0]?.[0]).toEqual({ tool: "mark_bug_verified", passed: true, content: "Works." });
  });

  // Neither the prompt nor the bridge speaks of a fix here, so the running check is enough by
  // itself. Its signalId becomes the bugId, and its title the targetMilestone.
  it("is verified under the name of the running check", async () => {
    vi.mocked(getActiveDirectorQaSession).mockReturnValue({ signalId: "br_1", signalTitle: "Cart", milestoneId: "m1" });
    vi.mocked(getBridgeState).mockReturnValue({ bridgeMessages: [], projectInfo: null });
    await autoVerifyDirectorQa(turn("Go on"), "");
    expect(executeAction.mock.calls[0]?.[0]).toMatchObject({ bugId: "br_1", milestoneId: "m1", targetMilestone: "Cart" });
  });

  // Each row spoils one condition of the state above. A row returns a turn of its own or changes
  // what is shared and returns nothing, hence the void before the mock. "localhost.shop.test" only
  // begins like a local address, so comparing beginnings would let it pass.
  it.each<[string, () => TurnRun | void]>([
    ["nobody asked for a check", () => turn("Buy milk")],
    ["the page is on another machine", () => show("http://localhost.shop.test/")],
    ["the page had an error", () => show("http://localhost:3020/", "TypeError")],
    ["the turn has reported a bug", () => turn("verify fix", { stepLog: ['send_bug_report "Cart"'] })],
    ["no fix waits", () => void vi.mocked(getBridgeState).mockReturnValue({
      bridgeMessages: [{ ...waitingFix, status: "verified" }],
      projectInfo: { masterPlanExcerpt: "- [x] **Phase 1" },
    })],
  ])("stays open when %s", async (_reason, change) => {
    // Called within the test, after beforeEach, which would otherwise overwrite the change.
    const run = change() ?? turn("verify fix");
    expect(await autoVerifyDirectorQa(run, "Done.")).toBe("");
    // The gate isn't even asked, so the empty answer comes from the spoiled condition and not from
    // a refusal.
    expect(evaluateActiveDirectorQaGate).not.toHaveBeenCalled();
    expect(executeAction).not.toHaveBeenCalled();
  });

  // All else is as in the successful run; the gate's answer alone makes the difference.
  it("stays open when too little was seen", async () => {
    vi.mocked(evaluateActiveDirectorQaGate).mockReturnValue({ allowed: false });
    expect(await autoVerifyDirectorQa(turn("verify fix"), "Done.")).toBe("");
  });
});

describe("a way through a site", () => {
  const step = (tool: string) => ({ url: "https://shop.test/", tool, description: tool, domProgressed: true });
  // Two steps are enough to be kept; the row with slice(1) below shows that one is not.
  const steps = [step("navigate"), step("click")];
  const lookup = "Just check the price";

  beforeEach(() => {
    // The reset also removes the pending or rejected promise that another test has left. The kind
    // is handed back as it came in, so the text in the result shows how the turn was classed.
    vi.mocked(publishRecordedWorkflow).mockReset().mockImplementation(async ({ workflowKind }) => ({
      promotedPublicDomains: ["shop.test", "bank.test"], savedLocalOnlyDomains: ["localhost"], workflowKind,
    }));
  });

  // The first row is read-only. Harvesting a table or clicking on "Save order" ends that despite
  // the harmless prompt, and in the last row the prompt does so with the very steps of the first,
  // although it also says what not to change.
  it.each([
    [lookup, steps, "read-only "],
    [lookup, [...steps, step("harvest_table")], ""],
    [lookup, [...steps, { ...step("click"), ariaName: "Save order" }], ""],
    ["Add a note, and don't change the price", steps, ""],
  ])("is kept: %s, %#", async (prompt, recordedSteps, kind) => {
    expect(await promoteHiveBlueprint(turn(prompt, { recordedSteps, hasPageProgress: true }))).toBe(
      ` (Published compacted ${kind}Deva blueprint(s): shop.test, bank.test • Saved local-only ${kind}route(s): localhost)`,
    );
  });

  it.each([
    ["one step is none", lookup, { recordedSteps: steps.slice(1), hasPageProgress: true }],
    ["no page changed", lookup, { recordedSteps: steps, hasPageProgress: false }],
    ["nothing came of it", "Order milk", { recordedSteps: steps, hasPageProgress: true }],
  ])("is not kept: %s", async (_reason, prompt, did) => {
    expect(await promoteHiveBlueprint(turn(prompt, did))).toBe("");
    // Tells a turn that wasn't offered for publishing from one whose publishing failed, which
    // gives an empty text as well.
    expect(publishRecordedWorkflow).not.toHaveBeenCalled();
  });

  it("is told of behind a reply that didn't wait for it", async () => {
    let tell: (published: PublishedWorkflow) => void = () => {};
    // The promise hands its resolve function to tell at once, so the test decides when publishing
    // ends.
    vi.mocked(publishRecordedWorkflow).mockReturnValue(new Promise((resolve) => (tell = resolve)));
    const run = turn(lookup, { recordedSteps: steps, hasPageProgress: true, replyId: "reply" });
    const reply = { id: "reply", role: "assistant" as const, content: "", timestamp: 0 };
    // The late text is written into the stored message, so the chat needs one with the run's
    // replyId.
    chatStore.updateSessions(() => [{ id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [reply], provider: "", model: "" }]);
    const shown = () => findSession("chat")?.messages[0]?.content;
    // The entries are evaluated in order: the turn has finished, with publishing still open,
    // before the message is read.
    expect([await finishTurn(run, { text: "It costs 5." }), shown()]).toEqual(["It costs 5.", "It costs 5."]);
    // With no public domain, the first half of the text and the dot between the halves are left
    // out.
    tell({ promotedPublicDomains: [], savedLocalOnlyDomains: ["shop.test"], workflowKind: "mutation" });
    // finishTurn has long returned, so there is no promise to await for the change; the message is
    // polled.
    await vi.waitFor(() => expect(shown()).toBe("It costs 5. (Saved local-only route(s): shop.test)"));
  });

  // A failed publishing costs only the remark: the error doesn't reach the caller, who gets an
  // empty text.
  it("may fail to be kept", async () => {
    vi.mocked(publishRecordedWorkflow).mockRejectedValue(new Error("offline"));
    expect(await promoteHiveBlueprint(turn(lookup, { recordedSteps: steps, hasPageProgress: true }))).toBe("");
  });
});
