import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import type { DockedBrowserAgent, TrustedText } from "../core/contract.ts";
import { toFormattedText } from "./formatted-text.ts";
import { insertLongText } from "./insert-long-text.ts";
import { selectWords } from "./select-words.ts";
import { typeCode } from "./type-code.ts";

preparePage();

it("writes Markdown into an editor as formatted text", async () => {
  await page.setContent("<div id=e contenteditable></div>");
  await page.focus("#e");
  const text = "Open at **nine** <b>sharp</b>\nBring:\n\n- the till\n- two chairs";
  expect(await page.evaluate(`(${insertLongText.toString()})(${JSON.stringify(text)}, false, ${JSON.stringify(await toFormattedText(text))})`)).toBe(true);
  expect(await page.locator("#e :is(strong, b, [style*=bold])").allTextContents()).toEqual(["nine"]);
  expect(await page.locator("#e li").allTextContents()).toEqual(["the till", "two chairs"]);
  expect(await page.locator("#e").innerText()).toMatch(/<b>sharp<\/b>\nBring:/);
});

const table = "| Monday | 10:00 |\n| Saturday | 10:00 |";
it.each([
  ["a long text", `<textarea id=e>${table}</textarea>`, "| Saturday | 10:00 |", 1, "| Monday | 10:00 |\n!"],
  ["formatted words", "<div id=e contenteditable>Open at <b>nine</b>&nbsp;sharp</div>", "at nine sharp", 1, "Open !"],
  ["what a code editor keeps for its keys", '<textarea id=e style="opacity:0">a *= 4.5</textarea>', "4.5", 0, "a *= 4.5"],
  ["words that stand there twice", `<textarea id=e>${table}</textarea>`, "10:00", 2, table],
])("selects a piece of %s", async (_name, html, words, count, left) => {
  await page.setContent(html);
  await page.focus("#e");
  expect(await page.evaluate(`(${selectWords.toString()})(${JSON.stringify(words)})`)).toBe(count);
  if (count === 1) await page.keyboard.insertText("!");
  expect(await page.locator("#e").evaluate((field) => (field as HTMLTextAreaElement).value ?? field.textContent)).toBe(left);
});

const boxes = "<form>" + "<input maxlength=1 size=1>".repeat(6) + "</form>";
const goOn = "<script>for (const field of document.querySelectorAll('input')) field.oninput = () => field.nextElementSibling?.focus();</script>";
it.each([
  ["fields that lead on", boxes + goOn, "482913"],
  ["fields that don't", boxes, "482913"],
  ["a single field", "<input>", ""],
])("types a code into %s", async (_name, html, typed) => {
  const agent: Partial<DockedBrowserAgent> = {
    execScriptInPage: (script) => page.evaluate(script),
    async sendNativeTrustedText({ x, y, text }: TrustedText) {
      if (x !== undefined && y !== undefined) await page.mouse.click(x, y);
      await page.keyboard.press("Control+A");
      await page.keyboard.type(text);
      return true;
    },
  };
  await page.setContent(html);
  await page.evaluate("daravorTarget = document.querySelector('input')");
  const result = await typeCode(agent as DockedBrowserAgent, { text: "482-913", submit: false, x: 15, y: 15 }, new AbortController().signal);
  expect(result).toBe(typed === "" ? null : true);
  expect(await page.evaluate("[...document.querySelectorAll('input')].map(({ value }) => value).join('')")).toBe(typed);
});
