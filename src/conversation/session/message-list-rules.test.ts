import { expect, it } from "vitest";
import { defaultSettings } from "#settings/default-settings.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import type { ChatMessage } from "./chat-types.ts";
import { messageRowPropsEqual } from "./message-row-equality.ts";
import { decideScrollPin } from "./scroll-pin.ts";

const message: ChatMessage = { id: "m", role: "assistant", content: "Hello", timestamp: 1, executedActions: ["navigate"] };

const changes: [boolean, Partial<ChatMessage>, Partial<AppSettings>][] = [
  [true, {}, {}],
  [true, { isStreaming: false, liveStepStatus: "", timestamp: 2 }, { ownerName: "Ana", chatFontFamily: "inter" }],
  [false, { content: "Hello!" }, {}],
  [false, { executedActions: ["navigate", "click"] }, {}],
  [false, { liveProgress: { completed: 0, total: 2, label: "", steps: [], startedAt: 1 } }, {}],
  [false, {}, { chatFontFamily: "serif" }],
];
it.each(changes)("a row may stay: %s, when the message changes by %j and the settings by %j", (isEqual, change, settingsChange) => {
  const next = { message: { ...message, ...change }, settings: { ...defaultSettings, ...settingsChange } };
  expect(messageRowPropsEqual({ message, settings: defaultSettings }, next)).toBe(isEqual);
});

it.each([
  // Was pinned, scrolled from, to, by the program, is pinned.
  [true, 500, 498, false, true],
  [true, 500, 430, false, false],
  [true, 500, 430, true, true],
  [true, 500, 445, false, true],
  [false, 400, 455, false, true],
  [false, 300, 400, false, false],
])("pinned %s, from %i to %i, by the program %s: pinned %s", (currentlyPinned, prevScrollTop, scrollTop, inProgrammaticScroll, nextPinned) => {
  const size = { scrollHeight: 700, clientHeight: 200 };
  expect(decideScrollPin({ currentlyPinned, prevScrollTop, scrollTop, inProgrammaticScroll, ...size }).nextPinned).toBe(nextPinned);
});
