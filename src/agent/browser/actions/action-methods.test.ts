// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
// Steps load it with the first of them, which takes its time in a test.
import "./run-action.ts";

it("lets one step after the other into the browser, and Stop ends them all", async () => {
  const agent = createDockedBrowserAgent();
  agent.viewMode = "compact";
  agent.readPageSnapshot = () => new Promise(() => {});
  agent.getActiveWebview = () => ({ isLoading: () => false }) as never;

  const first = agent.executeAction({ tool: "read_page" }, { timeoutMs: 400 });
  await vi.waitFor(() => expect(agent.isAgentActing).toBe(true));
  const reading = vi.spyOn(agent, "readPageSnapshot");
  const later = [1, 2].map(() => agent.executeAction({ tool: "read_page" }, { timeoutMs: 3000 }));
  expect(await first).toContain("WATCHDOG TIMEOUT (1s)");
  await vi.waitFor(() => expect(reading).toHaveBeenCalledOnce());
  expect(agent.getState().isAgentActing).toBe(true);
  agent.forceAbortActiveAction("ui_stop_button");
  const aborted = '[🛑 ABORTED]: Action "read_page" was cancelled via Stop button.';
  expect(await Promise.all(later)).toEqual([aborted, aborted]);
  expect(reading).toHaveBeenCalledOnce();
  expect(agent.getState()).toMatchObject({ isAgentActing: false, agentStatusText: "" });
});

it("asks for one approval after the other, and drops the request of a step that has ended", async () => {
  const agent = createDockedBrowserAgent();
  agent.viewMode = "compact";
  const stopped = new AbortController();
  const ask = (description: string, signal = new AbortController().signal) =>
    agent.requestMandatoryApproval({ tool: "click" }, description, signal);
  const answers = [ask("first", stopped.signal), ask("second"), ask("third")];

  await vi.waitFor(() => expect(agent.getState().pendingApproval?.description).toBe("first"));
  const first = agent.getState().pendingApproval;
  stopped.abort();
  expect(agent.getState().pendingApproval?.description).toBe("second");
  first?.resolve(true);
  agent.getState().pendingApproval?.resolve(true);
  agent.getState().pendingApproval?.resolve(false);
  expect(await Promise.all(answers)).toEqual([false, true, false]);
  expect(agent.getState().pendingApproval).toBeNull();
});

it("holds steps while the owner has the browser, and lets go in order", async () => {
  const agent = createDockedBrowserAgent();
  const stopped = new AbortController();
  const done: string[] = [];
  agent.setControlMode("user");
  const held = [
    agent.waitIfUserInControl(new AbortController().signal).then(() => done.push("one")),
    agent.waitIfUserInControl(stopped.signal).then(() => done.push("stopped")),
    agent.waitIfUserInControl(new AbortController().signal).then(() => done.push("two")),
  ];
  stopped.abort();
  await held[1];
  expect(agent.getState().isStepHeld).toBe(true);
  agent.setControlMode("agent");
  await Promise.all(held);
  expect(agent.getState().isStepHeld).toBe(false);
  expect(done).toEqual(["stopped", "one", "two"]);
  expect(agent.activityLog.map(({ actionType }) => actionType)).toEqual(["agent_resume", "user_takeover"]);
});

it("leaves the owner all his time, and the step what is its own", async () => {
  vi.useFakeTimers();
  const agent = createDockedBrowserAgent();
  agent.viewMode = "compact";
  agent.getActiveWebview = () => ({ isLoading: () => false }) as never;
  agent.readPageSnapshot = async () => {
    const isAllowed = await agent.requestMandatoryApproval({ tool: "click" }, "Delete?", new AbortController().signal);
    return isAllowed ? new Promise(() => {}) : "";
  };
  agent.setControlMode("user");
  const result = agent.executeAction({ tool: "read_page" });
  await vi.advanceTimersByTimeAsync(3_600_000);
  agent.setControlMode("agent");
  await vi.advanceTimersByTimeAsync(3_600_000);
  agent.pendingApproval?.resolve(true);
  Object.assign(agent, { looksUnderWay: 1 }).emit();
  await vi.advanceTimersByTimeAsync(60_000);
  Object.assign(agent, { looksUnderWay: 0 }).emit();
  await vi.advanceTimersByTimeAsync(29_000);
  expect(agent.isAgentActing).toBe(true);
  await vi.advanceTimersByTimeAsync(2000);
  expect(await result).toContain("WATCHDOG TIMEOUT (30s)");
  vi.useRealTimers();
});
