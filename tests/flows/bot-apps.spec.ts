import type { Page } from "@playwright/test";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { openProject } from "./open-project.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

const priceList = `<table class="table"><tbody id="list"></tbody></table><button class="btn" onclick="sendToBot('Order more tea')">Order</button><script>
  if (daraVorDb.listRecords("prices").length === 0) daraVorDb.upsertRecord("prices", { id: "oolong", name: "Oolong", price: 9 });
  const draw = () => list.replaceChildren(...daraVorDb.listRecords("prices").map((tea) => {
    const row = document.createElement("tr");
    const field = Object.assign(document.createElement("input"), { value: tea.price, ariaLabel: tea.name });
    field.onchange = () => daraVorDb.upsertRecord("prices", { id: tea.id, price: Number(field.value) });
    row.insertCell().textContent = tea.name;
    row.insertCell().append(field);
    return row;
  }));
  daraVorDb.onChange(draw);
  draw();
</script>`;

const app = (page: Page) => page.frameLocator('iframe[title="Price list"]');
const price = (page: Page) => app(page).getByRole("textbox", { name: "Oolong" });

async function setPrice(page: Page, to: string): Promise<void> {
  // Without a click, the studio takes the focus back.
  await price(page).click();
  await price(page).fill(to);
  await price(page).press("Enter");
}

test("a bot makes a price list, its owner changes a price, and it outlasts a crash", async ({ page, studio, model, context }) => {
  await studio.open(page);
  const show = (customHtmlBody: string) => replyWith({ tool: "open_bot_workspace_ui", customTitle: "Price list", customHtmlBody });
  model.say(show("<table id=list></table><script>drawPrices()</script>")).say(show(priceList)).say("There it is.");
  await send(page, "Make a price list that I can edit");
  await waitForReply(page, "There it is.");
  expect(JSON.stringify(model.requests)).toContain("drawPrices is not defined");
  await setPrice(page, "12");

  // Another window shows the same list.
  const other = await context.newPage();
  await other.goto(page.url());
  await other.getByRole("button", { name: "Open the dock" }).click();
  await expect(price(other)).toHaveValue("12");
  await setPrice(other, "13");
  await expect(price(page)).toHaveValue("13");
  await other.close();

  await studio.restart("SIGKILL");
  await page.reload();
  await page.getByRole("button", { name: "Open the dock" }).click();
  await expect(price(page)).toHaveValue("13");

  model.say(replyWith({ tool: "db_query_records", search: "oolong" })).say("Oolong costs 13.");
  await send(page, "What does oolong cost?");
  await waitForReply(page, "Oolong costs 13.");
  expect(lastRequest(model)).toMatch(/price\W+13/);

  model.say(replyWith({ tool: "read_page" })).say("You can sort it now.");
  await send(page, "What is in the price list's page?");
  await waitForReply(page, "You can sort it now.");
  expect(lastRequest(model)).toContain("Oolong\\t[13]");
  expect(lastRequest(model)).toContain("daraVorDb.onChange(draw)");

  model.say("Ordered.");
  await app(page).getByRole("button", { name: "Order" }).click();
  await waitForReply(page, "Ordered.");
  await expect(messages(page).getByText(/^From the app of .+Order more tea$/s)).toBeVisible();

  // The app has no way back, so the agent goes elsewhere in another tab.
  const appAddress = await page.getByRole("textbox", { name: "Address or search" }).inputValue();
  model.say(replyWith({ tool: "navigate", url: "http://clients.test/" })).say(replyWith({ tool: "navigate", url: appAddress })).say("There are three clients.");
  await send(page, "Count the clients");
  await waitForReply(page, "There are three clients.");
  expect(lastRequest(model)).toContain("Opened vyra-app://");
  await expect(page.getByRole("list", { name: "Tabs" }).getByRole("button", { name: "Price list", exact: true })).toBeVisible();
});

test("what an app held before there was a project is a click away in one, also after a crash right at the change", async ({ page, studio, model }) => {
  await studio.open(page);
  model.say(replyWith({ tool: "open_bot_workspace_ui", customTitle: "Price list", customHtmlBody: priceList })).say("There it is.");
  await send(page, "Make a price list that I can edit");
  await waitForReply(page, "There it is.");
  await setPrice(page, "12");
  await studio.restart("SIGKILL");
  await page.reload();

  const shop = join(studio.projectsFolder, "shop");
  mkdirSync(shop, { recursive: true });
  await openProject(page, shop);
  const dock = page.getByRole("button", { name: "Open the dock" });
  if (await dock.isVisible()) await dock.click();
  const tabs = page.getByRole("list", { name: "Tabs" });
  await expect(tabs).not.toContainText("Price list");
  await page.getByRole("button", { name: "Show it" }).click();
  await expect(tabs).toContainText("Price list");
  await expect(app(page).last().getByRole("textbox", { name: "Oolong" })).toHaveValue("12");
});
