/*
 * Runs the bot operations on a temporary folder and looks at the outcome from outside: in the
 * files, over HTTP and in what other windows are told. Most tests share the operations that
 * beforeEach builds, with a small server for the pictures. Those about voices start services to
 * talk to, and the last one runs BotFiles in a process of its own to make a write fail.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { shownImageUrl } from "#common/net/bot-files.ts";
import { noteChanges } from "#common/stored/merge-copies.ts";
import { importOf, prepareKilledHost } from "../../tests/world/killed-host.ts";
import { startVoiceServices } from "../../tests/world/speech/voice-services.ts";
import { openDatabase } from "../data/database.ts";
import { MediaFiles } from "../media/media-files.ts";
import { DockedViews } from "../views/docked-views.ts";
import { botFamily } from "./bot-family.ts";
import { BotFiles } from "./bot-files.ts";
import { botsCopy } from "./bots-copy.ts";

prepareKilledHost(["host/bots/bot-files.ts"]);

const { database } = openDatabase(":memory:");
/**
 * It needn't be a real PNG: saveImage goes by the type in the data URL and by there being content.
 */
const picture = Buffer.from("a picture");
/**
 * The slot has dots, a slash and a space, which must not reach the file name, and it is not one of
 * the slots that count as portraits.
 */
const image = { botId: "bot_a", slotKey: "../talk small", dataUrl: `data:image/png;base64,${picture.toString("base64")}` };

/**
 * This is not emptied between tests. The first test can compare the whole list because no purge
 * has run before its own.
 */
const dismissed: string[] = [];
let folder: string;
let operations: ReturnType<ReturnType<typeof botFamily>>;
let server: Server;

