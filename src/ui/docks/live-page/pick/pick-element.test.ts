// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { pageLeftError } from "#common/operations/docked-view-operations.ts";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import { setShellBridge } from "#platform/shell/shell-bridge.ts";
import { completeCard, getCardScopedFiles } from "#workbench/card-context/visual-card.ts";
import type { LiveWebviewHandle } from "../LiveWebview.tsx";
import { elementPickerScript, endPickerScript } from "./element-picker-script.ts";
import { pickElement } from "./pick-element.ts";

// The script runs in this window as it would in the page.
const run = (script: string) => new Function(`return ${script}`)() as Promise<{ ok: true; value: Record<string, unknown> | null }>;
/**
 * A dispatched event is never trusted, and the picker ignores clicks that aren't. An own property
 * hides the read-only `isTrusted` so that the press can pass for the owner's.
 */
function press(selector: string, isTrusted = true): void {
  const click = new MouseEvent("click", { bubbles: true, composed: true, cancelable: true });
  document.querySelector(selector)?.dispatchEvent(Object.defineProperty(click, "isTrusted", { value: isTrusted }));
}
/**
 * The picker hangs its outline directly on the root element, so a DIV among the root's children
 * means that one is still there.
 */
const boxes = () => [...document.documentElement.children].filter(({ tagName }) => tagName === "DIV").length;

beforeEach(() => {
  document.body.innerHTML = `
    <button id="pay" data-testid="pay-now"> Pay </button>
    <i id="icon"></i><p>Total</p>`;
});

// The rows follow the order in which a selector is chosen: the test id even where there is an id,
// then the tag with its id, then the bare tag.
test.each([
  ["#pay", { selector: '[data-testid="pay-now"]', tagName: "button", textSnippet: "Pay", dataTestId: "pay-now" }],
  ["#icon", { selector: "i#icon" }],
  ["p", { selector: "p", textSnippet: "Total", dataVyraSource: null, debugOwnerStack: null }],
])("a click on %s tells what it is, and does nothing else in the page", async (selector, told) => {
  const clicked = vi.fn();
  document.body.addEventListener("click", clicked, { once: true });
  const picked = run(elementPickerScript);
  // The picker has to ignore this untrusted click. It is aimed at the root because its event
  // doesn't pass through the body, and so doesn't use up the listener that works once.
  press("html", false);
  press(selector);
  expect(await picked).toMatchObject({ ok: true, value: told });
  expect([clicked.mock.calls.length, boxes()]).toEqual([0, 0]);
  // The same click now reaches the body, which shows that the picker took its listeners away when
  // it ended.
  press(selector);
  expect(clicked).toHaveBeenCalledOnce();
});

test("Escape, the next picker and the studio end a picker without a choice", async () => {
  // Starting the second runs the cleanup that the first left on the window, so the first resolves
  // to null without any key.
  const [first, second] = [run(elementPickerScript), run(elementPickerScript)];
  expect(await first).toEqual({ ok: true, value: null });
  // No `isTrusted` is needed here, since the picker checks it for presses and clicks but not for
  // keys.
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  expect(await second).toEqual({ ok: true, value: null });
  const third = run(elementPickerScript);
  void run(endPickerScript);
  expect(await third).toEqual({ ok: true, value: null });
  expect(boxes()).toBe(0);
});

/**
 * What the page tells by default; each row below overrides only the fields it is about.
 */
const inPage = { route: "/cart", selector: "button", tagName: "button", textSnippet: "Pay", dataVyraSource: null, debugOwnerStack: null, creationStacks: [], fiberComponentNames: ["Button"], dataTestId: null };
/**
 * Two frames can be read from this: the first line has no position, and the last is cut off at the
 * marker where the framework's own work begins.
 */
const creationStack = `Error: react-stack-top-frame
    at exports.jsxDEV (http://localhost:5173/node_modules/.vite/deps/jsx.js:1:2)
    at Button (http://localhost:5173/src/Button.tsx:4:25)
    at Object.react_stack_bottom_frame (http://localhost:5173/node_modules/.vite/deps/react-dom.js:1:1)`;

