// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { listStoredPlaybooks, upsertSitePlaybook } from "#knowledge/playbooks/playbook-store.ts";
import { createDockedBrowserAgent } from "../../core/docked-browser-agent.ts";
import { makeLessons } from "./lessons.ts";
import { noteMissedTarget, rememberPage } from "./learned-way.ts";

const home = "https://books.test/";
const prompt = "Search the invoices of Ana on books.test";
let agent = createDockedBrowserAgent();

beforeEach(() => {
  localStorage.clear();
  upsertSitePlaybook({
    domain: "books.test", urlPathPattern: "/invoices", intentCategory: "invoice_search", intentSummary: "search invoices",
    stepsJson: [
      { action: "navigate", targetUrlPattern: home }, { action: "click", exactText: "Invoices" }, { action: "type", ariaName: "Search", exactText: "Search" },
      { action: "click", exactText: "Export" },
    ],
  });
});

/** Each step names what it presses; the page has these and no others. */
function runTask(steps: readonly string[], { text = prompt, hasSucceeded = true } = {}): string[] {
  agent = createDockedBrowserAgent();
  Object.assign(agent, makeLessons(agent));
  agent.lastUserPromptText = text;
  agent.currentUrl = home;
  const page = (labels: readonly string[]) => new Map(labels.map((label, index) => [String(index), { tagName: "a", label, href: "", snapshotUrl: home }]));
  for (const step of steps) {
    const label = step.replace("?", "");
    agent.lastSnapshotFingerprints = page(step.endsWith("?") ? [] : steps);
    if (step.endsWith("?")) noteMissedTarget(agent, label);
    else agent.learnFromStep({
      tool: label === "Search" ? "type" : "click", label, urlBefore: home,
      // Numbers stand for records.
      urlAfter: home + (/^\d+/.exec(label)?.[0] ?? ""),
      wasShown: rememberPage(agent),
    });
  }
  agent.endLearnedWay(hasSucceeded);
  const [way] = listStoredPlaybooks().filter(({ intentCategory }) => intentCategory === "invoice_search");
  return [`${way?.failCount} failures`, ...(way?.stepsJson ?? []).slice(1).map(({ exactText }) => exactText ?? "")];
}

it("takes over a new name after two clean runs, and the old one after two failures", () => {
  const old = ["0 failures", "Invoices", "Search", "Export"];
  const renamed = ["0 failures", "Bills", "Search", "Export"];
  expect(runTask(["Bills", "Search", "Export"])).toEqual(old);
  expect(runTask(["Invoices", "Search", "Export"])).toEqual(old);
  expect(runTask(["Invoices?", "Menu", "Bills", "Search", "Export"])).toEqual(renamed);
  expect(runTask(["Bills?"], { hasSucceeded: false })).toEqual(["1 failures", ...renamed.slice(1)]);
  expect(runTask(["Bills?"], { hasSucceeded: false })).toEqual(old);
});

it.each<[string, string[], string[], string?]>([
  ["the last button too", ["Invoices", "Search", "Save as file", "Log out"], ["Invoices", "Search", "Save as file"]],
  ["not what only leads to the button", ["Menu", "Invoices", "Search", "Export"], ["Invoices", "Search", "Export"]],
  ["nothing from another task", ["New", "Search", "Create"], ["Invoices", "Search", "Export"], "Create an invoice on books.test"],
  ["no count", ["Invoices (12)", "Search", "Export"], ["Invoices", "Search", "Export"]],
  ["no customer's name", ["12 Ana", "Search", "Export"], ["Invoices", "Search", "Export"]],
])("repairs %s", (_case, steps, way, text) => {
  for (let run = 0; run < 2; run += 1) expect(runTask(steps, { text }).slice(1)).toEqual(run === 0 ? ["Invoices", "Search", "Export"] : way);
});

it("learns each task by itself, and a proven run from its first step to its last", async () => {
  agent = createDockedBrowserAgent();
  Object.assign(agent, makeLessons(agent));
  const clickAll = (text: string, labels: readonly string[]) => {
    agent.resetTaskLoopGuards();
    agent.lastUserPromptText = text;
    agent.currentUrl = `${home}orders`;
    for (const label of labels) agent.learnFromStep({ tool: "click", label, urlBefore: agent.currentUrl, urlAfter: agent.currentUrl, wasShown: () => true });
  };
  clickAll("Look at the returns on books.test", ["Orders", "Returns"]);
  agent.endLearnedWay(true);
  clickAll("Print the orders of Ana on books.test", ["Orders", "Newest", "Print"]);
  agent.learnFromActivity({ actionType: "click", summary: "Exported", url: agent.currentUrl, status: "completed" });
  agent.endLearnedWay(true);
  const ways = () => listStoredPlaybooks().slice(1).map(({ intentCategory, stepsJson }) => [intentCategory, ...stepsJson.map(({ exactText }) => exactText)]);
  await vi.waitFor(() => expect(ways()).toEqual([["route:/orders", "Orders", "Newest", "Print"], ["order_print", "Orders", "Newest", "Print"]]));
});

it("gives up a way that tasks no longer go", () => {
  for (const failures of [1, 2]) expect(runTask(["Reports", "Year", "Print"])[0]).toBe(`${failures} failures`);
});
