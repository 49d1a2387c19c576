/*
 * Checks how a view ends when the host refuses to open its page, with a bridge that offers one
 * operation.
 */
import { expect, it, vi } from "vitest";
import { setShellBridge, type ShellBridge } from "../shell/shell-bridge.ts";
import { HostedView } from "./hosted-view.ts";

it("a page that the host doesn't open has ended, and loads no longer", async () => {
  const error = `"blob:http://shop.test/1" is no address of a web page.`;
  // `dockedViewOpen` alone makes the bridge count as a host. Without it the view would fail
  // earlier, with the no-host sentence.
  setShellBridge({ dockedViewOpen: async () => ({ ok: false, error }) } as Partial<ShellBridge> as ShellBridge);
  const onEvent = vi.fn();
  const origin = { url: "blob:http://shop.test/1", partition: "", allowPopups: true, opensAnew: false, width: 9, height: 9, adopt: null };
  const view = new HostedView(origin, { onEvent, onAttached() {}, onClosed() {}, onNotice() {}, onPicture() {} });
  // The constructor doesn't wait for the answer.
  await vi.waitFor(() => expect(onEvent).toHaveBeenCalledWith(expect.objectContaining({ type: "did-fail-load", error })));
  expect(view.state.isLoading).toBe(false);
});
