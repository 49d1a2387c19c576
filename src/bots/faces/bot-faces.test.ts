// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { faceFrames, faceRigVersion, type FaceBundle } from "#common/bots/face-bundle.ts";
import { usualPoints } from "#common/bots/usual-points.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { createBotManager } from "../manager/bot-manager.ts";
import type { BotManager } from "../manager/bot-manager-types.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { getDefaultVoiceProfileForBot } from "../voices/voice-profile.ts";
import { normalizeFaceCategory } from "./face-category.ts";

/**
 * The name repeated 600 times makes each named picture differ from the others in text and in
 * length, and the prefix makes it a data URL, which the face library asks for.
 */
const picture = (name: string) => `data:image/jpeg;base64,${name.repeat(600)}`;
/**
 * The neutral picture of face("ann") is picture("annneutral"). Tests that pass both rely on this,
 * because a bundle is taken only where its neutral picture matches the portrait.
 */
const face = (name: string): FaceBundle => ({
  ...(Object.fromEntries(faceFrames.map((frame) => [frame, picture(`${name}${frame}`)])) as Record<"neutral", string>), _rigVersion: faceRigVersion,
});
/**
 * The mock factories are lifted above the imports, so the function that one of them hands out has
 * to be lifted with them.
 */
const drawPicture = vi.hoisted(() => vi.fn());
vi.mock("#models/clients/draw-picture.ts", () => ({ drawPicture }));
// Whatever picture goes in, the same complete face comes out, so no test here depends on real face
// detection. The face is built when drawFace is called, by which time the helper above exists.
vi.mock("./portrait/draw-face.ts", () => ({ drawFace: async () => ({ face: face("drawn"), isFound: true }) }));

let manager: BotManager;
let ann: BotRecord;
const deleted: string[] = [];
/**
 * Changes put a new record in place of the old one, so the tests look the bot up again instead of
 * reading the record they got at its creation.
 */
const botOf = ({ id }: BotRecord) => manager.resolveTargetBot(id);

beforeEach(async () => {
  localStorage.clear();
  deleted.length = 0;
  setShellBridge({
    // The address follows from bot, slot and length alone: a dataUrl of 23 + 10 × 600 characters
    // would end in "-6023.jpeg". Saving the same picture again therefore gives the same address,
    // which lets a test compare whole bundles.
    botAssetSaveDataUrl: async ({ botId, slotKey, dataUrl }) => ({ ok: true, url: `vyra-asset://${botId}/${slotKey}-${dataUrl.length}.jpeg` }),
    listSavedBotFaces: async () => ({ ok: true, items: [] }),
    // push returns the new length, which is at least 1, so an empty object is spread and the
    // answer stays { ok: true } while the name is noted.
    deleteSavedBotFace: async ({ fileName }) => ({ ok: true, ...(deleted.push(fileName) && {}) }),
  } as Partial<ShellBridge> as ShellBridge);
  manager = createBotManager();
  ann = await manager.programOrUpgradeBot({ name: "Ann" });
});
afterEach(() => setShellBridge(null));

it("gives a bot a portrait with its expressions, keeps its voice with it, and takes it away again", async () => {
  const told = vi.fn();
  const end = onWindowEvent("daravor-custom-frames-updated", told);
  // The portrait equals the neutral picture of the bundle, so the whole bundle is put on and no
  // drawing starts.
  await manager.updateBotFacePreset(ann.id, "orsela_cyber", picture("annneutral"), "", { customFrames: face("ann") });
  const { customAvatarUrl = "", customFrames } = botOf(ann);
  expect(customAvatarUrl).toMatch(/^vyra-asset:/);
  expect(customFrames).toMatchObject({ neutral: customAvatarUrl, talking: expect.stringMatching(/^vyra-asset:/) });
  expect(botOf(ann).voiceProfile).toBeUndefined();
  // This voice is chosen while the portrait is worn, and so belongs to the portrait.
  await manager.updateBotVoiceProfile(ann.id, { engine: "gemini", geminiVoiceName: "Kore" });

  // An empty address takes the portrait off, whereas undefined would keep the one that is worn.
  await manager.updateBotFacePreset(ann.id, "orsela_cyber", "");
  expect(botOf(ann)).toMatchObject({ avatarDisplayMode: "anime_live2d", customAvatarUrl: undefined, customFrames: undefined });
  expect(localStorage.getItem(`daravor_custom_frames_${ann.id}`)).toBeNull();
  expect(told).toHaveBeenLastCalledWith(expect.objectContaining({ botId: ann.id, neutralUrl: "" }));
  end();
  // A voice for the bare character must not replace the one kept with the portrait, which the last
  // lines check.
  await manager.updateBotVoiceProfile(ann.id, { geminiVoiceName: "Leda" });

  // The portrait alone brings back the rest.
  await manager.updateBotFacePreset(ann.id, "orsela_cyber", picture("annneutral"));
  // No frames are given this time: they come from the bundle kept under the portrait, and go
  // through the bridge again to the same addresses.
  expect(botOf(ann).customFrames).toEqual(customFrames);
  expect(botOf(ann).voiceProfile?.geminiVoiceName).toBe("Kore");
});

