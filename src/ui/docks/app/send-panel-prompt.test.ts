// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { toasts } from "../../kit/overlays/show-toast.ts";
import { sendPanelPrompt } from "./send-panel-prompt.ts";

it("a window of its own sends nothing where no chat would take it", async () => {
  history.replaceState(null, "", "?popout=command-center");
  let held: { name: string }[] = [];
  // The query reads `held` when it is called, so assigning the variable later changes the answer
  // without a new mock.
  const locks = vi.spyOn(navigator, "locks", "get").mockReturnValue({ query: async () => ({ held }) } as never);
  const heard: string[] = [];
  const stop = onBroadcast("daravor_workspace_bridge", ({ prompt }) => void heard.push(prompt));
  expect(await sendPanelPrompt("Bigger", { ownersWords: "Bigger" })).toBe(false);
  // The refused prompt is the one that shows a toast; the two later sends must succeed.
  expect(toasts.getState()).toHaveLength(1);
  held = [{ name: "daravor_main_window" }];
  expect(await sendPanelPrompt("Smaller", { ownersWords: "Smaller" })).toBe(true);
  // Addresses that the browser doesn't hold for secure have no locks.
  locks.mockReturnValue(undefined as never);
  expect(await sendPanelPrompt("Redder", { ownersWords: "Redder" })).toBe(true);
  // Broadcasts arrive some time after the send, hence the polling. That "Bigger" is absent shows
  // the refusal came before anything was sent.
  await expect.poll(() => heard).toEqual(["Smaller", "Redder"]);
  stop();
});
