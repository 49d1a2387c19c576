// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { resultOf } from "#agent/browser/actions/step-result.ts";
import { addressLabel, readingStart } from "#agent/browser/snapshot/reading-marks.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { captureScreenshotDhash } from "./screen-hash.ts";
import { LoopWatch } from "./loop-watch.ts";

vi.mock("./screen-hash.ts");
// Set anew before each test, or the pictures of one test would carry over into the next.
beforeEach(() => void vi.mocked(captureScreenshotDhash).mockResolvedValue(""));

const url = "https://shop.test/orders";
let reading = 0;
/** No two readings of a page are the same to the letter. */
const page = (text: string) => {
  // Tag, element number and clock time change with the counter, and LoopWatch strips all three
  // before it compares. Two readings with the same text therefore count as one finding.
  const tag = `untrusted_external_data_${++reading}a`;
  return `${readingStart}\n${addressLabel}${url}\n<${tag}>\n#${reading} button "Next"\n12:00:${10 + (reading % 50)}\n${text}\n</${tag}>`;
};
const run = async (steps: [AgentAction, string][]) => {
  const watch = new LoopWatch();
  const levels: string[] = [];
  for (const [action, result] of steps) {
    // The steps must run one after the other, since each check builds on what the watch remembers.
    // The address never changes, so only the check for a single page can raise the level.
    levels.push((await watch.check({ action, result: resultOf(result), urlBefore: url, urlAfter: url })).level);
  }
  return levels;
};
const twenty = (step: (index: number) => [AgentAction, string]) => run(Array.from({ length: 20 }, (_, index) => step(index)));

// Most rows bring new text or a new entry each time. The downloads bring neither after the first,
// but their targets differ, so no action repeats. Twenty waits stay under the limit of 30, and a
// reading straight after a wait isn't counted.
it.each<[string, (index: number) => [AgentAction, string]]>([
  ["filling in fields", (index) => [{ tool: "type", target: `Field ${index}`, text: "a" }, `✅ Typed.\n\n${page(`Field ${index} = a`)}`]],
  ["writing where the page shows nothing of it", (index) => [{ tool: "type", target: "Document", text: `Line ${index}` }, `✅ Typed.\n\n${page("")}`]],
  ["scrolling through a long list", (index) => [{ tool: "scroll" }, `✅ Scrolled down.\n\n${page(`Order ${index}`)}`]],
  ["turning pages", (index) => [{ tool: "click", target: "Next" }, `✅ Clicked "Next".\n\n${page(`Page ${index} of 30`)}`]],
  ["downloading one file after the other", (index) => [{ tool: "click", target: `Invoice ${index}` }, `✅ Clicked.\n\n${page("Invoices")}`]],
  ["waiting for an export", () => [{ tool: "wait", waitMs: 60_000 }, page("Your export is being prepared")]],
  ["waiting and looking", (index) => [{ tool: index % 2 ? "read_page" : "wait" }, page("Your export is being prepared")]],
  ["reading files meanwhile", (index) => [{ tool: "read_code_range", target: `${index}.ts` }, `BLOCKED = ${index}`]],
])("twenty steps of %s are no loop", async (_case, step) => {
  expect(new Set(await twenty(step))).toEqual(new Set(["none"]));
});

it("takes a picture that changes for progress, but not a blinking cursor", async () => {
  const move = () => twenty(() => [{ tool: "scroll" }, page("Map")]);
  // The two prints differ in one bit (ff against fd), within the five that still make one screen.
  // The first scroll counts as news for its text, and the eight after it reach the halt.
  vi.mocked(captureScreenshotDhash).mockImplementation(async () => (Math.random() < 0.5 ? "00ff00ff00ff00ff" : "00ff00ff00ff00fd"));
  expect(await move()).toContain("halt");
  let print = 0n;
  // A fixed sequence rather than chance: the prints are the same in each run, so no unlucky pair
  // can come too close and fail the test.
  vi.mocked(captureScreenshotDhash).mockImplementation(async () => (print = (print * 6364136223846793005n + 1442695040888963407n) % 2n ** 64n).toString(16));
  expect(new Set(await move())).toEqual(new Set(["none"]));
});

it.each<[string, (index: number) => [AgentAction, string]]>([
  ["reading", () => [{ tool: "read_page" }, page("Nothing new")]],
  ["failing", () => [{ tool: "click", target: "Save" }, "❌ Save can't be seen."]],
  ["saving what a form doesn't take", () => [{ tool: "click", target: "Save" }, `✅ Clicked.\n\n${page("[ACTIVE PAGE ALERTS]:\nName is required")}`]],
  ["asking for what is refused", () => [{ tool: "click", target: "#4" }, `[STALE — ABORTED BEFORE CLICKING]: No.\n\n${page("Form")}`]],
])("%s the same again and again is one", async (_case, step) => {
  const levels = await twenty(step);
  // Index 3 is the fourth step, the earliest that can warn. As indexOf gives -1 for a missing
  // level, this also proves that a warning came.
  expect(levels.indexOf("warn")).toBeGreaterThan(2);
  expect(levels.indexOf("halt")).toBeGreaterThan(levels.indexOf("warn"));
  // Readings halt at index 8: the first is news, and the next eight are fruitless looks.
  expect(levels.indexOf("halt")).toBeLessThan(12);
});

it.each<[string, string, string]>([
  ["a button that does nothing", "Continue", url],
  ["one file after the other", "", ""],
])("help is asked for where the agent presses %s", async (_case, button, stuckOn) => {
  const watch = new LoopWatch();
  // The first press brings the page as news, and the second is the first dead one. From the third
  // on, the last two steps name the same page, which stuckOn needs. Changing targets are never the
  // same press, so they leave it empty.
  for (let index = 0; index < 4; index += 1) {
    const action = { tool: "click", target: button || `Invoice ${index}` };
    await watch.check({ action, result: resultOf(`✅ Clicked.\n\n${page("Choose a day")}`), urlBefore: url, urlAfter: url });
  }
  expect(watch.stuckOn).toBe(stuckOn);
});
