/*
 * Runs the shared memory on a database in memory, with three windows in two browsers. Notes have
 * to reach all the windows, and the oldest has to go when the board is full. A dead page is told
 * to the other browser alone, for the window beside the sender shares its browser.
 */
import { expect, it, vi } from "vitest";
import { openDatabase } from "../data/database.ts";
import { OwnersWindows } from "../windows/owners-windows.ts";
import { sharedMemoryFamily } from "./shared-memory.ts";

it("keeps the newest notes of the bots and tells every window, and tells the other browsers of a page that is gone", async () => {
  const { database } = openDatabase(":memory:");
  const windows = new OwnersWindows();
  const family = sharedMemoryFamily(database, windows);
  const open = async (browserId: string) => {
    const sendEvent = vi.fn();
    // The windows need an id and a way to receive events; pictures and closing play no part here.
    const window = { id: "", sendEvent, sendPicture: () => true, onClosed: () => () => {} };
    await windows.family(window).windowDescribe({ browserId, chatsAtWork: [] });
    const heard = () => sendEvent.mock.calls.filter(([name]) => name === "onBroadcastElsewhere").map(([, { message }]) => message);
    return { ...family(window), heard };
  };
  const [sender, beside, elsewhere] = [await open("a"), await open("a"), await open("b")];
  // From 0 to 60 these are 61 notes, one more than the board holds, so "Note 0" has to be gone
  // below.
  for (let count = 0; count <= 60; count += 1) {
    await sender.swarmPostBridgeMessage({ fromAgent: "Ana", toAgent: "queue", content: `Note ${count}`, category: "directive" });
  }
  const { bridgeMessages = [] } = await elsewhere.swarmGetState();
  expect([bridgeMessages.length, bridgeMessages[0]?.content, bridgeMessages.at(-1)?.content]).toEqual([60, "Note 60", "Note 1"]);
  expect([sender, beside, elsewhere].map(({ heard }) => heard().at(-1))).toEqual(Array(3).fill({ type: "swarm:bridge-message", payload: bridgeMessages[0] }));

  const route = { rawUrl: "https://tea.test/old", reason: "", fallbackUrl: "https://tea.test" };
  await sender.recordKnown404Route(route);
  // Each window has heard 61 notes, and the dead page is the 62nd event for browser "b" alone.
  expect([sender, beside, elsewhere].map(({ heard }) => heard().length)).toEqual([61, 61, 62]);
  expect(elsewhere.heard().at(-1)).toEqual(route);
});
