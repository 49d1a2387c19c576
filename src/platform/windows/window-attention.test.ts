// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { windowFlashAttention } from "./window-attention.ts";

it("marks the window for as long as something waits, and until its owner looks", async () => {
  const isLooking = vi.spyOn(document, "hasFocus").mockReturnValue(true);
  document.title = "Studio";
  // With the focus on the window no reason is noted, so marking never starts.
  windowFlashAttention(true);
  expect(document.title).toBe("Studio");

  isLooking.mockReturnValue(false);
  windowFlashAttention(true, "approval");
  windowFlashAttention(true, "cursor");
  document.title = "Tea";
  // The new title is seen by a MutationObserver, which reports only after the running code, hence
  // the wait.
  await vi.waitFor(() => expect(document.title).toBe("● Tea"));
  // "approval" is still among the reasons, so the mark stays until that goes too.
  windowFlashAttention(false, "cursor");
  expect(document.title).toBe("● Tea");
  windowFlashAttention(false, "approval");
  expect(document.title).toBe("Tea");

  windowFlashAttention(true);
  dispatchEvent(new Event("focus"));
  expect(document.title).toBe("Tea");
});
