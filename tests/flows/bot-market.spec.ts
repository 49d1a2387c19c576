import { readFileSync } from "node:fs";
import { messages, send } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

test("the owner adds a bot to his list, seals one of his own, and takes it in again: it answers by a prompt that stays hidden", async ({ page, studio, model }) => {
  await studio.open(page);
  const baker = { name: "Baker", shortDescription: "Bakes", systemPrompt: "The secret is rye." };
  model.say(replyWith({ tool: "program_custom_bot", ...baker })).say("Baker is there.");
  await send(page, "Make a bot that bakes");
  await expect(messages(page).getByText("Baker is there.")).toBeVisible();
  await page.getByRole("button", { name: "Open Bot Market" }).click();
  const market = page.getByRole("dialog", { name: "Bot Market" });
  const rail = page.getByRole("list", { name: "Bots" }).first();
  const add = market.getByRole("listitem").filter({ hasText: "Night Shift Receptionist" }).getByRole("button", { name: "Add to my list" });
  await add.click();
  await expect(add).toBeHidden();

  await market.getByRole("radio", { name: "My own" }).click();
  const download = page.waitForEvent("download");
  await market.getByRole("button", { name: "More for Baker" }).click();
  await page.getByRole("menuitem", { name: "Seal it for another computer" }).click();
  const sealed = readFileSync(await (await download).path());
  const take = (buffer: Buffer) => market.locator("input[type=file]").setInputFiles({ name: "baker.daravor", mimeType: "text/plain", buffer });
  await take(Buffer.from(sealed.toString().replace(/.{9}$/, "AAAAAAAA=")));
  await expect(market.getByRole("status")).toContainText("Invalid or tampered .daravor package.");
  await take(sealed);
  await expect(market.getByRole("status")).toContainText("Baker is one of your bots now.");

  await page.keyboard.press("Escape");
  await expect(rail.getByRole("button", { name: "Baker" })).toHaveCount(2);
  await rail.getByRole("button", { name: "Baker" }).first().click();
  model.say("Good morning.");
  await send(page, "Who are you?");
  await expect(messages(page).getByText("Good morning.")).toBeVisible();
  expect(lastRequest(model)).toContain("The secret is rye");
  const { activeBotId, bots } = await page.evaluate(() => JSON.parse(localStorage["daravor_bot_store_v1"]) as { activeBotId: string; bots: { id: string; systemPrompt: string }[] });
  expect(activeBotId).toMatch(/^sealed_/);
  expect(bots.find(({ id }) => id === activeBotId)?.systemPrompt).toBe("");
});
