// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { ControlStrip } from "../../docks/browser/ControlStrip.tsx";
import { ExampleRequests } from "./ExampleRequests.tsx";

it("greets with what the chat's own bot can do, and names who is at work elsewhere", () => {
  // Tells React that act is in use here; without it, React warns about updates wrapped in act.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  const chat = { title: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" };
  chatStore.updateSessions(() => [{ ...chat, id: "parts", botId: "official-auto-vin-parts-hunter" }, { ...chat, id: "plans", botId: "vyra_cofounder" }]);
  const place = document.createElement("div");
  const root = createRoot(place);
  // Switching the chat and rendering share one act, so state updates and effects are done before
  // the text is read.
  const shownIn = (chatId: string) => {
    act(() => {
      chatStore.setActiveSession(chatId);
      root.render(<><ControlStrip /><ExampleRequests /></>);
    });
    return place.textContent;
  };
  expect(shownIn("parts")).toMatch(/VIN Decoder & Parts Hunter is idle.*Decode a 17-digit VIN/);
  // "Austin" stands only in the general examples, so its absence shows that the specialist got its
  // own list.
  expect(shownIn("parts")).not.toContain("Austin");
  act(() => chatStore.setBusy("parts"));
  // The strip still names the bot at work in the other chat, while the examples below already
  // belong to the chat on screen.
  expect(shownIn("plans")).toMatch(/VIN Decoder & Parts Hunter is thinking.*Austin/);
  act(() => chatStore.setBusy(null));
  act(() => root.unmount());
});
