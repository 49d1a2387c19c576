import { expect, test } from "vitest";
import { Heartbeats } from "./heartbeats.ts";
import type { DevToolsSession } from "./page-session.ts";

// The first frame alone decides: after "hello", a later "3probe" no longer marks the socket, so
// its "3" counts as content.
test.each([
  [['0{"sid":"a8","upgrades":[],"pingInterval":25000,"pingTimeout":20000}', "2"], "3", true],
  [["3probe"], "2", true],
  [["3probe"], '42["vote",3]', false],
  [["hello", "3probe"], "3", false],
  [[], "3", false],
])("after %j, a page that sends %s only says that it is there: %s", (received, sent, isHeartbeat) => {
  const heartbeats = new Heartbeats();
  const listeners = new Map<string, (news: object) => void>();
  heartbeats.hear({ on: (event: string, listener: (news: object) => void) => listeners.set(event, listener) } as unknown as DevToolsSession);
  for (const payloadData of received) listeners.get("Network.webSocketFrameReceived")?.({ requestId: "1", response: { payloadData } });
  expect(heartbeats.include("1", sent)).toBe(isHeartbeat);
});
