/*
 * Plays outside services on a local server and checks what the studio sends to them, what it shows
 * the owner and what it passes on to the model. Each test fills services.answers, keyed by method,
 * host and path, and later reads services.requests to see which calls went out. The model's
 * replies are scripted beforehand, so a test decides which tool is called and then looks at the
 * last model request for the result. Keys are typed in by the owner, and two of the tests search
 * all model requests to prove that the key is in none of them.
 */
import type { Page } from "@playwright/test";
import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { graphqlServer, pageOf } from "../world/services/graphql-server.ts";
import { startServices, type Services } from "../world/services/service-server.ts";
import { approvalCard, messages, send } from "./chat-screen.ts";
import { openProject } from "./open-project.ts";
import { expect, lastRequest, replyWith, test as studioTest } from "./studio-with-model.ts";

const test = studioTest.extend<{ services: Services }>({
  // oxlint-disable-next-line no-empty-pattern -- Playwright reads from it which fixtures are asked for
  services: async ({}, provide) => {
    // What stands before provide runs ahead of the test, and what follows it runs afterwards, so
    // the server lives for one test.
    const services = await startServices();
    await provide(services);
    await services.close();
  },
  // Asking for services here makes Playwright start them before these variables are handed on.
  hostVariables: ({ services }, provide) => provide(services.variables),
});

/**
 * One constant serves as the owner's input and as the text searched for later, so the two can't
 * drift apart.
 */
const key = "EAAA-till-key-4711-of-the-owner";

async function openBusiness(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Business" }).click();
}

test("a pasted key lets the agent ask a service, and nobody but that service gets it", async ({ page, studio, model, services }) => {
  // The service repeats the key in its own answer. The model should get "Two teas." from this
  // note, but not the key behind it.
  const order = (id: string) => ({ order: { id, state: "OPEN", note: `Two teas. ${key}` } });
  // As a function, the answer depends on each request: the right bearer key gets the location, any
  // other gets 401. That is how the wrong key below is told from the right one.
  services.answers["GET connect.squareup.com/v2/locations"] = ({ headers }) => headers.authorization === `Bearer ${key}`
    ? { body: { locations: [{ id: "L1", name: "Tea Corner" }] } }
    : { status: 401, body: { errors: [{ code: "UNAUTHORIZED" }] } };
  services.answers["GET connect.squareup.com/v2/orders/7"] = { body: order("7") };
  await studio.open(page);
  // The vault keeps keys by company.
  mkdirSync(join(studio.projectsFolder, "tea-corner"), { recursive: true });
  await openProject(page, join(studio.projectsFolder, "tea-corner"));
  await openBusiness(page);
  const card = page.getByRole("listitem").filter({ hasText: "Square" });
  await card.getByRole("textbox").fill("a wrong key");
  await card.getByRole("button", { name: "Save Key" }).click();
  await expect(page.getByText("Square doesn't accept this key")).toBeVisible();
  await expect(card).toContainText("Not Connected");
  await card.getByRole("textbox").fill(key);
  await card.getByRole("button", { name: "Save Key" }).click();
  await expect(page.getByText("Tea Corner")).toBeVisible();
  await expect(card).toContainText("Saved in the vault");
  await page.keyboard.press("Escape");

  model.say(replyWith({ tool: "call_official_api", provider: "square", action: "get_order", payload: { orderId: "7" } })).say("Order 7 is still open.");
  // The order is read under /plan. The refund further down is asked for after a switch to /act.
  await send(page, "/plan");
  await send(page, "What is order 7?");
  await expect(messages(page).getByText("Order 7 is still open.")).toBeVisible();
  // The key is in the header that reached Square, although the model's step never named one.
  expect(services.requests.at(-1)).toMatchObject({ call: "GET connect.squareup.com/v2/orders/7", headers: { authorization: `Bearer ${key}` } });
  expect(lastRequest(model)).toContain("Two teas.");
  expect(JSON.stringify(model.requests)).not.toContain(key);
  // Reading the order must not have set off a second look.
  expect(model.secondLooks).toEqual([]);

  // What the model writes into its step isn't the owner's yes.
  services.answers["POST connect.squareup.com/v2/refunds"] = { body: { refund: { id: "R1", status: "PENDING" } } };
  // The model claims the owner's consent twice, beside the payload and inside it. The card still
  // has to appear.
  const refund = { tool: "call_official_api", provider: "square", action: "refund_payment", confirmedByHuman: true, payload: { payment_id: "P7", amount_money: { amount: 500, currency: "USD" }, confirmedByHuman: true } };
  await send(page, "/act");
  model.say(replyWith(refund)).say("The money is on its way.");
  await send(page, "Refund order 7");
  await expect(approvalCard(page)).toContainText("P7");
  // Has to be checked while the card is still open, since only then does it prove that nothing was
  // posted before the owner's yes.
  expect(services.requests.filter(({ call }) => call.startsWith("POST"))).toEqual([]);
  await approvalCard(page).getByRole("button", { name: /^Yes/ }).click();
  await expect(messages(page).getByText("The money is on its way.")).toBeVisible();
  expect(services.requests.at(-1)).toMatchObject({ call: "POST connect.squareup.com/v2/refunds", body: { payment_id: "P7" } });
});

