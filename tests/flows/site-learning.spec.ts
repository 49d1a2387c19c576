/*
 * Checks what is learned from clicks, the owner's own as well as the agent's, in the model's next
 * request and in local storage. The first test presses the mouse inside the docked page between
 * taking control and handing it back. The second repeats one task while a button changes its name,
 * and compares the stored way after each run.
 */
import type { Page } from "@playwright/test";
import type { DockedWebviewElement } from "../../src/platform/docked-webview/docked-webview-element.ts";
import { send, waitForReply } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

test("what the owner shows by hand is known in the next task, but nobody's name and nothing beside a password", async ({ page, studio, model }) => {
  await studio.open(page);
  model.say(replyWith({ tool: "navigate", url: "http://office.test/call-it/Invoices" })).say("It is open.");
  await send(page, "Open http://office.test/call-it/Invoices");
  await waitForReply(page, "It is open.");
  await page.getByRole("button", { name: "Take control" }).click();
  // The first three names must come back as a way in this order, while "Ana Smith" and "Show more"
  // must not reach the store at all.
  for (const name of ["Invoices", "Sort", "Print", "Ana Smith", "Profile", "Show more"]) await pressInPage(page, name);
  await page.getByRole("button", { name: "Hand back" }).click();
  await expect(page.getByRole("button", { name: "Take control" })).toBeVisible();

  model.say("One moment.");
  await send(page, "What is on the list there?");
  await waitForReply(page, "One moment.");
  expect(lastRequest(model)).toMatch(/ \/list \(\dx\) :: Invoices -> Sort -> Print/);
  const learned = await page.evaluate(() => localStorage["vyra_browser_macro_cache_v2"] as string);
  // The address of a single entry is kept with `:id` in place of what identifies it.
  expect(learned).toContain("/list/:id");
  expect(learned).not.toMatch(/Ana|Show more/);
});

test("a renamed button changes its name in the learned way after two clean runs", async ({ page, studio, model }) => {
  await studio.open(page);
  // Entries of the category "route:" are left out, and steps without an `exactText` vanish in the
  // `flatMap`: "Invoices", nothing, "Sort" becomes "Invoices -> Sort".
  const learned = () => page.evaluate(() => {
    const store = JSON.parse(localStorage["vyra_browser_macro_cache_v2"] ?? "{}") as Record<string, { intentCategory: string; stepsJson: { exactText?: string }[] }>;
    const ways = Object.values(store).filter(({ intentCategory }) => !intentCategory.startsWith("route:"));
    return ways.map(({ stepsJson }) => stepsJson.flatMap(({ exactText }) => exactText ?? []).join(" -> "));
  });
  // The answer is also the customer's name in the question. It differs in each run, so waiting for
  // it can't be satisfied by an earlier run.
  const findOnce = async (name: string, answer: string) => {
    await page.getByRole("button", { name: "New chat" }).first().click();
    model
      .say(replyWith({ tool: "navigate", url: `http://office.test/call-it/${name}` }))
      .say(replyWith({ tool: "click", target: name }))
      .say(replyWith({ tool: "click", target: "Sort" }, { tool: "click", target: "Print" }))
      .say(answer);
    await send(page, `Look up the invoices of ${answer} on http://office.test/call-it/${name}`);
    await waitForReply(page, answer);
  };
  await findOnce("Invoices", "Ben");
  await expect.poll(learned).toEqual(["Invoices -> Sort -> Print"]);
  await findOnce("Bills", "Cleo");
  // After Cleo's run the old name must still stand; only Dora's, the second with "Bills", may
  // replace it.
  expect(await learned()).toEqual(["Invoices -> Sort -> Print"]);
  await findOnce("Bills", "Dora");
  await expect.poll(learned).toEqual(["Bills -> Sort -> Print"]);
});

/** Waits until a click of the owner's has had time to be learned. */
async function pressInPage(page: Page, name: string): Promise<void> {
  const view = page.locator("docked-webview");
  // Playwright sends this function to the page as text, so it can use nothing but its arguments.
  const find = (element: HTMLElement, code: string) => (element as DockedWebviewElement).executeJavaScriptInIsolatedWorld(777, [{ code }]);
  const code = `(() => {
    const element = [...document.querySelectorAll("a, button")].find(({ innerText }) => innerText === ${JSON.stringify(name)});
    const box = element?.getBoundingClientRect();
    return box ? { x: box.x + box.width / 2, y: box.y + box.height / 2 } : null;
  })()`;
  // The press before may have led to another page, so the element is awaited first and its place
  // is then read afresh.
  await expect.poll(() => view.evaluate(find, code)).toBeTruthy();
  const { x, y } = (await view.evaluate(find, code)) as { x: number; y: number };
  // The box is measured in the page's own pixels, but the view shows the page scaled: 200 at a
  // scale of 0.5 is 100 in the view.
  const scale = await view.evaluate((element) => (element as DockedWebviewElement).fittedPage.scale);
  await view.hover({ position: { x: x * scale, y: y * scale } });
  await page.mouse.down();
  // The studio asks the page what is pressed. This comes after it, and letting go may lead to another page.
  await view.evaluate(find, "0");
  await page.mouse.up();
  await page.waitForTimeout(1000);
}
