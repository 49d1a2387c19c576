// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { knownBots } from "#bots/manager/known-bots.ts";
import type { AtlasIndex } from "#common/operations/atlas-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { appAtlas, followAtlas } from "./app-atlas.ts";

// `followed` records each folder that the host is told to follow, with null for none, so the order
// of calls can be checked as one list.
it("follows a project only while the owner can see its map, and again when the host has started anew", async () => {
  const followed: (string | null)[] = [];
  const index: AtlasIndex = { routesFrom: "router", sections: [], engines: [], builtAt: 1 };
  let startAnew = () => {};
  const offered: Partial<ShellBridge> = {
    atlasFollow: async ({ cwd }) => void followed.push(cwd),
    atlasBuildIndex: async () => ({ ok: true, index }),
    onWindowUnknown: (listener) => {
      // Keeps the listener, so the test can play a host that no longer knows this window.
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

  // Two screens show the same folder, but the second joins the watch of the first, so the host
  // hears "/shop" once.
  const stops = [followAtlas("/shop"), followAtlas("/shop")];
  await vi.waitFor(() => expect(appAtlas.getState()).toMatchObject({ cwd: "/shop", index }));
  show(false);
  show(true);
  startAnew();
  // In order: the start, hiding, showing again, and the host's new start, which needs to be told
  // again although nothing changed here.
  expect(followed).toEqual(["/shop", null, "/shop", "/shop"]);
  stops.push(followAtlas("/other"));
  // The old map goes at once, before the new folder has been read, so it never shows under the
  // wrong project.
  expect(appAtlas.getState()).toMatchObject({ cwd: "/other", index: null });
  stops.forEach((stop) => stop());
  show(false);
  show(true);
  // Changing folder ends the old watch (null) and begins "/other"; the last null comes when the
  // last screen stops. Hiding and showing after that adds nothing.
  expect(followed.slice(4)).toEqual([null, "/other", null]);
});

it("calls a bot as the owner calls it now, and leaves out one that he has deleted", async () => {
  const [bot] = knownBots.getState().bots;
  const assignment = { id: "1", botId: bot?.id ?? "", botName: "Old", sectionId: "route:/", sectionTitle: "Home", route: "/", worktreeEnabled: false };
  const offered: Partial<ShellBridge> = {
    // The map fails here on purpose: assignments must still arrive, as each part is taken over on
    // its own.
    atlasBuildIndex: async () => ({ ok: false, error: "" }),
    atlasGetAssignments: async () => ({ assignments: [assignment, { ...assignment, id: "2", botId: "cursor", botName: "Cursor" }] }),
  };
  setShellBridge(offered as ShellBridge);
  const stop = followAtlas("/named");
  const names = () => appAtlas.getState().assignments.map(({ botName }) => botName);
  await vi.waitFor(() => expect(names()).toEqual([bot?.name, "Cursor"]));
  knownBots.changeBot(assignment.botId, (known) => ({ ...known, name: "Mia" }));
  // The new name shows without asking the host again, as the watch listens to the bots.
  knownBots.emit();
  expect(names()).toEqual(["Mia", "Cursor"]);
  // Deletes the bot, then takes it back. It can return because the list is worked out from what
  // the host last gave, not from the shortened list.
  for (const [deleted, left] of [[[assignment.botId], ["Cursor"]], [[], ["Mia", "Cursor"]]]) {
    knownBots.changeDeleted(() => deleted ?? []);
    knownBots.emit();
    expect(names()).toEqual(left);
  }
  stop();
});
