// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, onTestFinished } from "vitest";
import { setTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import type { RecordedWorkflowStep } from "#turn/loop/workflow-recorder.ts";
import { findVerifiedHiveWorkflow } from "../playbooks/playbook-lookup.ts";
import { listStoredPlaybooks } from "../playbooks/playbook-store.ts";
import { withoutWrongTurns } from "../playbooks/wrong-turns.ts";
import { compactRecordedTrail, normalizeTrailUrl } from "./recorded-trail.ts";
import { publishRecordedWorkflow } from "./recorded-workflow.ts";

const home = "https://books.test";
/** "click Invoices /from /to" */
function step(text: string): RecordedWorkflowStep {
  // The text is cut at spaces, so a name has "_" for its own, and "-" fills the place where there
  // is none. Without a second address the step stays on its page, which matters to the search for
  // detours.
  const [tool = "", name = "", from = "/", to = from] = text.split(" ");
  const ariaName = name.replaceAll("_", " ");
  // The description keeps the text as written, by which a test finds the step again. Without
  // domProgressed the trail would drop it.
  return { url: home + from, urlAfter: home + to, tool, ariaName, exactText: ariaName, description: text, domProgressed: true };
}

// The tests read the whole list of learned ways, so each has to start without those of the one
// before.
beforeEach(() => localStorage.clear());

// Detours and repetitions are found by comparing these texts. Case, tracking, the order of the
// query, a slash at the end and the hash make no other page; what is no address loses just its
// hash.
it.each([
  ["HTTPS://Books.test/a//?utm_source=x&b=2&a=1#top", "https://books.test/a?a=1&b=2"],
  ["https://books.test", "https://books.test/"],
  ["no address#x", "no address"],
  [" ", ""],
])("%s is the page %s", (address, page) => expect(normalizeTrailUrl(address)).toBe(page));

// A return cuts the trail behind the last step taken on that page: in the first case this is step
// 1, so 2 and 3 go. Typing in between keeps everything. A click that stays on /b counts as a deed
// if the return ends the trail, as with "Genehmigen", but "More" is dropped because another step
// follows. The last case loses a repetition, a scroll and a step on a sign-in page.
it.each([
  [["navigate - /a", "click X /a", "navigate - /b", "navigate - /a"], [0, 1]],
  [["navigate - /a", "click X /a", "navigate - /b", "type Y /b", "navigate - /a"], [0, 1, 2, 3, 4]],
  [["navigate - /a", "click Ana /a /b", "click Genehmigen /b", "navigate - /a"], [0, 1, 2, 3]],
  [["navigate - /a", "click Help /a /b", "click More /b", "navigate - /a", "click X /a"], [0, 1, 4]],
  [["click X /a", "click X /a", "scroll - /a", "click Next /sign-in", "click Y /a"], [0, 4]],
])("of the trail %j it keeps the steps %j", (trail, kept) => {
  expect(compactRecordedTrail(trail.map(step)).map(({ description }) => description)).toEqual(kept.map((index) => trail[index]));
});

/**
 * One company is called like a menu item, "Invoices", and the first test below still expects
 * "click Invoices" to stay readable.
 */
const publishAs = (workflowKind: "read_only" | "mutation") => (userGoal: string, ...trail: string[]) => publishRecordedWorkflow({
  recordedSteps: trail.map(step), userGoal, verifiedCompletion: true, verifiedCaptureOrSave: false, domProgressed: true,
  workflowKind, isReadOnlyWorkflow: workflowKind === "read_only", companies: ["Tea Shop", "Oak", "Invoices"],
});
const publish = publishAs("read_only");
/**
 * Each way becomes one flat list: category, success count, then the steps from index 2 on. A step
 * shows its address if it has one, otherwise its text or key.
 */
const ways = () => listStoredPlaybooks().map(({ intentCategory, successCount, stepsJson }) =>
  [intentCategory, successCount, ...stepsJson.map(({ action, targetUrlPattern, exactText, key }) => `${action} ${targetUrlPattern ?? exactText ?? key}`)]);

it("keeps the way to an invoice, whoever's it was", async () => {
  const trail = (name: string, id: number) => [
    "navigate - /", "click Invoices / /invoices", "type Customer /invoices", "click Search /invoices /invoices?customer=Ana", `click ${name} /invoices /invoices/${id}`,
  ];
  expect(await publish("Find the invoice of Ana Smith on books.test", ...trail("Ana_Smith", 12))).toMatchObject({ savedLocalOnlyDomains: ["books.test"] });
  // The click on the customer is known by the address it led to, with ":id" for the number, so the
  // way serves any customer.
  const way = [
    "find_invoice", 1, "navigate https://books.test/", "click Invoices", "type Customer", "click Search", "click /invoices/:id",
  ];
  expect(ways()).toEqual([way]);
  // The list above shows a few fields only; this looks for the names in all that was stored.
  expect(JSON.stringify(listStoredPlaybooks())).not.toMatch(/Ana|Smith|Ben/);
  // Neither the same way nor a worse one changes it.
  expect(await publish("find Ben Miller's invoices", ...trail("Ben_Miller", 13))).toMatchObject({ savedLocalOnlyDomains: [] });
  // Three steps instead of five, but by way of Help: the known way stays, and so does its success
  // count of 1.
  await publish("Find the invoice of Ben on books.test", "navigate - /", "click Help / /help", "click Invoices /help /invoices/13");
  expect(ways()).toEqual([way]);
});

it("leads no company into the books of another one of the owner", async () => {
  await publish("Who hasn't paid?", "click Tea_Shop_Ltd /", "click Debtors /", "click Oak /", "click Oak_tables /");
  // Index 2 holds the opening navigation, which the trail itself doesn't have. "Tea Shop Ltd"
  // still counts as the company "Tea Shop", while "Oak tables" is more than the company "Oak" and
  // stays.
  expect(ways()[0]?.slice(3)).toEqual(["click :name", "click Debtors", "click :name", "click Oak tables"]);
});

it("keeps no name for which the owner has asked, where the page stays the same", async () => {
  // All clicks stay on "/", so no address can stand in for the customer as it does for an invoice.
  // The name is known from the task; "Past Orders" isn't in it and stays.
  await publish("What does Ana Smith owe?", "click Debtors /", "click Ana_Smith /", "click Past_Orders /");
  expect(ways()[0]?.slice(2)).toEqual(["navigate https://books.test/", "click Debtors", "click :name", "click Past Orders"]);
});

describe("of a way with wrong turns", () => {
  /** Each page has its menu, and what is pressed there. */
  const walk = (menu: string[], trail: string[]) => trail.map(step).map((taken) => {
    const onPage = trail.map(step).filter(({ url }) => url === taken.url).map(({ ariaName = "" }) => ariaName);
    // Menu items are shown on all pages, other names on the page where they are pressed. "Records"
    // and "Papers" never count as shown, as if they came up only once "Work" is pressed; that is
    // why "Work" has to stay before them.
    return { ...taken, wasShown: (name: string) => menu.includes(name) || (onPage.includes(name) && !["Records", "Papers"].includes(name)) };
  });
  const names = (menu: string[], ...trail: string[]) => withoutWrongTurns(walk(menu, trail)).map(({ ariaName }) => ariaName).join();

  // "Work" can be pressed from any page, so the pages before it could be left out. The last three
  // cases show what forbids that: something put into the cart, an open record such as /clients/12,
  // or a choice made.
  it.each([
    ["keeps what leads on", "Work,Records,Filter,New",
      ["click Help / /help", "click Work /help", "click Papers /help /papers", "click Make_one /papers", "click Work /papers", "click Records /papers /records", "click Filter /records", "click New /records"]],
    ["forgets a page that was left again", "Work,Records,New",
      ["click Help / /help", "click Show_more /help", "click Work /", "click Records / /records", "click New /records"]],
    ["keeps what was done there", "Tea,Add to cart,Work,Pay",
      ["click Tea / /tea", "click Add_to_cart /tea", "click Work /tea /cart", "click Pay /cart"]],
    ["keeps whose record was open", "Ana,Work,New", ["click Ana / /clients/12", "click Work /clients/12 /jobs", "click New /jobs"]],
    ["keeps what was chosen", "Tea,Size,Work,Pay", ["click Tea / /tea", "select Size /tea", "click Work /tea /cart", "click Pay /cart"]],
  ])("it %s", (_case, kept, trail) => expect(names(["Work", "Help"], ...trail)).toBe(kept));

  it("it keeps each page of a form", () => {
    // "Next" is shown on each page, so by its name alone the later ones could be reached from /1
    // at once. Each leads to another page, though, and all three must stay.
    const trail = ["click Next /1 /2", "click Next /2 /3", "click Blue /3", "click Next /3 /4"];
    expect(names(["Next"], ...trail)).toBe("Next,Next,Blue,Next");
  });
});

it("goes a known way without what was of no use the last time", async () => {
  await publish("Print the orders", "navigate - /", "click Lists /", "click Orders /", "click Print /");
  await publish("Print the orders", "click Orders /", "click Print /");
  // Five entries are the category, the success count and three steps.
  expect(ways()[0]).toHaveLength(5);
  await publish("Print the orders", "navigate - /", "click Orders /", "click Print /");
  expect(ways()[0]?.slice(2)).toEqual(["navigate https://books.test/", "click Orders", "click Print"]);
});

it("tells one task on a site from another", async () => {
  await publish("Export the invoices", "click Invoices / /invoices", "click Export /invoices");
  await publish("Print the invoices", "click Invoices / /invoices", "click Print /invoices");
  await publish("Make an invoice for Ana", "click New_invoice /invoices", "type Client /invoices", "type Price /invoices", "click Save /invoices");
  // Two bare navigations teach nothing, so four tasks leave three ways.
  await publish("Only look", "navigate - /", "navigate - /invoices");
  expect(ways().map(([category]) => category)).toEqual(["export_invoice", "invoice_print", "create_invoice"]);
});

it("takes no piece of a customer's name for a deed", async () => {
  await publish("Which orders are open?", "navigate - /", "click Orders / /orders", "click Open /orders");
  // "Post" is also a word for a deed. Taken as one, it would hide the known way from this
  // question, and publishing would add a second category beside "order".
  const ofPost = "Which orders of Hotel Post are open?";
  expect(findVerifiedHiveWorkflow(ofPost, home)?.intentCategory).toBe("order");
  await publish(ofPost, "navigate - /", "click Orders / /orders", "click Open /orders");
  expect(ways().map(([category]) => category)).toEqual(["order"]);
});

// Each row has a task, its trail, a prompt that must find the way and one that must not. Other
// customers, amounts and days make no difference, but another deed does, even if most words agree:
// "shipped" and "paid", or the price and the name of a lamp. "Show me the visits" shares its word
// with the trail, not with the task.
it.each([
  ["Mark the order of Ana Smith as shipped", ["click Ana_Smith /orders /orders/12", "click Mark_as_shipped /orders/12"], "Mark Bob's order as shipped", "Mark Bob's order as paid"],
  ["Book a table for 4 on Friday", ["click Reservations / /reservations", "type Name /reservations", "select People /reservations", "click Book /reservations"], "Book a table for 2 tomorrow", "Which tables are booked on Friday?"],
  ["Change the price of the lamp to 45", ["click Lamp /products /products/7", "type Price /products/7", "click Save /products/7"], "Change the price of the chair", "Change the name of the lamp"],
  ["Order 20 cups", ["click Shop / /shop", "click Cups /shop /shop/7", "click Place_order /shop/7"], "Order cups from the shop", "Where is my order?"],
  ["Place an order for 20 cups", ["click Shop / /shop", "click Cups /shop /shop/7", "click Place_order /shop/7"], "Place an order for 5 plates", "Cancel the order"],
  ["How many people came yesterday?", ["click Visits / /visits", "click Yesterday /visits"], "Show me the visits", "How many orders came yesterday?"],
])("having done %j by %j, it knows the way for %j, but not for %j", async (task, trail, same, other) => {
  await publishAs("mutation")(task, "navigate - /", ...trail);
  expect([same, other].map((prompt) => findVerifiedHiveWorkflow(prompt, home) !== null)).toEqual([true, false]);
});

it("goes no way through an app that another company's task has learned at the same local address", async () => {
  const known = async (name: string, button: string) => {
    setTaskAtWork({ project: { id: name, name, path: `/work/${name}` } } as TaskFacts);
    onTestFinished(() => setTaskAtWork(null));
    // Looked up before anything is published, so a way found here could only come from the other
    // company.
    const before = findVerifiedHiveWorkflow("Export the orders", "http://localhost:3000/admin");
    const recordedSteps = ["navigate - /admin", `click ${button} /admin`, "click Export /admin"].map(step)
      .map((taken) => ({ ...taken, url: taken.url.replace(home, "http://localhost:3000"), urlAfter: "http://localhost:3000/admin" }));
    await publishRecordedWorkflow({
      recordedSteps, userGoal: "Export the orders", verifiedCompletion: true, verifiedCaptureOrSave: false, domProgressed: true, workflowKind: "read_only", isReadOnlyWorkflow: true,
    });
    return [before, findVerifiedHiveWorkflow("Export the orders", "http://localhost:3000/admin")].map((way) => way?.stepsJson[1]?.exactText);
  };
  // The two run one after the other, so "Tea" has already learned its way when "Oak" looks and
  // finds none. Index 1 is the click after the navigation, whose label tells whose way was found.
  expect([await known("Tea", "Orders"), await known("Oak", "All_orders")]).toEqual([[undefined, "Orders"], [undefined, "All orders"]]);
});