// Each row leads to the file by another way: a creation stack, an address, a path on the disk, the
// words on the page. The last names a path that climbs out of the project, so the result falls
// back on the file from the request, without a line and in tier 2.
test.each([
  ["where its maps lead", { creationStacks: [creationStack] }, { componentName: "Button", filePath: "app/(shop)/page.tsx", line: 3, resolutionTier: 1 }],
  ["an address", { dataVyraSource: "http://localhost:5173/src/Pay.tsx:7" }, { filePath: "src/Pay.tsx", line: 7 }],
  ["a path on the disk", { debugOwnerStack: "at Pay (/home/ana/shop/src/Pay.tsx:7)" }, { componentName: "Pay", filePath: "src/Pay.tsx", line: 7 }],
  ["a page without a build", { tagName: "h2", textSnippet: "Opening hours", fiberComponentNames: [] }, { componentName: "index", filePath: "index.html", line: 5 }],
  ["words that its source writes otherwise", { tagName: "a", textSnippet: "TEA & Cakes", fiberComponentNames: [] }, { filePath: "index.html", line: 9 }],
  ["a file outside the project", { dataVyraSource: "../../.ssh/id:1" }, { filePath: "src/Button.tsx", line: null, resolutionTier: 2 }],
])("the source is named as the project names it: %s", async (_, told, source) => {
  const livePageFindSource = vi.fn<ShellBridge["livePageFindSource"] & object>(async () => ({ ok: true, source: { filePath: "app/(shop)/page.tsx", line: 3, frame: 1 } }));
  const livePageFindStyles = async ({ filePath }: { filePath: string }) => ({ ok: true as const, styleFiles: [`${filePath}.css`] });
  // "Opening hours" stands in notes.md as well, and comes first there, yet the row expects
  // index.html.
  const matches = [{ filePath: "notes.md", line: 1, text: "Opening hours" }, { filePath: "index.html", line: 5, text: "<main><h2>Opening hours</h2>" }, { filePath: "index.html", line: 9, text: "<a>Tea &amp; <b>Cakes</b></a>" }];
  const coderSearchCode: ShellBridge["coderSearchCode"] = async ({ query, isPattern }) =>
    ({ ok: true, matches: matches.filter(({ text }) => (isPattern ? new RegExp(query, "i").test(text) : text.includes(query))), isCut: false });
  setShellBridge({ livePageFindSource, livePageFindStyles, coderSearchCode } as Partial<ShellBridge> as ShellBridge);
  // The first call fails as if the page had been left, so each row also needs the picker to be
  // started again.
  const executeJavaScript = vi.fn<LiveWebviewHandle["executeJavaScript"]>()
    .mockRejectedValueOnce(new Error(pageLeftError))
    .mockResolvedValue({ ok: true, value: { ...inPage, ...told } });
  const page = { executeJavaScript, focus: vi.fn(), getURL: () => "http://localhost:5173/cart" } as Partial<LiveWebviewHandle> as LiveWebviewHandle;
  // `cwd` is the part that has to go from the path on the disk to leave "src/Pay.tsx".
  const request = { cwd: "/home/ana/shop", files: ["src/Button.tsx"], signal: new AbortController().signal };
  const picked = await pickElement(page, request);
  expect(picked).toMatchObject({ route: "/cart", ...source });
  // He may say "bigger" while the agent is held to his section: the button's looks belong to the button.
  const locked = completeCard({ files: ["src/Cart.tsx"], pickedElement: picked }, { activeCard: null, lastGreenCheckpointTag: null });
  // A source of tier 1 joins the card's own file together with its stylesheet; the tier 2 guess
  // must not widen what the agent may write to.
  expect(getCardScopedFiles(locked)).toEqual(picked?.resolutionTier === 1 ? ["src/Cart.tsx", picked.filePath, `${picked.filePath}.css`] : ["src/Cart.tsx"]);
  // Not each row asks the bridge for a source. Where one does, both readable frames of the stack
  // must have been sent.
  const [asked] = livePageFindSource.mock.calls;
  if (asked) expect(asked[0].frames).toHaveLength(2);
});
