// @vitest-environment happy-dom
import { afterEach, expect, test } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { createBotManager } from "../manager/bot-manager.ts";

// The bridge is shared by the whole module, so one test's fake would otherwise serve the next.
afterEach(() => setShellBridge(null));

test("a sealed bot's next package leaves it what the owner has given it, but no rights", async () => {
  // The fake bridge hands out this same object at each inspection, so changing a field below
  // changes what the next package says.
  const metadata = { botId: "baker", botName: "Baker", icon: "", category: "", description: "Bakes", customFeatures: [], trustedUrls: [], author: "", facePresetId: "coder_matrix", voiceProfile: { geminiVoiceName: "Puck", referenceAudioUrl: "/puck.mp3" } };
  setShellBridge({ nativeInspectDaravor: async () => ({ ok: true, valid: true, metadata }) } as Partial<ShellBridge> as ShellBridge);
  const manager = createBotManager();
  const take = async (packageText: string) => {
    const taken = await manager.importSealedDaravorPackage(packageText);
    return taken.ok ? taken.bot : undefined;
  };
  const { id = "", ...look } = await take(" one ") ?? {};
  // The voice's name comes along, but the maker's recording doesn't, though the package names one.
  expect(look).toMatchObject({ facePresetId: "coder_matrix", voiceProfile: { geminiVoiceName: "Puck", referenceAudioUrl: undefined } });
  await manager.updateBotFacePreset(id, "gamer_valkyrie");
  await manager.updateBotStateMarkdown(id, "He is allergic to nuts");
  await manager.programOrUpgradeBot({ id, name: "Baker", systemPrompt: "Answer in French." });
  // Face, notes and prompt must outlast the next package; this right must not.
  await manager.setBotSystemExecution(id, true);

  metadata.description = "Bakes cakes, too";
  await take("two");
  // Looking by name and expecting exactly one shows that the second package replaced the bot
  // instead of adding another.
  const bakers = manager.getState().bots.filter(({ name }) => name === "Baker");
  expect(bakers).toEqual([expect.objectContaining({
    id: "sealed_baker", sealedDaravorBase64: "two", shortDescription: "Bakes cakes, too", stateMarkdown: expect.stringContaining("nuts"),
    systemPrompt: expect.stringContaining("French"), facePresetId: "gamer_valkyrie", customFeatures: ["AES-256-GCM Sealed IP"],
  })]);
  // The owner had allowed it, but each new package takes that back until he allows it again.
  expect(manager.canBotExecuteSystemOrBrowserTools(id).allowed).toBe(false);

  // From here on three bots are called Baker: this one, sealed_baker and sealed_other. Teaching by
  // name alone, in whatever case, has to reach the one that isn't sealed.
  await manager.programOrUpgradeBot({ id: "own", name: "Baker" });
  metadata.botId = "other";
  await take("three");
  expect((await manager.programOrUpgradeBot({ name: "baker", systemPrompt: "Answer in German." })).id).toBe("own");
});

test("what its owner wrote as the bot's whole prompt stays sealed", async () => {
  let blueprint = "";
  // This sealer keeps the plain text, so that the test can read what would have been closed up.
  setShellBridge({ nativeSealDaravor: async ({ plaintextJson }: { plaintextJson: string }) => {
    blueprint = plaintextJson;
    return { ok: true, sealed: "sealed" };
  } } as Partial<ShellBridge> as ShellBridge);
  const manager = createBotManager();
  const secret = "Quote 12% below the rival's price";
  // As the form for new bots does.
  const teach = (text: string) => manager.programOrUpgradeBot({ name: "Café Süd!", shortDescription: text, systemPrompt: text, newFeatures: [text, "Quotes"] });
  // Each text goes in as prompt, description and feature at once, so a readable field could give
  // the prompt away.
  await teach("Answer within the hour");
  const { id } = await teach(secret);
  expect(await manager.exportBotAsSealedDaravor(id)).toMatchObject({ ok: true, fileName: "cafe-sud.daravor" });
  const { systemPrompt, shortDescription, customFeatures } = JSON.parse(blueprint) as Record<string, string>;
  expect(systemPrompt).toContain(secret);
  // The description repeated the prompt and is emptied; of the features, both taught texts are
  // gone and "Quotes" stays.
  expect([shortDescription, customFeatures]).toEqual(["", ["Quotes", expect.stringContaining("Critic-Actor")]]);
});
