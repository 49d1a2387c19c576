import { readFileSync } from "node:fs";
import type { Page } from "@playwright/test";
import { composer, send } from "./chat-screen.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

/** Shows several people; one of them is cut out. */
const photos = readFileSync("node_modules/@vladmandic/human/assets/screenshot-facedetect.jpg").toString("base64");

test("a bot gets the face of a photo, a drawing whose eyes the owner shows, and one that Gemini draws", async ({ page, studio, models, model }) => {
  await page.addInitScript((baseUrl) => {
    const settings = JSON.parse(localStorage["vyra_bot_settings_v1"] ?? "{}") as { providers?: object };
    localStorage["vyra_bot_settings_v1"] = JSON.stringify({ ...settings, providers: { ...settings.providers, gemini_byok: { apiKey: "gemini-test", baseUrl } } });
  }, models.addresses.gemini);
  await studio.open(page);
  await expect(composer(page)).toBeFocused();
  const bot = page.getByRole("list", { name: "Bots" }).getByRole("button").first();
  await bot.click({ button: "right" });
  await page.getByRole("menuitem", { name: "Face and voice…" }).click();
  const dialog = page.getByRole("dialog", { name: /Face and voice of/ });
  const take = (buffer: Buffer) => dialog.locator("input[type=file]").first().setInputFiles({ name: "ann.jpg", mimeType: "image/jpeg", buffer });

  const photo = await portrait(page);
  await take(photo);
  await expect(dialog.getByRole("status")).toContainText("has this face now", { timeout: 60_000 });
  const worn = await faceOf(page);
  expect(Object.keys(worn)).toEqual(expect.arrayContaining(["neutral", "blink", "happy", "pout", "talk_small", "talking", "calibration"]));
  expect(new Set(Object.values(worn).filter((picture) => typeof picture === "string" && picture.startsWith("vyra-asset://"))).size).toBe(6);
  await expect(dialog.getByRole("button", { name: "Realistic 1", exact: true })).toHaveAttribute("aria-pressed", "true");

  await take(await wall(page));
  await expect(dialog.getByRole("status")).toContainText("No face was found in this picture", { timeout: 60_000 });
  const mouth = dialog.getByRole("button", { name: /^Mouth/ });
  await mouth.press("ArrowDown");
  const before = await faceOf(page);
  await expect.poll(async () => (await faceOf(page))["talking"], { timeout: 30_000 }).not.toBe(before["talking"]);
  await expect(mouth).toBeVisible();
  await page.keyboard.press("Escape");

  model.say("", { picture: photo.toString("base64"), to: "one face from the front" });
  model.say(replyWith({ tool: "generate_bot_face", prompt: "An old captain with a white beard" }), { to: "Draw yourself" }).say("Done.");
  await bot.click();
  await send(page, "Draw yourself as an old captain");
  await expect.poll(async () => (await storedBot(page)).customFacePrompt, { timeout: 60_000 }).toBe("An old captain with a white beard");
  const asked = model.requests.find(({ path }) => path.includes("image"));
  expect(asked?.path).toContain("gemini-3.1-flash-lite-image");
  expect(asked?.headers["x-goog-api-key"]).toBe("gemini-test");
  const drawn = await faceOf(page);

  await studio.restart();
  await page.reload();
  await expect(bot).toBeVisible();
  expect(await faceOf(page)).toEqual(drawn);
  await bot.click({ button: "right" });
  await page.getByRole("menuitem", { name: "Face and voice…" }).click();
  await expect(dialog.getByRole("button", { name: /^Realistic \d$/ })).toHaveCount(3);
});

interface StoredBot {
  customFrames?: Record<string, unknown>;
  customFacePrompt?: string;
}

/** The newest that has a face of its own. */
const storedBot = (page: Page) => page.evaluate(() => {
  const { bots } = JSON.parse(localStorage["daravor_bot_store_v1"] ?? '{"bots":[]}') as { bots: StoredBot[] };
  return bots.find(({ customFrames }) => customFrames) ?? {};
});
const faceOf = async (page: Page) => (await storedBot(page)).customFrames ?? {};

const portrait = (page: Page) => drawn(page, `data:image/jpeg;base64,${photos}`);
const wall = (page: Page) => drawn(page, "");

async function drawn(page: Page, source: string): Promise<Buffer> {
  const base64 = await page.evaluate(async (address) => {
    const canvas = document.createElement("canvas");
    canvas.width = canvas.height = 500;
    const pen = canvas.getContext("2d");
    const picture = new Image();
    picture.src = address;
    if (address) await picture.decode();
    if (pen) pen.fillStyle = "teal";
    pen?.fillRect(0, 0, 500, 500);
    if (address) pen?.drawImage(picture, 164, 346, 150, 150, 0, 0, 500, 500);
    return canvas.toDataURL("image/jpeg").replace(/^.*,/, "");
  }, source);
  return Buffer.from(base64, "base64");
}
