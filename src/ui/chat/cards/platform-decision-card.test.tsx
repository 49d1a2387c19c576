// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { PlatformDecisionCard } from "./PlatformDecisionCard.tsx";

it("takes one answer, and another one where the first didn't arrive", async () => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  vi.useFakeTimers();
  // Each call of onChoose puts the resolve of its promise here, so the test decides when an answer
  // counts as delivered.
  let arrive = () => {};
  const onChoose = vi.fn(() => new Promise<void>((resolve) => (arrive = resolve)));
  const question = { id: "br_1", sender: "cursor", type: "chat", title: "Drop the old table?", content: "", status: "open", timestamp: 0, choices: ["Yes", "No"] };
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  await act(() => root.render(<PlatformDecisionCard question={question as never} onChoose={onChoose} />));
  // A button that isn't there is passed over silently, so the recorded calls are what proves a
  // press.
  const press = (name: string) => act(() => [...place.querySelectorAll("button")].find(({ textContent }) => textContent === name)?.click());
  // Too early to have read it.
  await press("No");
  await act(async () => vi.advanceTimersByTime(500));
  for (const name of ["Yes", "Yes", "No"]) await press(name);
  // One call in all: the early "No" was ignored, and so were the two presses made while the first
  // "Yes" was still pending.
  expect(onChoose.mock.calls).toEqual([["Yes"]]);
  // The question still says "open" when the promise settles, and the card then takes an answer
  // again.
  await act(async () => arrive());
  await press("No");
  expect(onChoose.mock.lastCall).toEqual(["No"]);
  await act(() => root.unmount());
  vi.useRealTimers();
});
