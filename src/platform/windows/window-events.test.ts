// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { laterPart, startBehindScreen } from "../later-part.ts";
import { onWindowEvent, sendWindowEvent } from "./window-events.ts";

it("keeps what the owner asks for while the part that answers it is on its way, though the services run by then", async () => {
  let arrive = (_dock: string) => {};
  const arriving = new Promise<string>((resolve) => (arrive = resolve));
  const dock = laterPart(() => arriving);
  await startBehindScreen(async () => () => {});
  // Nobody listens for this name yet and the studio still counts as starting, so the event is kept
  // instead of dispatched.
  sendWindowEvent("daravor-open-right-dock", "settings");
  const heard = vi.fn();
  const listening = dock.use(() => onWindowEvent("daravor-open-right-dock", heard));
  arrive("dock");
  await listening;
  // Kept events are dispatched in a microtask after onWindowEvent has returned, so the listener
  // may hear of it slightly later.
  await vi.waitFor(() => expect(heard.mock.calls).toEqual([["settings"]]));
});
