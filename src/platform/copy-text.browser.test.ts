/*
 * Bundles the copying code into one script, loads it into a browser page whose
 * `navigator.clipboard` is taken away, and presses keys there, so that the path through
 * `execCommand` runs. The result is read from the page's title, then by pasting into an editable
 * box.
 */
import { build, type Rollup } from "vite";
import { expect, it } from "vitest";
import { page, preparePage } from "../../tests/world/plain-browser.ts";

preparePage();

it("copies in a page without the clipboard of secure ones, as on a phone at home", async () => {
  const output = await build({
    configFile: false, logLevel: "warn",
    build: { write: false, target: "es2023", minify: false, lib: { entry: "src/platform/copy-text.ts", formats: ["iife"], name: "copying" } },
  });
  const [{ output: [{ code }] }] = output as [Rollup.RollupOutput];
  await page.setContent("<button>Copy</button><p>Two lines</p><div contenteditable></div>");
  await page.addScriptTag({ content: `${code};globalThis.copying = copying` });
  await page.evaluate(() => {
    Object.defineProperty(navigator, "clipboard", { value: undefined });
    const { copyText } = (globalThis as unknown as { copying: typeof import("./copy-text.ts") }).copying;
    getSelection()?.selectAllChildren(document.querySelector("p") ?? document);
    // The title changes only once `copyText` has resolved, and names the selection of that moment:
    // one poll checks both the copying and the restored choice.
    document.querySelector("button")?.addEventListener("click", () => void copyText("Dear Ana,\n\n  until then", "<b>Dear Ana</b>").then(() => (document.title = `copied, “${getSelection()}” still chosen`)));
  });
  // A click of the mouse would end the selection by itself.
  await page.getByRole("button").focus();
  await page.keyboard.press("Enter");
  await expect.poll(() => page.title()).toBe("copied, “Two lines” still chosen");

  await page.locator("[contenteditable]").focus();
  await page.keyboard.press("Control+V");
  // Only the closing tag is compared, as a browser may add styles to the opening one.
  expect(await page.locator("[contenteditable]").innerHTML()).toContain("Dear Ana</b>");
  // The plain paste replaces all this; "until then" stands only in the plain text.
  await page.keyboard.press("Control+A");
  await page.keyboard.press("Control+Shift+V");
  expect(await page.locator("[contenteditable]").innerText()).toContain("until then");
});