it("brings back the engine that the owner has chosen for a face, whatever he chose for another one", async () => {
  const heard = () => getDefaultVoiceProfileForBot(botOf(ann));
  // The two characters get different engines in turn, and going back to each must bring its own. A
  // single voice per bot would give "gemini" for both.
  await manager.updateBotFacePreset(ann.id, "orsela_cyber", "");
  await manager.updateBotVoiceProfile(ann.id, { engine: "system" });
  await manager.updateBotFacePreset(ann.id, "wealth_oracle", "");
  await manager.updateBotVoiceProfile(ann.id, { engine: "gemini", geminiVoiceName: "Kore" });
  await manager.updateBotFacePreset(ann.id, "orsela_cyber", "");
  expect(heard().engine).toBe("system");
  await manager.updateBotFacePreset(ann.id, "wealth_oracle", "");
  expect(heard()).toMatchObject({ engine: "gemini", geminiVoiceName: "Kore" });
});

it("draws the expressions that a portrait lacks, and takes no picture of another site", async () => {
  // The portrait is read through fetch before it is drawn, so there has to be an answer even
  // though the drawing is mocked.
  vi.stubGlobal("fetch", async () => new Response("picture"));
  await manager.updateBotFacePreset(ann.id, "orsela_cyber", picture("bare"));
  // The update doesn't wait for the missing expressions, which are drawn in the background, so the
  // test has to poll for them.
  await vi.waitFor(() => expect(botOf(ann).customFrames).toHaveProperty("blink"));
  const calibration = { ...usualPoints, mouthCenterY: 0.2 };
  // The portrait is named here by its stored address, no longer by its data URL, and must still be
  // known as the one the bot wears.
  await manager.moveFacePoints(ann.id, botOf(ann).customAvatarUrl ?? "", calibration);
  expect(botOf(ann).customFrames).toMatchObject({ calibration, blink: expect.stringMatching(/^vyra-asset:/) });
  vi.unstubAllGlobals();
  // An address of another site counts as no portrait at all, so the face worn before goes too.
  await manager.updateBotFacePreset(ann.id, "orsela_cyber", "https://pictures.test/ann.png");
  expect(botOf(ann).customFrames).toBeUndefined();
});

it("leaves the bot the face that the owner chose last, however long an earlier one takes", async () => {
  let finish = () => {};
  const slow = new Promise<void>((resolve) => (finish = resolve));
  // Saving a picture hangs until finish is called, which holds the first choice between its start
  // and its change to the bot.
  setShellBridge({ botAssetSaveDataUrl: () => slow.then(() => ({ ok: true, url: "vyra-asset://a/b.jpeg" })) } as Partial<ShellBridge> as ShellBridge);
  const earlier = manager.updateBotFacePreset(ann.id, "", picture("slow"), "", { customFrames: face("slow") });
  // The pause gives the first call time to reach the hanging save before the second choice is
  // made.
  await new Promise((resolve) => setTimeout(resolve, 50));
  await manager.updateBotFacePreset(ann.id, "wealth_oracle", "");
  finish();
  // Only after this has the earlier call run to its end, so the check below would see it if it
  // overwrote the later choice.
  await earlier;
  expect(botOf(ann)).toMatchObject({ facePresetId: "wealth_oracle", customAvatarUrl: undefined });
});

it("keeps the owner's faces by style until he deletes them, with their files", async () => {
  const url = picture("libneutral");
  const entry = await manager.addCustomFaceToLibrary({ url, prompt: "a cel-shaded knight", botId: ann.id });
  // The same picture without a prompt must merge into the entry that is there, and leave its
  // prompt and bot as they were.
  await manager.addCustomFaceToLibrary({ url });
  expect((await manager.getCategorizedCustomFaceLibrary()).anime_3d).toEqual([expect.objectContaining({ id: entry?.id, botId: ann.id, prompt: "a cel-shaded knight" })]);
  expect(await manager.getSavedCustomVoices()).toContainEqual(expect.objectContaining({ title: "a cel-shaded knight" }));

  await manager.updateBotFacePreset(ann.id, "", url, "", { customFrames: face("lib") });
  // Ann wears the face, so it leaves the library while its files stay.
  await manager.deleteCustomFaceFromLibrary(url);
  expect((await manager.getCategorizedCustomFaceLibrary()).anime_3d).toEqual([]);
  expect(deleted).toEqual([]);
  await manager.updateBotFacePreset(ann.id, "", "");
  // A coding program may wear it, too.
  const wornBy = (...programs: BotRecord[]) =>
    manager.registerPlatformStudioBridge({ findBot: () => ann, findBots: () => programs, updateFace: () => {}, updateVoice: () => {} });
  // The bridge now reports a program that wears the portrait, which has to hold back the files
  // just as a bot does.
  wornBy({ ...ann, id: "platform:cursor", customAvatarUrl: url });
  await manager.deleteCustomFaceFromLibrary(url);
  expect(deleted).toEqual([]);
  wornBy();
  await manager.addCustomFaceToLibrary({ url });
  // The entry's id is the portrait's hash, so it serves for deletion as well as the picture does.
  // With no wearer left, one file goes for each frame.
  await manager.deleteCustomFaceFromLibrary(entry?.id ?? "");
  expect(deleted).toHaveLength(faceFrames.length);
  expect(await manager.getSavedFaceBundleForUrl(url)).toBeNull();
});

