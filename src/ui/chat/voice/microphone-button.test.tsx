// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { KitRoot } from "../../kit/KitRoot.tsx";
import { listenWhileHeld, toggleLiveVoice } from "./live-voice.ts";
import { MicrophoneButton } from "./MicrophoneButton.tsx";

// Keeps the rest of the module real, such as `isTalkHeld`, which the button reads.
// `listenWhileHeld` must return true, or the button wouldn't count the press as a hold.
vi.mock("./live-voice.ts", async (load) => ({ ...(await load<object>()), toggleLiveVoice: vi.fn(), listenWhileHeld: vi.fn(() => true) }));

it("takes the late click of a touch screen for the end of the hold, and any other for a click", async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  vi.useFakeTimers();
  // The dispatched events belong to no real pointer, so capturing it is made to do nothing.
  HTMLElement.prototype.setPointerCapture = () => {};
  const finish = (botVoiceEngine.finishLiveVoiceSession = vi.fn(async () => {}));
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  await act(async () => root.render(<KitRoot><MicrophoneButton onSend={() => {}} /></KitRoot>));
  const button = place.querySelector("button");
  // The click follows 30 ms after the release, as on a touch screen that delivers it late.
  const press = (ms: number, detail = 1) => act(async () => {
    button?.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, pointerType: "touch" }));
    await vi.advanceTimersByTimeAsync(ms);
    button?.dispatchEvent(new PointerEvent("pointerup", { bubbles: true, pointerType: "touch" }));
    await vi.advanceTimersByTimeAsync(30);
    button?.dispatchEvent(new MouseEvent("click", { bubbles: true, detail }));
  });

  // 400 ms exceeds the hold time of 320: listening begins, the release finishes it, and the late
  // click is swallowed.
  await press(400);
  expect([listenWhileHeld, finish, toggleLiveVoice].map((call) => vi.mocked(call).mock.calls.length)).toEqual([1, 1, 0]);
  // A detail of 0 marks a click by key, which toggles although the last press was a hold.
  await act(async () => button?.dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 0 })));
  // 100 ms is too short: the release clears the timer, and the click makes the second toggle.
  await press(100);
  expect([listenWhileHeld, finish, toggleLiveVoice].map((call) => vi.mocked(call).mock.calls.length)).toEqual([1, 1, 2]);
  await act(async () => root.unmount());
  vi.useRealTimers();
});
