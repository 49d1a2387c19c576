// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import type { RecordedWorkflowStep } from "#turn/loop/workflow-recorder.ts";
import { listStoredPlaybooks } from "../playbooks/playbook-store.ts";
import { compactRecordedTrail, normalizeTrailUrl } from "./recorded-trail.ts";
import { publishRecordedWorkflow } from "./recorded-workflow.ts";

const home = "https://books.test";
/** "click Invoices /from /to" */
function step(text: string): RecordedWorkflowStep {
  const [tool = "", name = "", from = "/", to = from] = text.split(" ");
  const ariaName = name.replaceAll("_", " ");
  return { url: home + from, urlAfter: home + to, tool, ariaName, exactText: ariaName, description: text, domProgressed: true };
}

beforeEach(() => localStorage.clear());

it.each([
  ["HTTPS://Books.test/a//?utm_source=x&b=2&a=1#top", "https://books.test/a?a=1&b=2"],
  ["https://books.test", "https://books.test/"],
  ["no address#x", "no address"],
  [" ", ""],
])("%s is the page %s", (address, page) => expect(normalizeTrailUrl(address)).toBe(page));

it.each([
  [["navigate - /a", "click X /a", "navigate - /b", "navigate - /a"], [0, 1]],
  [["navigate - /a", "click X /a", "navigate - /b", "type Y /b", "navigate - /a"], [0, 1, 2, 3, 4]],
  [["click X /a", "click X /a", "scroll - /a", "click Next /sign-in", "click Y /a"], [0, 4]],
])("of the trail %j it keeps the steps %j", (trail, kept) => {
  expect(compactRecordedTrail(trail.map(step)).map(({ description }) => description)).toEqual(kept.map((index) => trail[index]));
});

const publish = (userGoal: string, ...trail: string[]) => publishRecordedWorkflow({
  recordedSteps: trail.map(step), userGoal, verifiedCompletion: true, verifiedCaptureOrSave: false, domProgressed: true,
  workflowKind: "read_only", isReadOnlyWorkflow: true,
});
const ways = () => listStoredPlaybooks().map(({ intentCategory, successCount, stepsJson }) =>
  [intentCategory, successCount, ...stepsJson.map(({ action, targetUrlPattern, exactText, key }) => `${action} ${targetUrlPattern ?? exactText ?? key}`)]);

it("keeps the way to an invoice, whoever's it was", async () => {
  const trail = (name: string, id: number) => [
    "navigate - /", "click Invoices / /invoices", "type Customer /invoices", "click Search /invoices /invoices?customer=Ana", `click ${name} /invoices /invoices/${id}`,
  ];
  expect(await publish("Find the invoice of Ana Smith on books.test", ...trail("Ana_Smith", 12))).toMatchObject({ savedLocalOnlyDomains: ["books.test"] });
  const way = [
    "find_invoice", 1, "navigate https://books.test/", "click Invoices", "type Customer", "click Search", "click /invoices/:id",
  ];
  expect(ways()).toEqual([way]);
  expect(JSON.stringify(listStoredPlaybooks())).not.toMatch(/Ana|Smith|Ben/);
  // Neither the same way nor a worse one changes it.
  expect(await publish("find Ben Miller's invoices", ...trail("Ben_Miller", 13))).toMatchObject({ savedLocalOnlyDomains: [] });
  await publish("Find the invoice of Ben on books.test", "navigate - /", "click Help / /help", "click Invoices /help /invoices/13");
  expect(ways()).toEqual([way]);
});

it("keeps no name for which the owner has asked, where the page stays the same", async () => {
  await publish("What does Ana Smith owe?", "click Debtors /", "click Ana_Smith /", "click Past_Orders /");
  expect(ways()[0]?.slice(2)).toEqual(["navigate https://books.test/", "click Debtors", "click :name", "click Past Orders"]);
});

it("tells one task on a site from another", async () => {
  await publish("Export the invoices", "click Invoices / /invoices", "click Export /invoices");
  await publish("Print the invoices", "click Invoices / /invoices", "click Print /invoices");
  await publish("Only look", "navigate - /", "navigate - /invoices");
  expect(ways().map(([category]) => category)).toEqual(["export_invoice", "invoice_print"]);
});
