// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { knownBots } from "#bots/manager/known-bots.ts";
import { botRecordSchema } from "#bots/manager/bot-records.ts";
import { getBotWorkspaceDescriptor, openBotWorkspacePopout } from "./bot-workspace-popout.ts";

it("finds a bot in any letter case, and gives each its window", () => {
  const baker = botRecordSchema.parse({ id: "Baker & Co", name: "Baker", badge: "Bread", icon: "🥐" });
  // The spy still calls the real getState while this value is put together, so the rest of the
  // state stays real and just the installed bots are replaced.
  vi.spyOn(knownBots, "getState").mockReturnValue({ ...knownBots.getState(), bots: [baker] });
  expect(getBotWorkspaceDescriptor(" baker & co ")).toMatchObject({
    agentId: "Baker & Co", subtitle: "Bread", browserPartition: "persist:bot_baker_co", defaultWorkspaceTitle: "Baker App", botBlueprint: baker,
  });
  expect(getBotWorkspaceDescriptor()).toMatchObject({ agentId: "vyra_cofounder" });
  // An id that nobody has is trimmed and kept, and still gets a descriptor.
  expect(getBotWorkspaceDescriptor(" nobody ")).toMatchObject({ agentId: "nobody", title: "Bot Workspace — nobody" });

  const opened = vi.spyOn(window, "open").mockReturnValue(null);
  // Calls without an address load nothing and are left out. Of the others, what follows the
  // question mark and the window's name are compared.
  const loaded = () => opened.mock.calls.filter(([url]) => url).map(([url, name]) => [String(url).split("?")[1], name]);
  openBotWorkspacePopout("baker & co");
  openBotWorkspacePopout("baker & co", { forceNewWindow: true });
  expect(loaded()).toEqual([
    ["popout=Baker%20%26%20Co", "vyra_popout_Baker & Co"],
    ["popout=Baker%20%26%20Co", expect.stringMatching(/^vyra_popout_Baker & Co_\d+$/)],
  ]);

  // To load an open window again would end what the bot does there.
  const focus = vi.fn();
  // A window of the same origin stands for one where the bot is already open.
  opened.mockReturnValue({ location: { origin: location.origin }, focus } as unknown as Window);
  openBotWorkspacePopout("baker & co");
  expect(focus).toHaveBeenCalledOnce();
  // Still the two loads from before: the third opening only brought the window to the front.
  expect(loaded()).toHaveLength(2);
});
