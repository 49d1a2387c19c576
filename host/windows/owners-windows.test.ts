import { expect, it, vi } from "vitest";
import { OwnersWindows } from "./owners-windows.ts";

it("passes a message on once to every window of the other browsers, and tells who is at work in them until he is gone", async () => {
  const windows = new OwnersWindows();
  const open = async (browserId: string, ...chatsAtWork: string[]) => {
    const sendEvent = vi.fn();
    let close = () => {};
    const operations = windows.family({ id: "", sendEvent, sendPicture: () => true, onClosed: (listener) => ((close = listener), () => {}) });
    await operations.windowDescribe({ browserId, chatsAtWork });
    const heard = (event: string) => sendEvent.mock.calls.filter(([name]) => name === event).map(([, detail]) => detail);
    return { ...operations, heard, close: () => close() };
  };
  const [sender, beside, one, two] = [await open("a", "chat"), await open("a"), await open("b"), await open("b")];
  await sender.windowBroadcast({ browserId: "a", channel: "daravor_vault", message: "changed" });
  const heard = [sender, beside, one, two].map((window) => window.heard("onBroadcastElsewhere"));
  const message = { channel: "daravor_vault", message: "changed" };
  expect(heard).toEqual([[], [], [message], [message]]);

  const told = () => [beside, one].map((window) => window.heard("onChatsAtWorkElsewhere").at(-1));
  expect(told()).toEqual([[], ["chat"]]);
  sender.close();
  expect(told()).toEqual([[], []]);
});
