/*
 * Runs the studio against a gateway of the test's own, once with two computers and once for
 * support tickets. The gateway has to be up first, because its address goes into the pages as an
 * init script, ahead of the studio's own code. In the first test a prompt is typed on the laptop,
 * runs on the tower, and its answer shows on the laptop again. The ticket test needs one studio
 * and reads from `gateway.support` what has arrived.
 */
import type { Page } from "@playwright/test";
import { startGateway, type Gateway } from "../world/gateway/gateway-server.ts";
import { approvalCard, messages, send } from "./chat-screen.ts";
import { startStudio, type Studio } from "./studio.ts";
import { expect, replyWith, test as studioTest } from "./studio-with-model.ts";

/** As its maker builds it, the studio knows his cloud. */
const test = studioTest.extend<{ gateway: Gateway; laptop: { page: Page; studio: Studio } }>({
  program: "dist/for-tests",
  gateway: async ({ context }, provide) => {
    const gateway = await startGateway();
    // Covers the pages of this context. The laptop's page lives in another one and gets the script
    // separately.
    await context.addInitScript(knowTheCloud, gateway.address);
    await provide(gateway);
    await gateway.close();
  },
  laptop: async ({ browser, program, speechModels, gateway }, provide) => {
    // `end` is kept back from the test, so that the laptop's studio stops after its page has
    // closed.
    const { end, ...studio } = await startStudio(program, speechModels);
    // `browser.newPage` makes a context of its own, so the laptop shares no localStorage, and thus
    // no sign-in, with the tower's page.
    const page = await browser.newPage();
    await page.addInitScript(knowTheCloud, gateway.address);
    await provide({ page, studio });
    await page.close();
    await end();
  },
});

function knowTheCloud(address: string): void {
  // Runs inside the page, where nothing of this module exists but the address handed over.
  Object.assign(globalThis, { cloudGateway: address, downloadSite: address });
}

async function openSettings(page: Page, tab: string): Promise<void> {
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: tab }).click();
}

async function signIn(page: Page, name: string): Promise<void> {
  await openSettings(page, "Devices");
  await page.getByRole("textbox", { name: "This computer's name" }).fill(name);
  await page.getByRole("button", { name: "Rename" }).click();
  await page.getByRole("textbox", { name: "Your e-mail" }).fill("Ana@tea.test");
  await page.getByRole("button", { name: "Sign in" }).click();
  // Without this wait the next step could look for a computer that has not finished signing in.
  await expect(page.getByText("Connected with the cloud")).toBeVisible();
}

/** He comes back to the window: it looks at once what there is for it. */
async function lookAt(page: Page): Promise<void> {
  await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
}

test("a prompt reaches the computer at home from anywhere, and runs there once", async ({ page, studio, model, gateway, laptop }) => {
  await studio.open(page);
  await laptop.studio.open(laptop.page);
  await signIn(page, "Tower");
  await signIn(laptop.page, "Laptop");
  const others = (at: Page) => at.getByRole("list", { name: "Other computers" });
  await expect(others(laptop.page)).toContainText("Tower");
  // The tower signed in before the laptop did, so it has to look again to find it.
  await lookAt(page);
  await expect(others(page)).toContainText("Laptop");

  gateway.fleet.deliveries = 2;
  await others(laptop.page).getByRole("button", { name: "Work on it" }).click();
  // It looks at once, and then only once a minute: the laptop's order may still be on its way.
  await expect(async () => {
    await lookAt(page);
    await expect(page.getByText("Laptop is connected to this computer.")).toBeVisible({ timeout: 3000 });
  }).toPass({ timeout: 60_000 });
  model.say(replyWith({ tool: "navigate", url: "http://clients.test/" })).say("There are three clients.");
  await send(laptop.page, "Count the clients");
  await expect(messages(laptop.page).getByText("There are three clients.")).toBeVisible();

  model.answerSecondLook = () => ({ asked: false });
  model.say(replyWith({ tool: "click", target: "✕" })).say("Ana is gone.");
  await send(laptop.page, "Tidy up there");
  await approvalCard(laptop.page).getByRole("button", { name: /^Yes/ }).click();
  await expect(messages(laptop.page).getByText("Ana is gone.")).toBeVisible();
  // Two requests carry these words: the one answered with the click, and the one after it that
  // brings "Ana is gone." A prompt run twice would push the count above 2.
  expect(model.requests.filter(({ body }) => JSON.stringify(body).includes("Tidy up there")).length).toBe(2);

  await page.getByRole("button", { name: "Take back" }).click();
  await expect(laptop.page.getByText(/^"Tower" manually rejected your remote control session/)).toBeVisible();

  await laptop.page.getByRole("button", { name: "Sign out" }).click();
  await expect(others(laptop.page)).toBeHidden();
  // A hidden list alone would not show that the session has left the browser's storage too.
  expect(await laptop.page.evaluate(() => localStorage.getItem("daravor_fleet_session_jwt_v2"))).toBeNull();
});

test("a ticket waits for the maker, and reaches him once", async ({ page, studio, gateway }) => {
  gateway.support.tickets.push({ id: "t1", ticket_number: "VB-1", email: "ana@tea.test", subject: "The stove", status: "answered", messages: [] });
  await studio.open(page);
  await openSettings(page, "Support");
  await page.getByRole("textbox", { name: "Your e-mail" }).fill(" Ana@Tea.test ");
  await page.getByRole("textbox", { name: "Subject" }).fill("The kettle");
  await expect(page.getByRole("article")).toContainText("The stoveVB-1 · answered");
  await page.getByRole("textbox", { name: "What happened" }).fill("It is cold.");
  // Set after the old ticket shows, so that the failure meets the sending and not the loading of
  // the list.
  gateway.next = { status: 503, body: {} };
  await page.getByRole("button", { name: "Send", exact: true }).first().click();
  await expect(page.getByText("Saved ticket locally — will sync when online.")).toBeVisible();
  // Two events in a row ask for the saved ticket twice, before a first attempt can have finished.
  await page.evaluate(() => {
    for (const _ of [1, 2]) dispatchEvent(new Event("online"));
  });
  // The whole list is compared: a kettle sent twice would make three entries and fail.
  await expect.poll(() => gateway.support.tickets.map(({ email, subject }) => [email, subject])).toEqual([["ana@tea.test", "The kettle"], ["ana@tea.test", "The stove"]]);
  await expect(page.getByText("✅ Submitted VB-2!")).toBeVisible();
  await expect(page.getByRole("article").first()).toContainText("The kettleVB-2 · open");
  await expect(page.getByRole("textbox", { name: "What happened" })).toHaveValue("");

  await page.getByRole("textbox", { name: "Subject" }).fill("The pot");
  await page.getByRole("textbox", { name: "What happened" }).fill("It is cold.");
  await page.getByRole("button", { name: "Send", exact: true }).first().click();
  await expect(page.getByText("✅ Submitted VB-3! You can track replies right below.")).toBeVisible();
  await page.getByRole("textbox", { name: "Your answer to VB-3" }).fill("And the lid.");
  await page.getByRole("textbox", { name: "Your answer to VB-3" }).press("Enter");
  await expect(page.getByText("And the lid.")).toBeVisible();
  await expect(page.getByRole("textbox", { name: "Your answer to VB-3" })).toHaveValue("");
});
