// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { inflightTask } from "#conversation/session/inflight-task.ts";
import { isMainWindow } from "#platform/windows/main-window.ts";
import { turnState } from "../turn-state.ts";
import { offerCutOffTasks } from "./offer-cut-off-tasks.ts";

afterEach(() => vi.unstubAllGlobals());

it("offers what another window was at when that is closed, and nothing that it had done", async () => {
  const closings = new Map<string, () => void>();
  const isClosed = (name: string) => new Promise<void>((resolve) => closings.set(name.split("/")[1] ?? "", resolve));
  const request = async (name: string, work: () => unknown) => {
    if (/window\/(?:idle|busy)$/.test(name)) await isClosed(name);
    return work();
  };
  vi.stubGlobal("navigator", { locks: { request } });
  const sessionId = "chat";
  chatStore.updateSessions(() => [{ id: sessionId, title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" }]);
  const end = offerCutOffTasks();
  await vi.waitFor(() => expect(isMainWindow()).toBe(true));
  const work = async (windowId: string) => {
    inflightTask.update(() => ({ sessionId, completedSteps: 1, originalPrompt: "Count the tea", windowId }));
    await vi.waitFor(() => expect([...closings.keys()]).toContain(windowId));
  };
  await work("idle");
  inflightTask.update(() => null);
  closings.get("idle")?.();
  await work("busy");
  await new Promise((resolve) => setTimeout(resolve, 1200));
  expect(turnState.getState().crashRecovery).toBeNull();

  closings.get("busy")?.();
  await vi.waitFor(() => expect(turnState.getState().crashRecovery).toMatchObject({ originalPrompt: "Count the tea" }), 5000);
  end();
});
