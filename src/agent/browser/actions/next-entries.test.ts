// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { PressedElement } from "../../in-page/pressed/read-pressed.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { noElement } from "./guards/step-facts.ts";
import { entriesAfter } from "./next-entries.ts";

const elements: Record<string, Partial<PressedElement>> = {
  1: { label: "Name" }, 2: { label: "Price" }, 3: { label: "Shelf" }, 4: { label: "Visible" }, 5: { button: "Save", use: "form" },
  6: { button: "Delete client" }, 7: { button: "Next", use: "link", address: "https://shop.test/2" },
};
const reads = vi.hoisted(() => vi.fn());
vi.mock("../page/script-methods.ts", async (load) => ({
  ...(await load<object>()),
  callInPage: async (_agent: unknown, _name: string, [, number = ""]: string[]) => {
    reads(number);
    return { ok: true, value: { ...noElement, id: number, ...elements[number] } };
  },
}));

const type = (target: string, text: string) => ({ tool: "type", target, text });
const click = (target: string) => ({ tool: "click", target });

it.each<[what: string, next: AgentAction[], seen: string[]]>([
  ["a whole form and its button", [type("#2", "49"), { tool: "select", target: "#3", text: "B" }, click("#4"), click("#5")], ["2", "3", "4", "5"]],
  ["the rows of a column", [{ ...type("#1", "a"), submit: true }, { ...type("#2", "b"), submit: true }], ["1", "2"]],
  ["what comes before a deletion", [type("#2", "49"), click("#6"), click("#5")], ["2"]],
  ["what comes before another page", [click("#4"), click("#7"), click("#5")], ["4"]],
  ["what comes before a paste", [{ tool: "type", target: "#2", fromClipboard: true }, click("#5")], []],
  ["what comes before another tool", [type("#2", "49"), { tool: "navigate", url: "https://shop.test/" }, click("#5")], ["2"]],
])("sees %s together, and reads each but once", async (_what, nextActions, seen) => {
  const agent = createDockedBrowserAgent();
  agent.addTab({ url: "https://shop.test/new" });
  const step = { agent, action: type("#1", "Lamp"), nextActions, task: { sessionId: "form", ownersWords: "" } as TaskFacts, signal: new AbortController().signal };
  const found = async () => (await entriesAfter(step)).map(({ facts }) => facts.element.id);
  expect(await found()).toEqual(seen);
  reads.mockClear();
  expect(await found()).toEqual(seen);
  expect(reads.mock.calls.flat().filter((number) => seen.includes(number))).toEqual([]);
});
