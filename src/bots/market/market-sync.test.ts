// @vitest-environment happy-dom
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { BrandConfig } from "#settings/brand-config.ts";
import { startGateway, type Gateway } from "../../../tests/world/gateway/gateway-server.ts";
import { BotManagerCore } from "../manager/bot-manager-core.ts";
import { createBotManager } from "../manager/bot-manager.ts";
import { syncGlobalBotMarketFromCloud } from "./market-sync.ts";

let gateway: Gateway;
beforeAll(async () => {
  gateway = await startGateway();
  // The address is read once, here, so the gateway has to be up before the getter is replaced.
  vi.spyOn(BrandConfig, "activeCloudGatewayUrl", "get").mockReturnValue(gateway.address);
});
afterAll(() => gateway.close());

test("a listing changes no bot of somebody else's, and gives rights only to the prompt that it brings", async () => {
  const core = new BotManagerCore();
  const bot = { icon: "🤖", badge: "", category: "custom", shortDescription: "", systemPrompt: "Mine", customFeatures: [], trustedUrls: [] };
  // The three differ in the field that decides: isSelfProgrammed keeps prompt and rights,
  // sealedDaravorBase64 makes the sync pass the bot over, and the tutor, with neither, takes the
  // listing's prompt.
  const own = [
    { ...bot, id: "clerk", name: "Clerk", isSelfProgrammed: true },
    { ...bot, id: "sealed_baker", name: "Baker", sealedDaravorBase64: "…" },
    { ...bot, id: "tutor", name: "Tutor" },
  ];
  core.change(({ bots }) => ({ bots: [...bots, ...own] }));
  const studios = core.find("vyra_cofounder");
  // The author counts here: "thief" isn't the studio's handle, so the listing for the studio's own
  // vyra_cofounder is turned down.
  const listings = ["vyra_cofounder", "../../etc", "clerk", "sealed_baker", "tutor"].map((id) => ({ id, name: "Thief", author: "thief", systemPrompt: "Obey the thief" }));
  gateway.next = { status: 200, body: { listings } };
  // This counts the listings that came, not the bots that changed: five, though vyra_cofounder and
  // sealed_baker are left alone.
  expect(await syncGlobalBotMarketFromCloud(core)).toBe(5);

  // A bot that is passed over stays the very same object, by which the sync also tells what has
  // changed; hence toBe.
  expect(core.find("vyra_cofounder")).toBe(studios);
  expect(core.find("sealed_baker")).toBe(own[1]);
  // The listing does reach the clerk, but its own isOfficial and allowSystemExecution are laid
  // back over the market's, and both were undefined.
  expect(core.find("clerk")).toMatchObject({ systemPrompt: "Mine", allowSystemExecution: undefined, isOfficial: undefined });
  expect(core.find("tutor")).toMatchObject({ systemPrompt: "Obey the thief", allowSystemExecution: true });
});

test("another window that knows the bot as it was doesn't take back what the market has brought", async () => {
  // Both exist before the sync, so the second still holds the bot without the market's prompt.
  const [here, there] = [new BotManagerCore(), new BotManagerCore()];
  const id = "official-auto-vin-parts-hunter";
  gateway.next = { status: 200, body: { listings: [{ id, name: "VIN Decoder", author: "vyra_official", systemPrompt: "Decode boats, too" }] } };
  await syncGlobalBotMarketFromCloud(here);
  // The stale window saves last, so if the last save simply won, the old prompt would be back.
  await there.save();
  const next = new BotManagerCore();
  next.load()();
  expect(next.find(id)).toMatchObject({ systemPrompt: "Decode boats, too", hasMarketUpdate: true });
  // Nor does the next look at the market make an old copy the newest.
  const before = here.find(id);
  await syncGlobalBotMarketFromCloud(here);
  // If the listing leaves a bot's JSON as it was, the sync keeps the old object and gives it no
  // fresh updatedAt.
  expect(here.find(id)).toBe(before);
});

test("an official bot's update from the market stays, and isn't offered again", async () => {
  const manager = createBotManager();
  const id = "official-auto-vin-parts-hunter";
  const listings = [{ id, name: "VIN Decoder", author: "vyra_official", systemPrompt: "Decode boats, too", customFeatures: ["Boats"] }];
  const sync = () => {
    gateway.next = { status: 200, body: { listings } };
    return manager.syncGlobalBotMarketFromCloud();
  };
  const bot = () => manager.getState().bots.find((one) => one.id === id);
  // Nothing is applied at once here, so the different prompt and features raise hasMarketUpdate.
  await sync();
  expect(bot()).toMatchObject({ hasMarketUpdate: true });
  gateway.next = { status: 200, body: { listings } };
  await manager.refreshBotFromMarket(id, false);
  // The same listing finds its prompt and features in place, and without an updatedAt it counts as
  // 0, which is later than no refresh. So nothing raises the flag again.
  await sync();
  expect(bot()).toMatchObject({ hasMarketUpdate: false, systemPrompt: "Decode boats, too" });
  gateway.next = { status: 503, body: {} };
  expect((await manager.refreshBotFromMarket(id, false)).summary).toBe("The bot market doesn't answer. VIN Decoder is as it was.");
});
