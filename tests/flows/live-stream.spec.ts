import { startObsStudio } from "../world/obs-studio.ts";
import { send, waitForReply } from "./chat-screen.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test("what the owner pushes in the stream director's app is seen over his live stream", async ({ page, context, studio }) => {
  // OBS shows the overlay in a browser of its own, and tells it what comes by event.
  const overlay = await context.newPage();
  // Each event meant for OBS's browser is raised in the overlay page as a custom event with the
  // same name and detail. Evaluate takes a single argument, hence the object around the two.
  const obs = await startObsStudio((name, detail) => {
    void overlay.evaluate((event) => dispatchEvent(new CustomEvent(event.name, { detail: event.detail })), { name, detail });
  });
  // Runs before the page's own scripts on each load, so it is set up before the studio opens. It
  // adds the address to the stored settings and counts on them being there, since parsing a
  // missing entry would throw.
  await page.addInitScript((obsAddress) => {
    localStorage["vyra_bot_settings_v1"] = JSON.stringify({ ...JSON.parse(localStorage["vyra_bot_settings_v1"]), obsAddress });
  }, obs.address);
  await studio.open(page);
  await page.getByRole("button", { name: "Open the dock" }).click();
  const address = page.getByRole("textbox", { name: "Address or search" });
  await address.fill("vyra-app://official-tcg-pack-rip-stream-director/workspace-app.html");
  await address.press("Enter");
  const director = page.frameLocator('iframe[title*="Stream Director"]');
  const directorsTab = page.getByRole("list", { name: "Tabs" }).getByRole("button", { name: /Stream Director/ }).first();
  // On a busy machine, a click right after typing can count as the app's own doing.
  await directorsTab.click();
  const preview = page.frameLocator('iframe[title*="Stream overlay"]');
  const advice = preview.getByText("add a browser source");
  // On a busy machine, a press in an app that has just opened may come to nothing: its owner presses again.
  await expect(async () => {
    // Pressed only while the advice is missing, so a repeated try doesn't open the overlay twice.
    // The short limit leaves time for that next try.
    if (!(await advice.isVisible())) await director.getByRole("button", { name: "Open Transparent 1080p OBS Overlay" }).click({ timeout: 2000 });
    await expect(advice).toBeVisible({ timeout: 8000 });
  }).toPass();
  // Takes the file's path out of the advice: everything without a blank up to the overlay's file
  // name.
  const [file = ""] = /\S+obs-live-overlay\.html/.exec(await advice.innerText()) ?? [];
  // The overlay has to be loaded before the push, because an event raised earlier would find
  // nobody listening.
  await overlay.goto(`file://${file}`);

  await directorsTab.click();
  await director.getByLabel("Card", { exact: true }).fill("Mew <b>");
  await director.getByRole("button", { name: "Push Monster Pull" }).click();
  // The tag is part of the expected text. Read as markup, it would be missing here.
  await expect(overlay.getByRole("status")).toHaveText("Mew <b>$895.00");
  await expect(preview.getByRole("status")).toHaveText("Mew <b>$895.00");
  await expect(overlay.getByText("add a browser source")).toBeHidden();
  await obs.close();
});

test("what a live sale has sold is noted by the seller's bot and by its owner, and leaves only once it is paid", async ({ page, studio, model }) => {
  await studio.open(page);
  await page.getByRole("button", { name: "Open the dock" }).click();
  const address = page.getByRole("textbox", { name: "Address or search" });
  await address.fill("vyra-app://official-live-shopping-seller/workspace-app.html");
  await address.press("Enter");
  const sale = page.frameLocator('iframe[title*="Live Shopping Seller"]');
  await expect(sale.getByText("these buyers are an example")).toBeVisible();

  // The form is filled from the start on each try, since a lost focus may have swallowed some of
  // the typing.
  await expect(async () => {
    // Without a click, the studio takes the focus back.
    await sale.getByLabel("Buyer").click({ timeout: 8000 });
    await sale.getByLabel("Buyer").fill("ben");
    await sale.getByLabel("Won").fill("Mew <b>");
    await sale.getByLabel("Price").fill("$1,020");
    await sale.getByRole("button", { name: "Add", exact: true }).click({ timeout: 2000 });
    // The comma is taken as a thousands mark: "$1,020" becomes $1,020.00. An unpaid buyer is put
    // on hold.
    await expect(sale.getByText("ben (HOLD IN QUARANTINE BIN)$1,020.00 PENDING")).toBeVisible({ timeout: 3000 });
  }).toPass();
  await expect(sale.getByText("these buyers are an example")).toBeHidden();

  // What its owner is writing stays there while the bot notes others.
  await sale.getByLabel("Won").fill("Espeon");
  // One paid lot of 64 dollars gives "1 Lots Combined" and $64.00.
  const ann = { buyerHandle: "ann", paymentStatus: "paid", lots: [{ lotNumber: 12, itemTitle: "Umbreon", hammerPriceUsd: 64 }], shipsTo: "Austin, TX" };
  model.say(replyWith({ tool: "update_buyer_stacks", platform: "whatnot", buyers: [ann] })).say("Ann's parcel can be packed.");
  await send(page, "Ann has paid her 64 dollars for lot 12, an Umbreon. Note it.");
  await waitForReply(page, "Ann's parcel can be packed.");
  await expect(sale.getByText("ann (1 Lots Combined)$64.00")).toBeVisible();
  await expect(sale.getByLabel("Won")).toHaveValue("Espeon");

  // Once paid, ben leaves the hold and joins ann, which makes the two stacks expected after the
  // reload.
  await sale.getByRole("button", { name: "Paid" }).click();
  await expect(sale.getByText("ben (1 Lots Combined)")).toBeVisible();
  // After a reload, the list can only come from what was stored.
  await page.reload();
  await page.getByRole("button", { name: "Open the dock" }).click();
  await expect(sale.getByText("READY TO PACK & SHIP (2 Buyer Stacks)")).toBeVisible();
});
