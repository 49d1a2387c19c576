/*
 * Checks that callers at the same time share one question to the shell, that a failed question is
 * asked again, and that known tokens are given without asking.
 */
import { afterEach, expect, it, vi } from "vitest";
import { loadCachedBridgeTokens } from "./bridge-tokens.ts";
import { setShellBridge, type ShellBridge } from "./shell/shell-bridge.ts";

afterEach(() => setShellBridge(null));

it("asks the shell once for all callers, and again after a failure", async () => {
  const none = { token: "", mediaReadToken: "" };
  const tokens = { token: "a", mediaReadToken: "b" };
  expect(await loadCachedBridgeTokens()).toEqual(none);
  const getBridgeAuthToken = vi.fn<NonNullable<ShellBridge["getBridgeAuthToken"]>>()
    .mockRejectedValueOnce(new Error("The connection was lost."))
    .mockResolvedValue({ ok: true, ...tokens });
  setShellBridge({ getBridgeAuthToken } as Partial<ShellBridge> as ShellBridge);
  expect(await Promise.all([loadCachedBridgeTokens(), loadCachedBridgeTokens()])).toEqual([none, none]);
  expect(await Promise.all([loadCachedBridgeTokens(), loadCachedBridgeTokens()])).toEqual([tokens, tokens]);
  await loadCachedBridgeTokens();
  // One call for the pair that failed and one for the pair that succeeded; the single caller after
  // them was served from the cache.
  expect(getBridgeAuthToken).toHaveBeenCalledTimes(2);
});