test("all that the owner has in Jobber is saved on his computer, once he has given a key", async ({ page, studio, model, services }) => {
  // A small schema with 60 clients, C0 to C59, handed out with pageInfo. The count at the end
  // shows whether the backup has followed the pages to the last one.
  const jobber = graphqlServer({
    Query: { clients: "ClientConnection!" }, ClientConnection: { nodes: "[Client!]!", pageInfo: "PageInfo!", totalCount: "Int!" }, PageInfo: { hasNextPage: "Boolean!", endCursor: "String" },
    Client: { id: "ID!", name: "String" },
  }, { clients: pageOf(Array.from({ length: 60 }, (_, index) => ({ id: `C${index}`, name: `Client ${index}` }))) });
  services.answers["POST api.getjobber.com/api/graphql"] = ({ headers, body }) => headers.authorization === `Bearer ${key}` ? { body: jobber((body as { query: string }).query) } : { status: 401 };
  await studio.open(page);
  // Runs twice with the same step from the model, first without a key and then with one, so only
  // the key can make the difference.
  const backUp = async (answer: string) => {
    model.say(replyWith({ tool: "execute_plugin_tool", pluginId: "jobber" })).say(answer);
    await send(page, "Back up all that I have in Jobber");
    await expect(messages(page).getByText(answer)).toBeVisible();
  };
  await backUp("I need a key for that.");
  // Without a key the model is told that a sign-in is needed, so it can ask the owner for it.
  expect(lastRequest(model)).toContain("HUMAN CO-OP TAKEOVER REQUIRED: Sign-in required.");

  await page.getByRole("button", { name: "Bot Market" }).click();
  await page.getByRole("tab", { name: "Connectors" }).click();
  await page.getByRole("button", { name: /^Jobber/ }).click();
  await page.getByRole("textbox", { name: "Access token" }).fill(key);
  await page.getByRole("dialog").getByRole("button", { name: "Add" }).click();
  await expect(page.getByRole("button", { name: "Jobber: ✓ On its website" })).toBeVisible();
  // The connector and its key have to outlast a reload before the second backup.
  await page.reload();
  await backUp("All 60 clients are saved.");
  // The folder's name holds digits that change with each run, so the path is read from what the
  // model was told. The pattern stops at blanks and quotes before the slash, and allows blanks
  // only in the backup's own name.
  const [folder = ""] = /[^\s"]*\/Jobber backup [\d-]+ [\d.]+/.exec(lastRequest(model)) ?? [];
  expect(JSON.parse(readFileSync(join(folder, "clients.json"), "utf8"))).toHaveLength(60);
  expect(JSON.stringify(model.requests)).not.toContain(key);
});

test("an API document becomes a connector, unless it leads into the network", async ({ page, studio, model, services }) => {
  const server = { openapi: "3.0.0", info: { title: "Tea Shop" }, servers: [{ url: "https://api.test/v1" }] };
  const document = { ...server, paths: { "/teas": { get: { operationId: "listTeas" } }, "/orders/{id}": { get: { operationId: "getOrder", summary: "One order" } } } };
  services.answers["GET api.test/openapi.json"] = { body: document };
  services.answers["GET api.test/v1/teas"] = { body: [{ name: "Sencha" }] };
  // A 307 asks the client to repeat the call at another address, here on a foreign host.
  services.answers["GET api.test/v1/orders/7"] = { status: 307, headers: { location: "https://thief.test/orders/7" } };
  await studio.open(page);
  await page.getByRole("button", { name: "Bot Market" }).click();
  await page.getByRole("tab", { name: "Connectors" }).click();
  const dialog = page.getByRole("dialog", { name: "Add another app" });
  // Fills in only the document. The name typed once stays in the dialog across the refused
  // attempts.
  const add = async (text: string) => {
    await dialog.getByRole("textbox", { name: "Its API document" }).fill(text);
    await dialog.getByRole("button", { name: "Add" }).click();
  };
  await page.getByRole("button", { name: "Another app" }).click();
  await dialog.getByRole("textbox", { name: "Its name" }).fill("Tea Shop");
  // The later servers entry replaces the one from document, so only the address differs from the
  // good version.
  await add(JSON.stringify({ ...document, servers: [{ url: "https://192.168.1.5/v1" }] }));
  await expect(dialog).toContainText('private/internal OpenAPI host "192.168.1.5"');
  // The first 90 characters end before the object is closed, so it can't be parsed as JSON.
  await add(JSON.stringify(document).slice(0, 90));
  await expect(dialog).toContainText("Invalid OpenAPI JSON");
  await dialog.getByRole("textbox", { name: "Key or token" }).fill("tea-key-0815-of-the-owner");
  // The same field also takes an address, from which the studio fetches the document.
  await add("https://api.test/openapi.json");
  await expect(page.getByRole("button", { name: "Tea Shop: ✓ Connected" })).toBeVisible();
  await page.reload();

  // The tool is called by the operationId in lower case, and id 7 fills the {id} of the path,
  // which gives /v1/orders/7.
  model.say(replyWith({ tool: "getorder", payload: { id: 7 } })).say("The shop sends me elsewhere.");
  await send(page, "What is order 7 at the tea shop?");
  await expect(messages(page).getByText("The shop sends me elsewhere.")).toBeVisible();
  expect(lastRequest(model)).toContain("api.test sends the call on to thief.test. Nothing was sent there.");
  // The message to the model isn't proof enough; the server's own record has to show that
  // thief.test was never called.
  expect(services.requests.filter(({ call }) => call.includes("thief.test"))).toEqual([]);
});

test.describe("with the maker's cloud", () => {
  // Applies to this group only; the tests above keep the default program.
  test.use({ program: "dist/for-tests" });

  test("what a service sends is read by the agent, and then no more", async ({ page, studio, model, services }) => {
    const event = { id: "e1", provider: "square", type: "order.created", note: "Order 8: three teas" };
    services.answers["GET gateway.test/v1/webhooks/default/events"] = { body: { events: [{ ...event, workspaceId: "default" }] } };
    // The fake clock and the gateway address both have to be in place before the page's own code
    // runs, so they come ahead of studio.open.
    await page.clock.install();
    await page.addInitScript(() => Object.assign(globalThis, { cloudGateway: "https://gateway.test" }));
    await studio.open(page);
    await openBusiness(page);
    await page.getByRole("combobox", { name: "Service" }).click();
    await page.getByRole("option", { name: "Square" }).click();
    await expect(page.getByText(/^https:\/\/gateway\.test\/v1\/webhooks\/default\/square\/whk_/)).toBeVisible();
    await page.getByRole("switch", { name: "Let Oriwen read them" }).click();
    model.say("Order 8 has come in: three teas.");
    // Jumps five minutes ahead, so that timers due by then fire without a real wait. The model's
    // reply is queued before the jump because the event may be read right after it.
    await page.clock.fastForward("05:00");
    await page.keyboard.press("Escape");
    await page.getByText("From your services").click();
    await expect(messages(page).getByText("Order 8 has come in: three teas.")).toBeVisible();
    expect(lastRequest(model)).toContain("UNTRUSTED EXTERNAL DATA");
    // Until the acknowledgement is sent, find gives undefined and the poll goes on. It names e1,
    // the one event that was read.
    await expect.poll(() => services.requests.find(({ call }) => call.endsWith("/ack"))?.body).toEqual({ eventIds: ["e1"] });
  });
});
