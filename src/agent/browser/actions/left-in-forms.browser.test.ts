import type { Frame } from "@playwright/test";
import { beforeEach, expect, it, vi } from "vitest";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getShellBridge, setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInTab } from "../page/call-in-tab.ts";
import { noElement } from "./guards/step-facts.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { leaveFormsToNext, settleLeftForms } from "./left-in-forms.ts";
import type { SecondLook } from "./second-look/second-look.ts";
import type { ToolStep } from "./tool-step.ts";
import { noteUnseenEntry } from "./unseen-entries.ts";

const look = vi.hoisted(() => ({ isAsked: false, shown: [] as string[] }));
vi.mock("./second-look/second-look.ts", () => ({
  takeSecondLook: async (_task: unknown, { content }: { content: string }): Promise<SecondLook> => {
    look.shown.push(content);
    return { isAsked: look.isAsked, pays: false, unasked: "", reads: [], counts: [], deed: "" };
  },
}));

preparePage();

const chromeTab = -7;
let ownerWorkedAt = 0;

beforeEach(() => {
  Object.assign(look, { isAsked: false, shown: [] });
  ownerWorkedAt = 0;
  setShellBridge({
    execInWebviewIsolated777: async ({ frame = [], script }) => {
      const inner = frame.reduce<Frame | undefined>((outer, place) => outer?.childFrames()[place], page.mainFrame());
      return inner ? { ok: true, result: await inner.evaluate(script) } : { ok: false, error: "Gone." };
    },
    listRealChromeTabs: async () => ({ ok: true, tabs: [{ webContentsId: chromeTab, url: "https://bank.test/pay", ownerWorkedAt }] }),
  } as Partial<ShellBridge> as ShellBridge);
});

const form = "<form><input aria-label=Sum value=250><button>Send</button></form>";
const editor = "<body contenteditable>Best wishes, Ana</body>";
const framed = (html: string) => `<iframe srcdoc="${html}"></iframe>`;

it.each([
  ["a form of his own Chrome", form, [], "input", "Sum: 9000"],
  ["a form in a frame", `${form}${framed(form)}`, [0], "input", "Sum: 9000"],
  ["a letter whose editor is a document of its own, beside its button", `${framed(editor)}<button>Send</button>`, [0], "body", ": 9000"],
])("puts back what it has left unasked in %s, unless the owner has gone on there", async (_case, html, frame, selector, told) => {
  const agent = { viewMode: "chrome", tabWebviews: new Map(), realChromeTabs: [{ webContentsId: chromeTab, isActive: true }], whileLooking: async (run: () => unknown) => run() } as unknown as DockedBrowserAgent;
  const fillIn = async ({ isCorrected = false } = {}) => {
    const task = {} as TaskFacts;
    const startedAt = Date.now();
    await page.setContent(html);
    await callInTab(chromeTab, "readDocument", [{ run: "run", lastNumber: 0, longestText: 4000, mostElements: 100, top: 0, bottom: null }], 1000);
    const inner = page.frames()[frame.length] ?? page.mainFrame();
    const field = inner.locator(selector);
    await callInTab(chromeTab, "readDocument", [{ run: "run", lastNumber: 50, longestText: 4000, mostElements: 100, top: 0, bottom: null }], 1000, frame);
    await field.focus();
    await callInTab(chromeTab, "readPressed", ["fill", "focus"], 1000, frame);
    noteUnseenEntry({ agent, task, action: { tool: "type", text: "9000" } } as unknown as ToolStep, { element: noElement, typedText: "9000" } as StepFacts);
    await field.fill("9000");
    const settle = async () => {
      if (isCorrected) leaveFormsToNext(task, { startedAt });
      const [ending, begunAt] = isCorrected ? [{} as TaskFacts, Date.now()] : [task, startedAt];
      return [await settleLeftForms(agent, ending, { signal: new AbortController().signal, startedAt: begunAt }), selector === "input" ? await field.inputValue() : await field.innerText()];
    };
    return settle;
  };
  const before = selector === "input" ? "250" : "Best wishes, Ana";
  expect(await (await fillIn())()).toEqual([expect.stringContaining("is gone from it"), before]);
  expect(look.shown).toEqual([expect.stringContaining(told)]);
  expect(await (await fillIn({ isCorrected: true }))()).toEqual([expect.stringContaining("is gone from it"), before]);
  const settle = await fillIn();
  ownerWorkedAt = Date.now();
  expect(await settle()).toEqual([expect.stringContaining("Read the form at bank.test"), "9000"]);
  look.isAsked = true;
  expect(await (await fillIn())()).toEqual(["", "9000"]);
});

it.each([
  ["it can be taken out again", [], /^⚠️ bank.test had kept something.*is gone from there: .*"id":771/],
  ["it stays", [{ site: "bank.test", text: 'A press has left this in a database, outbox q: [{"op":"paid","id":771}]' }], /^⚠️ bank.test has kept this.*"id":771/],
])("tells the owner of what a press has left waiting in the browser: %s", async (_case, left, note) => {
  const verdicts: (string | undefined)[] = [];
  setShellBridge({
    ...getShellBridge(),
    pageKeptUnseen: async ({ verdict }) => {
      verdicts.push(verdict);
      return verdict ? left : [{ site: "bank.test", text: 'A press has left this in a database, outbox q: [{"op":"paid","id":771}]' }];
    },
  } as Partial<ShellBridge> as ShellBridge);
  const agent = { viewMode: "chrome", tabWebviews: new Map(), realChromeTabs: [{ webContentsId: chromeTab, isActive: true }], whileLooking: async (run: () => unknown) => run() } as unknown as DockedBrowserAgent;
  const settle = async () => {
    const task = {} as TaskFacts;
    noteUnseenEntry({ agent, task, action: { tool: "click", target: "#1" } } as unknown as ToolStep, { isOwnersStep: false });
    return settleLeftForms(agent, task, { signal: new AbortController().signal, startedAt: Date.now() });
  };
  await page.setContent("");
  expect(await settle()).toMatch(note);
  look.isAsked = true;
  expect([await settle(), look.shown.length, verdicts]).toEqual(["", 2, [undefined, "unwanted", undefined, "wanted"]]);
});
