import type { Page } from "@playwright/test";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { startDeva, type Deva } from "../world/deva/deva-server.ts";
import type { ReplyScript } from "../world/models/reply-script.ts";
import { send, waitForReply } from "./chat-screen.ts";
import { startHostProcess } from "./host-process.ts";
import { expect, lastRequest, replyWith, test as studioTest } from "./studio-with-model.ts";

interface OtherStudio {
  openingAddress: string;
  newPage(): Promise<Page>;
}

const test = studioTest.extend<{ deva: Deva; otherStudio: OtherStudio }>({
  // oxlint-disable-next-line no-empty-pattern -- Playwright reads from it which fixtures are asked for
  deva: async ({}, provide) => {
    const deva = await startDeva();
    await provide(deva);
    await deva.close();
  },
  /** On another computer: with a browser and a host of its own. */
  otherStudio: async ({ browser }, provide) => {
    const home = mkdtempSync(join(tmpdir(), "studio-flow-"));
    const host = await startHostProcess({ home, chromiumFlags: [] });
    const context = await browser.newContext();
    await provide({ openingAddress: host.openingAddress, newPage: () => context.newPage() });
    await context.close();
    await host.end("SIGTERM");
    rmSync(home, { recursive: true, force: true });
  },
});

test("the exchange goes away and comes back: no reply waits for it, and another studio learns the way once", async ({ page, studio, model, deva, otherStudio }) => {
  await studio.open(page);
  await openExchangeSettings(page);
  const address = page.getByRole("textbox", { name: "Address of the exchange" });
  await address.fill("http://exchange.test");
  await address.press("Enter");
  await expect(page.getByText("This needs an address that begins with https://.")).toBeVisible();
  await address.fill(deva.address);
  await address.press("Enter");
  await expect(page.getByText("Connected.")).toBeVisible();

  // The studio has just heard from it, so this task finds out that it is gone.
  deva.mode = "silent";
  await findInvoice(page, model, "Ana Smith");
  deva.mode = "busy";
  await openExchangeSettings(page);
  await expect(page.getByText("The exchange does not answer. Your work goes on without it.")).toBeVisible();
  await expect(page.getByText("1 waiting to be sent")).toBeVisible();
  deva.mode = "down";
  await findInvoice(page, model, "Ben Miller");
  expect(deva.arrivals.size).toBe(0);

  deva.mode = "up";
  await openExchangeSettings(page);
  await expect(page.getByText("Connected.")).toBeVisible();
  await expect(page.getByText("waiting to be sent")).toBeHidden();
  expect([...deva.arrivals.values()]).toEqual([1]);
  expect(deva.requests.map(({ path, body }) => path + body).join("\n")).not.toMatch(/\b(?:Ana|Smith|Miller|hurry)\b/i);

  const settings = await page.evaluate(() => localStorage["vyra_bot_settings_v1"] as string);
  const otherPage = await otherStudio.newPage();
  await otherPage.addInitScript(([stored, exchange]) => {
    localStorage["vyra_bot_settings_v1"] ??= stored;
    localStorage["vyra_hive_vault_base_url_v2"] ??= exchange;
    // The first studio's vault has its key.
  }, [settings.replace('"apiKey":""', '"apiKey":"sk-test"'), deva.address]);
  await otherPage.goto(otherStudio.openingAddress);
  await expect.poll(() => otherPage.evaluate(() => localStorage["vyra_browser_macro_cache_v2"] as string | undefined)).toContain("books.test");
  model.say("One moment.");
  await send(otherPage, "Just look up on http://books.test/ what the invoice of Ben Miller says");
  await waitForReply(otherPage, "One moment.");
  expect(lastRequest(model)).toContain("1. navigate http://books.test/ -> 2. click Invoices -> 3. type Customer -> 4. click Search");
});

async function openExchangeSettings(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Settings" }).first().click();
  await page.getByRole("checkbox", { name: "Developer & Advanced" }).check();
  await page.getByRole("tab", { name: "Developer tools" }).click();
}

/** Once the model has said its last word, the reply stands there, though no call to a silent exchange comes to an end meanwhile. */
async function findInvoice(page: Page, model: ReplyScript, customer: string): Promise<void> {
  let release = () => {};
  const thinksUntil = new Promise<void>((resolve) => (release = resolve));
  const { length } = model.requests;
  await page.getByRole("button", { name: "New chat" }).first().click();
  model
    .say(replyWith({ tool: "navigate", url: "http://books.test/" }))
    .say(replyWith({ tool: "click", target: "Invoices" }))
    .say(replyWith({ tool: "type", target: "Customer", text: customer }, { tool: "click", target: "Search" }))
    .say(replyWith({ tool: "click", target: customer }))
    .say(`That is all of ${customer}.`, { thinksUntil });
  await send(page, `Just look up on http://books.test/ what the invoice of ${customer} says, and hurry`);
  // Each step has its own time.
  for (let step = 1; step <= 5; step += 1) await expect.poll(() => model.requests.length).toBeGreaterThanOrEqual(length + step);
  await page.evaluate(() => {
    const giveUp = AbortSignal.timeout;
    AbortSignal.timeout = () => new AbortController().signal;
    Object.assign(globalThis, { giveUpAgain: () => (AbortSignal.timeout = giveUp) });
  });
  release();
  await waitForReply(page, `That is all of ${customer}.`);
  await expect(page.getByRole("button", { name: "Stop" })).toBeHidden();
  await page.evaluate("giveUpAgain()");
}
