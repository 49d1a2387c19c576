/*
 * Walks the studio's dock and panes through moves, closings, resizes and reloads, to see that the
 * page in the dock is never taken out of the document and that sizes last. The first flow is one
 * chain: a watcher set early on runs until the reload and speaks up only through the document's
 * title. strip finds a pane's separator by its name, drag pulls it with the mouse, and its
 * aria-valuenow is the number compared before and after a reload. findBarriers puts a whole page
 * through axe. The last flow opens panels while the host is down and expects them to fill without
 * a reload.
 */
import { AxeBuilder } from "@axe-core/playwright";
import type { Page } from "@playwright/test";
import { wholeStudio } from "./chat-screen.ts";
import { expect, test } from "./studio.ts";

test("the dock changes place without losing its page, the panes keep their sizes, and all can use them", async ({ page, studio }) => {
  await studio.open(page);
  const dock = page.getByRole("complementary", { name: "Dock" });
  const frame = page.locator("[data-dock]");
  await page.getByRole("button", { name: "Open the dock" }).click();
  await dock.getByLabel("Address or search").fill("http://shop.test/");
  await page.keyboard.press("Enter");
  const webview = dock.locator("docked-webview");
  await expect(webview).toBeVisible();
  await page.keyboard.press("F6");
  await page.keyboard.press("Tab");
  await expect(dock.getByRole("button", { name: "Take control" })).toBeFocused();

  // Taken out of the document even for a moment, it would load its page anew.
  await webview.evaluate((view) => {
    // A node contains itself, so this catches the view being removed alone as well as with a
    // parent. The title carries the result out of the page. It has to be read before
    // page.reload(), which begins a new document without the watcher.
    const watch = new MutationObserver((changes) => {
      const isMoved = changes.some(({ removedNodes }) => [...removedNodes].some((node) => node.contains(view)));
      if (isMoved) document.title = "The page was moved";
    });
    watch.observe(document, { childList: true, subtree: true });
  });
  const sizeOfView = () => webview.evaluate((view) => [view.clientWidth, view.clientHeight]);

  // Each round starts from the place that the one before has left. The last entry names no side,
  // and the dock stays on the left, where the second entry had put it.
  for (const [place, side] of [
    ["Beside the chat, wide", "right"],
    ["On the left of the chat", "left"],
    ["Above the messages", "above"],
    ["Beside the chat", "left"],
  ] as const) {
    await dock.getByRole("button", { name: "Place of the dock" }).click();
    // Without exact, "Beside the chat" would also match "Beside the chat, wide", and the click
    // would fail on two items.
    await page.getByRole("menuitemcheckbox", { name: place, exact: true }).click();
    await expect(frame).toHaveAttribute("data-dock", side);

    const size = await sizeOfView();
    await dock.getByRole("button", { name: "Close the dock" }).press("Enter");
    await expect(webview).not.toBeInViewport();
    // Closing only puts the view out of sight: it keeps its width and height, so the page in it
    // isn't laid out anew.
    expect(await sizeOfView()).toEqual(size);
    // The focus waits where the dock opens again.
    await page.keyboard.press("Enter");
    await expect(frame).toHaveAttribute("data-dock", side);
  }

  await dock.getByRole("button", { name: "Cover the chat" }).click();
  await expect(page.getByRole("main")).toHaveAttribute("inert");
  await page.keyboard.press("Escape");
  await expect(frame).toHaveAttribute("data-dock", "left");

  // To the right, across the page.
  await drag(page, "Width of the dock", 30);
  await drag(page, "Width of the sidebar", 40);
  // The numbers come back as text, in the order dock, sidebar.
  const widths = async () =>
    Promise.all(["dock", "sidebar"].map((pane) => strip(page, `Width of the ${pane}`).getAttribute("aria-valuenow")));
  const dragged = await widths();
  expect(dragged).toEqual(["730", "340"]);

  await page.setViewportSize({ width: 390, height: 844 });
  // Nobody has chosen this place: the narrow window brings it about. The choice made before is
  // kept, as the "left" after the reload shows.
  await expect(frame).toHaveAttribute("data-dock", "over");
  await page.keyboard.press("Escape");
  await expect(webview).not.toBeInViewport();
  await page.setViewportSize({ width: 1440, height: 900 });
  await expect(page).not.toHaveTitle("The page was moved");

  await page.reload();
  await page.getByRole("button", { name: "Open the dock" }).click();
  expect(await widths()).toEqual(dragged);
  await expect(frame).toHaveAttribute("data-dock", "left");

  expect(await findBarriers(page)).toEqual([]);
  await page.goto(new URL("/kit.html", page.url()).href);
  // axe judges what is in the document at that moment, so the page has to be filled first.
  await expect(page.getByRole("heading", { name: "Overlays" })).toBeAttached();
  expect(await findBarriers(page)).toEqual([]);
});

async function findBarriers(page: Page) {
  return (await new AxeBuilder({ page }).analyze()).violations;
}

function strip(page: Page, name: string) {
  return page.getByRole("separator", { name });
}

async function drag(page: Page, name: string, distance: number): Promise<void> {
  // The box is null when the strip isn't visible, and the error then names the strip. A positive
  // distance goes to the right.
  const box = await strip(page, name).boundingBox();
  if (!box) throw new Error(`There is no "${name}".`);
  const y = box.y + box.height / 2;
  await page.mouse.move(box.x, y);
  await page.mouse.down();
  // Several steps give the page moves between press and release: 30 pixels in 8 steps are 3.75
  // each.
  await page.mouse.move(box.x + distance, y, { steps: 8 });
  await page.mouse.up();
}

test("beside a coding program, the browser stays as wide as the owner has made it", async ({ page, studio }) => {
  // Opens everything anew before it reads, because it is called a second time after the reload,
  // when nothing of it stands open.
  const width = async () => {
    await wholeStudio(page);
    await page.evaluate(() => dispatchEvent(new CustomEvent("daravor-open-right-dock", { detail: "platform" })));
    await page.getByRole("button", { name: "Show the browser beside it" }).click();
    return Number(await strip(page, "Width of the browser").getAttribute("aria-valuenow"));
  };
  await studio.open(page);
  const before = await width();
  await drag(page, "Width of the browser", 100);
  await page.reload();
  // Allows less than three pixels either way: from 600 before, 698 after gives 2 and passes, 697
  // gives 3 and fails.
  expect(Math.abs((await width()) - before - 100)).toBeLessThan(3);
});

test("what is first opened while the host is gone says so, and fills when it is back", async ({ page, studio }) => {
  await studio.open(page);
  const dock = page.getByRole("complementary", { name: "Dock" });
  const stopped = dock.getByText("The studio has stopped on this computer.");
  const opener = page.getByRole("button", { name: "Open the dock" });
  await wholeStudio(page);
  await studio.restart("SIGKILL", async () => {
    await opener.click();
    await expect(stopped).toBeVisible();
    await dock.getByRole("tab", { name: "Vault" }).click();
    // The Browser panel stays in the document behind the Vault, so its message is counted too.
    await expect(stopped).toHaveCount(2);
  });
  // No reload comes in between: the panels must notice by themselves that the host is back.
  await expect(dock.getByRole("button", { name: "Add a login or key" })).toBeVisible();
  await dock.getByRole("tab", { name: "Browser" }).click();
  await expect(dock.getByLabel("Address or search")).toBeVisible();
});
