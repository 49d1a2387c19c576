import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import { select } from "../actions/tools/select.ts";
import type { DockedBrowserAgent, TrustedText } from "../core/contract.ts";
import { toFormattedText } from "./formatted-text.ts";
import { callInPage } from "./script-methods.ts";
import { typeCode } from "./type-code.ts";

preparePage();

const agent: Partial<DockedBrowserAgent> = {
  lastReadFrames: [[]],
  execScriptInPage: (script) => page.evaluate(script),
  async sendNativeTrustedText({ x, y, text }: TrustedText) {
    if (x !== undefined && y !== undefined) await page.mouse.click(x, y);
    await page.keyboard.press("Control+A");
    await page.keyboard.type(text);
    return true;
  },
};
const inPage = agent as DockedBrowserAgent;

it("writes Markdown into an editor as formatted text", async () => {
  await page.setContent("<div id=e contenteditable></div>");
  await page.focus("#e");
  const text = "Open at **nine** <b>sharp</b>\nBring:\n\n- the till\n- two chairs";
  expect(await callInPage(inPage, "insertLongText", [text, false, await toFormattedText(text)])).toEqual({ ok: true, value: true });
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
  expect(await callInPage(inPage, "selectWords", [words])).toEqual({ ok: true, value: count });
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
  await page.setContent(html);
  await callInPage(inPage, "findTarget", ["input:first-of-type"]);
  const result = await typeCode(inPage, { text: "482-913", submit: false, x: 15, y: 15 }, new AbortController().signal);
  expect(result).toBe(typed === "" ? null : true);
  expect(await page.evaluate("[...document.querySelectorAll('input')].map(({ value }) => value).join('')")).toBe(typed);
});

const quote = "<p>On 4 May, Bob wrote:</p><blockquote><p>Ready?</p></blockquote>";
const quoteText = "On 4 May, Bob wrote:/Ready?";
const plainQuote = "On 4 May, Bob wrote:\n> Ready?";
it.each<[content: string, result: string, isAdded?: boolean]>([
  [`<p><br></p>${quote}`, `Two/${quoteText}`],
  [`<p><br></p>${quote}`, `OneTwo/${quoteText}`, true],
  [`${quote}<p><br></p>`, `${quoteText}/Two`],
  [quote, `Two/${quoteText}`],
  [`<p>A draft</p>${quote}`, `Two/${quoteText}`],
  ["<p><br></p><div class=gmail_signature>Ana</div>", "Two/Ana"],
  ["<p>A saying:</p><blockquote>Tea first.</blockquote><p>So it is.</p>", "Two"],
  ["<p>A note</p>", "OneTwo", true],
  [`\n\n${plainQuote}`, "Two/On 4 May, Bob wrote:/> Ready?"],
  [`${plainQuote}\n\n`, "On 4 May, Bob wrote:/> Ready?/Two"],
  [plainQuote, "Two/On 4 May, Bob wrote:/> Ready?"],
  ["\n\n-- \nAna", "OneTwo/-- /Ana", true],
  ["== Wiki ==\n> quoted\ntext", "Two"],
])("a new text leaves the quoted mail and the signature of %j alone, and takes the place of the one before", async (content, result, isAdded = false) => {
  const isText = !content.startsWith("<");
  await page.setContent(isText ? "<textarea></textarea>" : `<div contenteditable>${content}</div>`);
  const field = page.locator("textarea, div").first();
  if (isText) await field.evaluate((area, text) => void ((area as HTMLTextAreaElement).value = text), content);
  await field.focus();
  for (const [text, goesToEnd] of [["One", false], ["Two", isAdded]] as const) {
    const room = await callInPage(inPage, "makeRoom", [goesToEnd]);
    if (!room.ok || !room.value) await page.keyboard.press("Control+A");
    await page.keyboard.insertText(text);
  }
  const written = await field.evaluate((element) => (element as HTMLTextAreaElement).value ?? (element as HTMLElement).innerText);
  expect(written.trim().split(/\n+/).join("/")).toBe(result);
});

it("chooses a number from a list that the page has built itself", async () => {
  await page.goto("about:blank");
  await page.setContent(`<div role=combobox onclick="list.hidden = false">Guests</div><button onclick="chosen = 'button'">Sign out</button>
    <ul id=list hidden>${[1, 2, 3].map((count) => `<li role=option onclick="chosen = this.innerText">${count}</li>`).join("")}</ul>`);
  const readPage = async () => {
    await callInPage(inPage, "readDocument", [{ run: "run", lastNumber: 0, longestText: 4000, mostElements: 100, top: 0, bottom: null }]);
    return "";
  };
  const hands = {
    ...agent, controlMode: "agent", lastElementFrames: new Map(), lastSnapshotFingerprints: new Map(), currentUrl: "",
    verifyNumericTargetFingerprintBeforeAct: async () => ({ ok: true }), getActiveWebview: () => null, isWebviewChallengeScreen: () => false,
    refreshPageFacts: readPage, readPageSnapshot: readPage, showWork() {}, logActivity() {}, waitIfUserInControl: async () => {}, waitForNetworkAndDomIdle: async () => {},
    async sendNativeTrustedClick(x: number, y: number) {
      await page.mouse.click(x, y);
      return true;
    },
  } as Partial<DockedBrowserAgent> as DockedBrowserAgent;
  await readPage();
  const step = { agent: hands, action: { tool: "select", target: "Guests", text: "2" }, signal: new AbortController().signal };
  await select(step as unknown as Parameters<typeof select>[0]);
  expect(await page.evaluate("chosen")).toBe("2");
});
