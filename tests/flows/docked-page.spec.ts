import type { Locator, Page } from "@playwright/test";
import { centreOf, clickIn, runIn, textOf } from "./docked-view.ts";
import { expect, test } from "./studio.ts";

test("the owner signs in to a site by hand and is known there after a restart, but not in another partition", async ({
  page,
  studio,
}) => {
  await studio.open(page);
  const docked = await openDockedPage(page, "http://shop.test/");
  await expect.poll(() => textOf(docked)).toContain("E-mail");

  await clickIn(docked, "input[name=email]");
  await page.keyboard.type("ana@lindbrook.example");
  await page.keyboard.press("Tab");
  await page.keyboard.type("correct horse");
  await page.keyboard.press("Enter");
  await expect.poll(() => textOf(docked)).toContain("Hello, ana@lindbrook.example");

  await studio.restart();
  await expect.poll(() => textOf(docked)).toContain("Hello, ana@lindbrook.example");

  const stranger = await addDockedPage(page, "http://shop.test/", "persist:someone_else");
  await expect.poll(() => textOf(stranger)).toContain("E-mail");
});

test("a page that refuses made-up events takes the owner's click and typing, gives a selected text to copy, and is searched", async ({
  context,
  page,
  studio,
}) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await studio.open(page);
  const docked = await openDockedPage(page, "strict.test");
  await expect.poll(() => textOf(docked)).toContain("Nothing sent.");

  await clickIn(docked, "#name");
  await page.keyboard.type("José");
  await clickIn(docked, "#send");
  await expect.poll(() => textOf(docked)).toContain("Thank you, José.");

  await clickIn(docked, "#result", 3);
  await page.keyboard.press("ControlOrMeta+c");
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toContain("Thank you, José.");

  await page.keyboard.press("ControlOrMeta+f");
  await page.getByRole("textbox", { name: "Find in the page" }).fill("thank");
  await expect.poll(() => runIn(docked, "String(getSelection())")).toBe("Thank");
});

test("a page has its desktop's buttons in a narrow pane, and the owner sees the last of many changes with all points of his screen", async ({
  browser,
  studio,
}) => {
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 }, deviceScaleFactor: 2 });
  const page = await context.newPage();
  await studio.open(page);
  const docked = await openDockedPage(page, "http://strict.test/");
  await expect.poll(() => textOf(docked)).toContain("Nothing sent.");
  await runIn(docked, `document.body.innerHTML = \`<style>
    body { margin: 0; height: 100vh; background: blue } @media (max-width: 1000px) { button { display: none } }
  </style><button>Save</button>\`; document.querySelector("button").onclick = () => {
    let step = 0;
    const next = () => {
      document.body.style.background = step === 40 ? "red" : \`rgb(0, 0, \${step * 5})\`;
      if (step++ < 40) setTimeout(next, 12);
    };
    next();
  }; 0`);
  await clickIn(docked, "button");
  const seen = () => docked.evaluate((view) => {
    const canvas = view.shadowRoot?.querySelector("canvas");
    const reader = new OffscreenCanvas(1, 1).getContext("2d");
    if (!canvas || !reader) return null;
    reader.drawImage(canvas, canvas.width / 2, canvas.height / 2, 1, 1, 0, 0, 1, 1);
    // For a broken density, a page is a point or two larger than its pane.
    return { points: Math.round((100 * canvas.width) / view.clientWidth) / 100, isRed: (reader.getImageData(0, 0, 1, 1).data[0] ?? 0) > 250 };
  });
  await expect.poll(seen).toEqual({ points: 2, isRed: true });
  // As in a browser that can't decode by itself.
  await page.evaluate(() => Reflect.deleteProperty(window, "ImageDecoder"));
  await runIn(docked, "document.body.style.background = 'blue'; 0");
  await expect.poll(seen).toEqual({ points: 2, isRed: false });
  await context.close();
});

test.describe("on a phone", () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test("its keyboard comes up for texts only, and leaves them in view", async ({ page, studio }) => {
    await studio.open(page);
    const docked = await openDockedPage(page, "http://strict.test/");
    await expect.poll(() => textOf(docked)).toContain("Nothing sent.");
    await runIn(docked, "document.body.innerHTML = '<p>Hello</p><input style=\"margin-top: 1000px\">'");
    const field = docked.getByRole("textbox", { name: "Page" });
    const tap = async (selector: string) => docked.tap({ position: await centreOf(docked, selector) });

    await tap("p");
    await expect(field).toHaveAttribute("inputmode", "none");
    await tap("input");
    await expect(field).toHaveAttribute("inputmode", "text");
    await page.setViewportSize({ width: 390, height: 500 });
    const isInView = "document.querySelector('input').getBoundingClientRect().bottom <= innerHeight && innerHeight < 1000";
    await expect.poll(() => runIn(docked, isInView)).toBe(true);
  });
});

async function openDockedPage(page: Page, address: string): Promise<Locator> {
  await page.getByRole("button", { name: "Open the dock" }).click();
  await page.getByLabel("Address or search").fill(address);
  await page.keyboard.press("Enter");
  return page.locator("docked-webview");
}

async function addDockedPage(page: Page, address: string, partition: string): Promise<Locator> {
  await page.evaluate(
    ([src, name]) => {
      const view = document.createElement("docked-webview");
      view.id = "added";
      view.setAttribute("src", src);
      view.setAttribute("partition", name);
      view.setAttribute("style", "position: fixed; inset: 0; z-index: 100");
      document.body.append(view);
    },
    [address, partition] as const,
  );
  return page.locator("#added");
}
