// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { beforeAll, expect, it, vi } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { bringLaterParts } from "#platform/later-part.ts";
import { useEscapeToStop } from "../../chat/panel/use-escape-to-stop.ts";
import { ApprovalCard } from "./ApprovalCard.tsx";

beforeAll(bringLaterParts);

// Compares the text of the whole card, so the order of its parts is tested along with the words.
it("says first what happens and why he is asked, and keeps the rest for who wants to see it", async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  await act(async () => root.render(<ApprovalCard />));
  const stopped = new AbortController();
  const description = 'Click element "Refund" on Order 7\nIt stands beside: "Ana Schmidt"';
  // The reason passed below holds both lines. The card leaves out of the details what it already
  // shows as why, so only the second appears there.
  const [why, more] = ["This can spend money or place an order.", "It names €41.25, €81.50, €122.75."];
  const card = { headline: "Refund €41.25 to Ana Schmidt", facts: ["Press “Refund”", "Ana Schmidt"], why, content: "", isCode: false, yes: "Yes, do it" };
  // The promise is not awaited, because it stays open until someone answers or the signal is
  // aborted. Awaiting it here would hang the test.
  await act(async () => void dockedBrowserAgent.requestMandatoryApproval({ tool: "click" }, description, stopped.signal, { isAboutPage: false, reason: `${why}\n${more}`, site: "shop.test", card }));
  const details = place.querySelector("details");
  expect(details?.textContent).toBe(`Details${description}\n\n${more}`);
  // Taken out so that the next comparison covers only what is in view while the details are
  // folded.
  details?.remove();
  expect(place.textContent).toBe(`May Oriwen do this?${card.headline}shop.test · Press “Refund” · Ana Schmidt${why}NoYes, do it`);
  // Both tests use the same agent, so this request is ended before the next one is made.
  await act(async () => stopped.abort());
  await act(async () => root.unmount());
});

// Draws the card together with the chat's own use of Escape, since the test is about which of the
// two gets the key.
it("takes Escape for a no, wherever the focus is, and the work goes on", async () => {
  const stop = vi.fn();
  const panel = { current: document.body };
  const Chat = () => {
    useEscapeToStop(panel, true, stop);
    return <ApprovalCard />;
  };
  const root = createRoot(document.body.appendChild(document.createElement("main")));
  await act(async () => root.render(<Chat />));
  // It has to be cancelable, as the card claims the key by preventDefault, which does nothing on
  // other events.
  const press = () => act(async () => void document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true })));
  let answer: Promise<boolean> | undefined;
  // The promise is only kept here; it settles after the key is pressed.
  await act(async () => void (answer = dockedBrowserAgent.requestMandatoryApproval({ tool: "click" }, "Pay?", new AbortController().signal, { isAboutPage: false })));
  await press();
  // The first Escape is the no and doesn't reach stop. With no request left, the second one does.
  expect([await answer, stop.mock.calls.length]).toEqual([false, 0]);
  await press();
  expect(stop).toHaveBeenCalledTimes(1);
  await act(async () => root.unmount());
});
