// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import type { SwarmMessage } from "#common/operations/shared-memory-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { listSwarmMessages, postSwarmMessage } from "./swarm-bus.ts";

const note = { fromAgent: "Ana", toAgent: "queue", content: "Queued", category: "backlog_queued" };

// The bridge is shared by the whole module, so a shell left behind would take the next test's
// notes.
afterEach(() => setShellBridge(null));

it("keeps the newest sixty notes and tells the other windows", async () => {
  // With nothing stored yet, the two built-in messages are listed; the first post keeps them
  // beneath its own.
  expect(listSwarmMessages().map(({ id }) => id)).toEqual(["init_1", "init_2"]);
  const heard: unknown[] = [];
  const stop = onBroadcast("vyra_swarm_bus", (message) => heard.push(message));
  // The id smuggled in by the cast has to lose against the generated one.
  const posted = postSwarmMessage({ ...note, id: "mine" } as typeof note);
  expect(posted.id).toMatch(/^swarm_\d+_\w{5}$/);
  expect(listSwarmMessages().map(({ id }) => id)).toEqual([posted.id, "init_1", "init_2"]);
  await vi.waitFor(() => expect(heard).toEqual([{ type: "swarm:bridge-message", payload: posted }]));
  stop();
  // Makes 63 with the first note and the built-in two; each post cuts the board to 60, so the
  // oldest three are gone.
  for (let count = 0; count < 60; count += 1) postSwarmMessage(note);
  expect(listSwarmMessages()).toHaveLength(60);
  expect(listSwarmMessages()).not.toContainEqual(posted);
});

it("leaves the board to a shell that has one", async () => {
  const board: SwarmMessage[] = [];
  const onPage = listSwarmMessages();
  setShellBridge({
    isDesktopShell: true,
    swarmGetState: async () => ({ bridgeMessages: [...board] }),
    swarmPostBridgeMessage: async (posted: typeof note) => void board.unshift({ ...posted, id: "shell_1", timestamp: 1 }),
  } as unknown as ShellBridge);
  // A shell's board that has not been fetched yet is empty, and the page's own is listed instead.
  expect(listSwarmMessages()).toEqual(onPage);
  postSwarmMessage(note);
  // The post returns before the shell answers, and its note appears once the refresh after it is
  // done.
  await vi.waitFor(() => expect(listSwarmMessages()).toEqual([{ ...note, id: "shell_1", timestamp: 1 }]));
  setShellBridge(null);
  // The note given to the shell was never put on the page's board.
  expect(listSwarmMessages()).toEqual(onPage);
});
