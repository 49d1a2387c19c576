import { expect, it } from "vitest";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { LoopWatch } from "./loop-watch.ts";

const url = "https://shop.test/orders";
let reading = 0;
/** No two readings of a page are the same to the letter. */
const page = (text: string) => {
  const tag = `untrusted_external_data_${++reading}a`;
  return `[🛡️ ACTIVE PROJECT & COMPANY LOCK]: Company="A"\nCURRENT URL: ${url}\n<${tag}>\n#${reading} button "Next"\n12:00:${10 + (reading % 50)}\n${text}\n</${tag}>`;
};
const run = (steps: [AgentAction, string][]) => {
  const watch = new LoopWatch();
  return steps.map(([action, result]) => watch.check({ action, result, urlBefore: url, urlAfter: url }, result.startsWith("❌")).level);
};
const twenty = (step: (index: number) => [AgentAction, string]) => run(Array.from({ length: 20 }, (_, index) => step(index)));

it.each<[string, (index: number) => [AgentAction, string]]>([
  ["filling in fields", (index) => [{ tool: "type", target: `Field ${index}`, text: "a" }, `✅ Typed.\n\n${page(`Field ${index} = a`)}`]],
  ["writing where the page shows nothing of it", (index) => [{ tool: "type", target: "Document", text: `Line ${index}` }, `✅ Typed.\n\n${page("")}`]],
  ["scrolling through a long list", (index) => [{ tool: "scroll" }, `✅ Scrolled down.\n\n${page(`Order ${index}`)}`]],
  ["turning pages", (index) => [{ tool: "click", target: "Next" }, `✅ Clicked "Next".\n\n${page(`Page ${index} of 30`)}`]],
  ["downloading one file after the other", (index) => [{ tool: "click", target: `Invoice ${index}` }, `✅ Clicked.\n\n${page("Invoices")}`]],
  ["reading files meanwhile", (index) => [{ tool: "read_code_range", target: `${index}.ts` }, `BLOCKED = ${index}`]],
])("twenty steps of %s are no loop", (_case, step) => {
  expect(new Set(twenty(step))).toEqual(new Set(["none"]));
});

it.each<[string, (index: number) => [AgentAction, string]]>([
  ["reading", () => [{ tool: "read_page" }, page("Nothing new")]],
  ["failing", () => [{ tool: "click", target: "Save" }, "❌ Save can't be seen."]],
  ["asking for what is refused", () => [{ tool: "click", target: "#4" }, `[STALE — ABORTED BEFORE CLICKING]: No.\n\n${page("Form")}`]],
])("%s the same again and again is one", (_case, step) => {
  const levels = twenty(step);
  expect(levels.indexOf("warn")).toBeGreaterThan(2);
  expect(levels.indexOf("halt")).toBeGreaterThan(levels.indexOf("warn"));
  expect(levels.indexOf("halt")).toBeLessThan(12);
});
