// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, expect, it, vi } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { blockLiveServer } from "#agent/director/release/live-server-block.ts";
import { startDirector } from "#agent/director/start-director.ts";
import { answerVisitors } from "#devices/visitors/answer-visitors.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { systemGuardService } from "#workbench/system-guard/system-guard-service.ts";

// The bridge is shared by the whole module, so a fake left behind would reach the next case.
afterEach(() => setShellBridge(null));

/** It knows nothing of what its windows had asked the one before for. */
it.each<[asked: keyof ShellBridge, begin: () => () => void]>([
  ["systemGuardFollow", () => systemGuardService.subscribeDetail(() => {})],
  ["websiteChatServe", answerVisitors],
  ["browserSetDirectorNetworkGuard", () => {
    const stop = startDirector();
    // Not awaited: the question has to reach the host within the same turn, as the expectations
    // below don't wait either.
    void blockLiveServer(dockedBrowserAgent, true);
    return stop;
  }],
])("a host that has started anew hears %s again", (asked, begin) => {
  const ask = vi.fn(async () => {});
  const tell = new Set<() => void>();
  const onWindowUnknown = (listener: () => void) => {
    tell.add(listener);
    return () => void tell.delete(listener);
  };
  // In place before `begin`, so that the first question already goes to the fake. It has just the
  // method under test and what the services need around it, hence the cast.
  setShellBridge({ websiteChatAnswer: async () => {}, [asked]: ask, onWindowUnknown } as unknown as ShellBridge);
  const stop = begin();
  tell.forEach((listener) => listener());
  // One call comes from `begin`, the second from the listeners just told, and both have to carry
  // the same arguments.
  expect(ask.mock.calls).toHaveLength(2);
  expect(ask.mock.calls[1]).toEqual(ask.mock.calls[0]);
  stop();
  // Stopping has to take the listener away again, or a closed service would go on asking.
  expect(tell.size).toBe(0);
});
