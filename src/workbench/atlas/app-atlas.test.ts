// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { AtlasIndex } from "#common/operations/atlas-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { appAtlas, followAtlas } from "./app-atlas.ts";

it("follows a project only while the owner can see its map, and again when the host has started anew", async () => {
  const followed: (string | null)[] = [];
  const index: AtlasIndex = { routesFrom: "router", sections: [], engines: [], builtAt: 1 };
  let startAnew = () => {};
  const offered: Partial<ShellBridge> = {
    atlasFollow: async ({ cwd }) => void followed.push(cwd),
    atlasBuildIndex: async () => ({ ok: true, index }),
    onWindowUnknown: (listener) => {
      startAnew = () => listener(null);
      return () => {};
    },
  };
  setShellBridge(offered as ShellBridge);
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(false);
  const show = (isShown: boolean) => {
    hidden.mockReturnValue(!isShown);
    document.dispatchEvent(new Event("visibilitychange"));
  };

  const stops = [followAtlas("/shop"), followAtlas("/shop")];
  await vi.waitFor(() => expect(appAtlas.getState()).toMatchObject({ cwd: "/shop", index }));
  show(false);
  show(true);
  startAnew();
  expect(followed).toEqual(["/shop", null, "/shop", "/shop"]);
  stops.push(followAtlas("/other"));
  expect(appAtlas.getState()).toMatchObject({ cwd: "/other", index: null });
  stops.forEach((stop) => stop());
  show(false);
  show(true);
  expect(followed.slice(4)).toEqual([null, "/other", null]);
});
