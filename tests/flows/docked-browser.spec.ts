import type { DockedWebviewElement } from "../../src/platform/docked-webview/docked-webview-element.ts";
import { act, findAgent, runInPage, test } from "./agent-door.ts";
import { expect } from "./studio.ts";

test("the owner looks back through the agent's steps, and sorts out a wrong account over an unmoved page", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://strict.test/" });
  await act(agent, { tool: "type", target: "Name", text: "Ana" });
  await page.getByRole("button", { name: "Look back through the steps (2)" }).click();
  await expect(page.getByRole("img", { name: 'The page after: Typed into "Name"' })).toBeVisible();
  await page.keyboard.press("ArrowLeft");
  const first = page.getByRole("img", { name: "The page after: Opened Strict form" });
  await expect.poll(() => first.evaluate((picture: HTMLImageElement) => picture.naturalWidth)).toBeGreaterThan(300);
  await page.keyboard.press("Escape");
  await expect(first).toBeHidden();

  const view = page.locator("docked-webview");
  const before = await view.boundingBox();
  await agent.evaluate((browserAgent) => {
    const wrong = { signedInAccount: "ana@tea.test", expectedAccount: "bob@oak.test", accountMatchStatus: "mismatch" } as const;
    browserAgent.updateTabAccountMetadata(browserAgent.activeTabId, wrong);
  });
  await expect(page.getByText('Signed into "ana@tea.test" instead of "bob@oak.test".')).toBeVisible();
  expect(await view.boundingBox()).toEqual(before);
  await page.getByRole("button", { name: "Use Current" }).click();
  await expect(page.getByRole("button", { name: "Account: ana@tea.test" })).toBeVisible();
  await expect(page.getByText("Wrong account")).toBeHidden();

  await act(agent, { tool: "open_tab", url: "http://booking.test/" });
  expect(await page.locator("docked-webview").last().boundingBox()).toEqual(before);
});

test("what the owner types in the dock stays there, whatever the agent does", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const tab = (name: string) => page.getByRole("complementary", { name: "Dock" }).getByRole("tab", { name, exact: true });
  await page.getByRole("button", { name: "Settings", exact: true }).click();
  const field = page.getByLabel("Paste an API key");
  await field.pressSequentially("half a ");
  await act(agent, { tool: "navigate", url: "http://strict.test/" });
  await page.keyboard.type("key");
  await expect(field).toHaveValue("half a key");

  await tab("Browser, 1 new").click();
  await expect(page.locator("docked-webview")).toBeInViewport();
  await tab("Settings").click();
  await expect(field).toHaveValue("half a key");

  // Nor does a page that he writes into go to another address, or behind another page.
  await tab("Browser").click();
  const place = await runInPage(agent, "(({ x, y }) => ({ x: x + 9, y: y + 9 }))(document.querySelector('input').getBoundingClientRect())") as { x: number; y: number };
  const shown = page.locator("docked-webview");
  const scale = await shown.evaluate((view: DockedWebviewElement) => view.fittedPage.scale);
  await shown.click({ position: { x: place.x * scale, y: place.y * scale } });
  await page.keyboard.type("Ana");
  await act(agent, { tool: "navigate", url: "http://strict.test/prices" });
  await expect.poll(() => agent.evaluate(({ tabs }) => tabs.map(({ url }) => url))).toEqual(["http://strict.test/", "http://strict.test/prices"]);
  await page.keyboard.type(" Lee");
  await expect.poll(() => runInPage(agent, "document.querySelector('input')?.value")).toBe("Ana Lee");
});