it("draws a face for each bot that has none of its own, and says whom it left without", async () => {
  vi.stubGlobal("fetch", async () => new Response("picture"));
  const ben = await manager.programOrUpgradeBot({ name: "Ben" });
  // The manager has bots of its own besides Ann and Ben, and the expected counts are reckoned from
  // however many there are.
  const others = manager.getState().bots.length - 2;
  // Ann's photo in the library spares her a drawing. With 3 others there would be 4 calls, one for
  // Ben and 3 that fail, and the progress would read "Ben, 1 of 5".
  await manager.addCustomFaceToLibrary({ url: picture("photo"), botId: ann.id });
  drawPicture.mockImplementation(async (description: string) => {
    if (description.startsWith("Ben")) return picture("ben");
    throw new Error("No more pictures today");
  });
  const told = vi.fn();
  expect(await manager.autoFindAndInstallFacesForAllBots("", { mode: "generate_3d", onProgress: told }))
    .toBe(`${others} bots got no face: No more pictures today. Successfully generated and installed 3D/HD character faces for 2 bots: Ben, Ann.`);
  expect(drawPicture).toHaveBeenCalledTimes(others + 1);
  expect(told).toHaveBeenCalledWith(`Ben, 1 of ${others + 2}: Drawing the portrait…`);
  expect(botOf(ben).customFrames).toHaveProperty("blink");
  expect((await manager.getSavedCustomVoices()).filter(({ description }) => /Ann|Ben/.test(description))).toEqual([]);

  // The next time, those that have one keep it.
  expect(await manager.autoFindAndInstallFacesForAllBots("", { mode: "generate_3d" })).toBe("No more pictures today");

  // Out of the library, it is still the bot's own.
  const { customAvatarUrl } = botOf(ben);
  await manager.deleteCustomFaceFromLibrary(picture("ben"));
  // A drawing would succeed now, so an unchanged address shows that the bot kept its own face, not
  // that a new one failed.
  drawPicture.mockResolvedValue(picture("another"));
  await manager.findAndInstallFaceForBot(ben.id, "", { mode: "generate_3d" });
  expect(botOf(ben).customAvatarUrl).toBe(customAvatarUrl);
  vi.unstubAllGlobals();
});

it("takes a face that is there only where it fits the whole description", async () => {
  vi.stubGlobal("fetch", async () => new Response("picture"));
  await manager.addCustomFaceToLibrary({ url: picture("baker"), prompt: "Friendly older baker with a red scarf" });
  // With drawing out of the way, a search can succeed only with a face that exists already.
  drawPicture.mockRejectedValue(new Error("No more pictures today"));
  const looks = ({ customAvatarUrl, facePresetId }: BotRecord) => [customAvatarUrl, facePresetId];
  const before = looks(botOf(ann));
  // Both share words with the baker, such as "friendly" and "older", but "plumber", "cap" and
  // "man" are not in its prompt. A partial match must fail and leave the bot's looks alone.
  for (const described of ["Friendly older plumber with a red cap", "A friendly older man"]) {
    expect(await manager.findAndInstallFaceForBot(ann.id, described)).toMatchObject({ ok: false, message: "No more pictures today" });
    expect(looks(botOf(ann))).toEqual(before);
  }
  // Both words stand in the baker's prompt, in whatever case, so the library face is taken.
  expect((await manager.findAndInstallFaceForBot(ann.id, "Older baker")).message).toContain("of your library");
  expect((await manager.findAndInstallFaceForBot(ann.id, "Valkyrie")).message).toContain("looks like Valkyrie");
  vi.unstubAllGlobals();
});

// The rows go down the order of the sources: a style name, then words in the prompt, then the
// default when nothing is given.
it.each([
  [["3d_pixar"], "cartoon_3d"],
  [["", "a cel-shaded hero"], "anime_3d"],
  [[], "realistic_3d"],
] as const)("tells the style %j as %s", (given, category) => {
  expect(normalizeFaceCategory(...given)).toBe(category);
});
