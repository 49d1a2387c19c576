// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { parseBlueprintMarkdown } from "#plans/blueprint/parse-blueprint.ts";
import { bringLaterParts } from "#platform/later-part.ts";
import { PlanText } from "./PlanText.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let root: Root;
const onToggleStep = vi.fn<(position: number) => Promise<void>>();
const onOpenFile = vi.fn<(path: string) => void>();
beforeAll(bringLaterParts);
// Each test draws into a container of its own. Unmounting empties it afterwards, so the searches
// through the whole document find only what the current test shows.
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement("div")));
});
afterEach(() => act(async () => root.unmount()));

const show = (markdown: string) =>
  act(async () => root.render(<PlanText markdown={markdown} onToggleStep={onToggleStep} onOpenFile={onOpenFile} />));
/**
 * A selector that finds nothing is passed over silently, so a missing element shows up in the
 * expectation that follows.
 */
const click = (selector: string) => act(async () => document.querySelector<HTMLElement>(selector)?.click());

it("ticks the step that was clicked, whatever stands around it", async () => {
  // Each step is named after its position, 0 to 93. The boxes in the code fence and in the quote
  // mustn't count. The 90 steps with blank lines between them make the plan long enough to be cut
  // without a heading, and the two equal headings need different section keys.
  const plan = [
    "# Plan", "+ [ ] Step 0", "", "```ts title=a.ts", "- [ ] code", "```", "> - [ ] quoted", "",
    ...Array.from({ length: 90 }, (_, index) => [`${index}. [~] Step ${index + 1}`, ""]).flat(),
    "## Same", "- [x] **Step** 91", "## Same", "> a", "* [/] Step 92", "  - [ ] Step 93",
  ].join("\n");
  await show(plan);
  const boxes = [...document.querySelectorAll<HTMLInputElement>("input[type=checkbox]")];
  expect(boxes).toHaveLength(94);
  const { checklist } = parseBlueprintMarkdown(plan);
  for (const box of boxes) {
    // Read before the click, because clicking changes the box itself.
    const status = box.checked ? "done" : box.indeterminate ? "in_progress" : "pending";
    await act(async () => box.click());
    // If no call has come yet, -1 gives "Step -1", which matches no label. If a later click goes
    // unreported, the previous position is compared and fails as well.
    const position = onToggleStep.mock.lastCall?.[0] ?? -1;
    expect(`Step ${position}`).toBe(box.getAttribute("aria-label"));
    expect(status).toBe(checklist[position]?.status);
  }
});

it("opens the files that it names, and loads pictures from elsewhere only on a click", async () => {
  await show("[MODIFY] `.\\src\\pay.ts`, not `pay()`\n\n![Map](https://evil.test/a.png?secret)");
  expect(document.querySelector("[data-tone=waiting]")?.textContent).toBe("MODIFY");
  // The path has become a button, so `pay()` is the one piece left as code.
  expect(document.querySelectorAll("code")).toHaveLength(1);
  await click("[title^='Open src/pay.ts']");
  expect(onOpenFile).toHaveBeenCalledExactlyOnceWith("src/pay.ts");

  // Until the click, a button stands in for the picture, so nothing is fetched.
  expect(document.querySelector("img")).toBeNull();
  await click("button[title=Map]");
  expect(document.querySelector("img")?.src).toBe("https://evil.test/a.png?secret");
});