// The folder, operations and server are new for each test, while the database is opened once and
// shared by them.
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "daravor-bots-"));
  const files = new BotFiles(join(folder, "bots"));
  const views = new DockedViews({ profilesFolder: join(folder, "profiles"), downloadsFolder: folder, extraFlags: [] });
  operations = botFamily({ path: folder, database }, { files, views, assignments: { removeBot: (botId) => void dismissed.push(botId) } })();
  server = createServer((request, response) => void files.sendImage(request, response));
  // Port 0 lets the system choose a free one, which show() then reads from the server.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
});
afterEach(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

const show = (path: string) => fetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`);

it("shows the page a stored picture until the bot's files are deleted", async () => {
  const saved = await operations.botAssetSaveDataUrl(image);
  if (!saved.ok) throw new Error(saved.error);
  // The last part allows word characters and hyphens before the ending, so this fails if anything
  // of "../" or the space is left.
  expect(saved.url).toMatch(/^vyra-asset:\/\/bot_a\/[\w-]+\.png$/);
  const shown = await show(shownImageUrl(saved.url));
  expect(shown.headers.get("content-type")).toBe("image/png");
  expect(Buffer.from(await shown.arrayBuffer())).toEqual(picture);

  const fileName = saved.url.split("/").at(-1);
  expect(await operations.purgeBotLocalFiles("bot_a")).toEqual({ ok: true, deletedCount: 1, deletedFiles: [fileName] });
  expect(dismissed).toEqual(["bot_a"]);
  expect((await show(shownImageUrl(saved.url))).status).toBe(404);
  // A second purge finds no folder and still succeeds, with nothing to count.
  expect(await operations.purgeBotLocalFiles("bot_a")).toMatchObject({ ok: true, deletedCount: 0 });
});

it("forgets who was signed in in the bot's own window", async () => {
  // The first folder is the profile of bot_a, the second belongs to something else and must
  // outlive the purge.
  for (const name of ["bot_bot_a", "company_tea"]) mkdirSync(join(folder, "profiles", name), { recursive: true });
  await operations.purgeBotLocalFiles("bot_a");
  expect(readdirSync(join(folder, "profiles"))).toEqual(["company_tea"]);
});

it("writes pages into the folder of their bot", async () => {
  const page = { botId: "bot_a", workspaceId: "../shop", htmlContent: "<p>Tea" };
  // The workspace "../shop" becomes the folder "_shop" within the bot's own, instead of leading
  // out of it. The file takes its name from the bot, as the page brings none.
  const filePath = join(folder, "bots", "bot_a", "_shop", "bot_a-workspace-app.html");
  expect(await operations.botWorkspaceWriteUi(page)).toEqual({ ok: true, filePath });
  expect(readFileSync(filePath, "utf8")).toBe("<p>Tea");
  expect(await operations.purgeBotLocalFiles("bot_a")).toMatchObject({ deletedCount: 1 });
});

it("lists the portraits of all bots, and deletes one", async () => {
  await operations.botAssetSaveDataUrl(image);
  await operations.botAssetSaveDataUrl({ ...image, botId: "bot_b", slotKey: "neutral" });
  const listed = await operations.listSavedBotFaces();
  if (!listed.ok) throw new Error(listed.error);
  // Two pictures are stored, but the one of bot_a is in a slot that is neither "avatar" nor
  // "neutral", so bot_b's is the only portrait.
  expect(listed.items).toEqual([expect.objectContaining({ botId: "bot_b", dataUrl: image.dataUrl })]);
  const [{ id, fileName } = { id: "", fileName: "" }] = listed.items;
  // This puts a real bots.json beside the folder of bots, so that its survival below means
  // something.
  await operations.botMarketSave({ bots: [] });
  // The name has the form "bot/file", but "json" is no picture type, so deleteImage throws before
  // it touches the disk.
  expect(await operations.deleteSavedBotFace({ id, fileName: "../bots.json" })).toMatchObject({ ok: false });
  expect(await operations.deleteSavedBotFace({ id, fileName })).toEqual({ ok: true });
  expect(await operations.listSavedBotFaces()).toEqual({ ok: true, items: [] });
  expect(existsSync(join(folder, "bots.json"))).toBe(true);
});

it("keeps what two browsers change in their lists of bots, and tells each what is new", async () => {
  const told: unknown[] = [];
  const windows = { tell: ({ message }: { message: unknown }) => void told.push(message) };
  const { botMarketSave, botMarketLoad } = botsCopy(join(folder, "bots.json"), folder, windows)();
  const [ann, ben] = [{ id: "ann", name: "", mood: "glad", updatedAt: 5 }, { id: "ben", updatedAt: 5 }];
  const none = { deletedBotIds: [], deletedBotsAt: {} };
  // This first save causes no message: the two in told at the end come from the saves after it.
  await botMarketSave({ bots: [ann, ben], ...none });
  // One browser changes the mood at 7 and deletes ben at 6, which is later than ben's own time of
  // 5.
  await botMarketSave({ bots: [noteChanges(ann, { ...ann, mood: "sad", updatedAt: 7 })], deletedBotIds: ["ben"], deletedBotsAt: { ben: 6 } });
  // The other browser knows of neither change: it still has ann as "glad" and brings ben along.
  // Its noted change is the name, so the mood stays "sad", and ben stays deleted because 5 is
  // before 6.
  await botMarketSave({ bots: [noteChanges(ann, { ...ann, name: "Ann", updatedAt: 8 }), ben, { id: "cem", updatedAt: 8 }], gameProfiles: [{ id: "chess", updatedAt: 8 }], ...none });
  expect(await botMarketLoad()).toMatchObject({ bots: [{ id: "ann", mood: "sad", name: "Ann" }, { id: "cem" }], deletedBotIds: ["ben"] });
  // The second message has the merged ann, with the mood of one browser and the name of the other,
  // not the record as it was brought.
  expect(told).toMatchObject([{ bots: [{ mood: "sad" }], deletedBotIds: ["ben"] }, { bots: [{ id: "ann", mood: "sad", name: "Ann" }, { id: "cem" }], gameProfiles: [{ id: "chess" }] }]);
});

it("stores pictures only, and shows nothing else", async () => {
  // The type "svg+xml" has a plus sign, which the pattern for inline images doesn't take, so no
  // type is found.
  const page = { ...image, dataUrl: "data:image/svg+xml;base64,PHN2Zy8+" };
  expect(await operations.botAssetSaveDataUrl(page)).toMatchObject({ ok: false });
  await operations.botMarketSave({ bots: [] });
  expect(existsSync(join(folder, "bots.json"))).toBe(true);
  // The first and third name the existing bots.json, one of them encoded, and fail by their type.
  // The second has too many slashes, the fourth has none, and the last is empty.
  for (const file of ["../bots.json", "x/../../bots.json", "..%2Fbots.json", "bot_a", ""]) {
    expect((await show(`/bot-asset?file=${file}`)).status).toBe(404);
  }
});

it("keeps a recording for players, and has ElevenLabs copy its voice where the owner wants it", async () => {
  const services = await startVoiceServices();
  const { importOrCloneBotVoice } = botFamily({ path: folder, database }, { files: new BotFiles(join(folder, "bots")), assignments: { removeBot() {} }, elevenLabs: services.address })();
  // The ending is in capitals and must come out as ".wav"; the tag has characters that must be
  // replaced.
  const clip = {
    botId: "bot_a", botName: "Ann", fileName: "Ann at home.WAV", dataUrl: `data:audio/wav;base64,${btoa("her voice")}`, emotionTag: "../very happy",
    cloneWithElevenLabs: false, elevenlabsKey: services.key,
  };
  const kept = await importOrCloneBotVoice(clip);
  if (!kept.ok) throw new Error(kept.error);
  expect(kept).toEqual({ ok: true, mediaUrl: expect.stringMatching(/botvoice_[\w-]+\.wav$/) });
  const none = join(folder, "none");
  const files = new MediaFiles({ attachments: none, downloads: none, bots: join(folder, "bots"), projects: { folderWithin: () => none } });
  // The recording is found again through the address alone, and "her voice" is 9 bytes long.
  expect(await files.find(new URL(kept.mediaUrl, "http://host").searchParams.get("path") ?? "")).toMatchObject({ size: 9 });
  // Without the wish for a copy, nothing may be sent to ElevenLabs.
  expect(services.requests).toEqual([]);

  expect(await importOrCloneBotVoice({ ...clip, cloneWithElevenLabs: true })).toMatchObject({ ok: true, clonedElevenLabsVoiceId: "copy of Ann" });
  expect(services.requests).toMatchObject([{ path: "/v1/voices/add", body: { name: "Ann", files: "her voice" } }]);
  const refused = await importOrCloneBotVoice({ ...clip, cloneWithElevenLabs: true, elevenlabsKey: "wrong" });
  // The address equals that of the first import, because the same content with the same tag gives
  // the same file name.
  expect(refused).toEqual({ ...kept, cloneMessage: "The recording is kept, but ElevenLabs did not copy its voice: Invalid API key" });

  expect(await importOrCloneBotVoice({ ...clip, fileName: "voice.html" })).toMatchObject({ ok: false });
  // The clip was stored three times under one name, and the HTML file was refused, which leaves
  // one file.
  expect(await operations.purgeBotLocalFiles("bot_a")).toMatchObject({ deletedCount: 1 });
  await services.close();
});

it("has Gemini make a voice, or says why it doesn't", async () => {
  const services = await startVoiceServices();
  const create = (change = {}) => operations.createPersistentGeminiVoice({
    botId: "bot_a", botName: "Ann", prompt: "A gruff old baker", baseVoice: "Charon", geminiKey: services.key, address: services.address, ...change,
  });
  expect(await create()).toEqual({ ok: true, voiceId: "voice_1", model: "gemini-3.8-flash-tts", inputTokens: 30, outputTokens: 500 });
  expect(services.requests).toMatchObject([
    { body: { store: true, voice: { type: "prompted", display_name: "Ann", prompted: { input: "A gruff old baker", base_voice: "Charon" } } } },
  ]);
  expect(await create({ geminiKey: "wrong" })).toEqual({ ok: false, error: "API key not valid." });
  await services.close();
  // The services are closed by now, so this is the case of no connection, not of a refused key.
  expect(await create()).toMatchObject({ ok: false, error: expect.stringContaining("can't be reached") });
});

it.skipIf(process.platform === "win32")("keeps no half of a picture that had no room", async () => {
  // The 4,000,000 characters stand for 3,000,000 bytes, far more than the limit below lets a
  // process write to one file.
  const script = `${importOf("BotFiles", "bot-files")}
    new BotFiles(${JSON.stringify(join(folder, "bots"))}).saveImage("bot_a", "avatar", "data:image/png;base64," + "A".repeat(4_000_000))`;
  // The shell sets the limit and then becomes Node by exec, so the limit holds for the script. $0
  // is the path of Node and $1 the script.
  const { status } = spawnSync("sh", ["-c", 'ulimit -f 100; exec "$0" --input-type=module -e "$1"', process.execPath, script], { stdio: "ignore" });
  // The folder is made just before the write, so its being there shows that the process failed
  // while storing and not earlier.
  expect([status === 0, existsSync(join(folder, "bots/bot_a"))]).toEqual([false, true]);
  // The slot "avatar" makes a portrait, so a partial file under its final name would show up in
  // this list.
  expect(await operations.listSavedBotFaces()).toEqual({ ok: true, items: [] });
});
