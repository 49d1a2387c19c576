/*
 * Has the studio inspect websites and a program, then checks the reports and what is built from
 * them. Each test queues the model's tool calls, sends the owner's message and waits for the
 * closing text, after which the dock, the chat's card and the project folders can be examined. The
 * second test is one long sequence: its later rounds rely on the site opened and the projects made
 * earlier.
 */
import type { Page } from "@playwright/test";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

const dock = (page: Page) => page.getByRole("complementary", { name: "Dock" });
/**
 * Every inspection in a conversation can leave such a card, so the last one is the one that
 * belongs to the current round.
 */
const card = (page: Page) => messages(page).getByRole("article").filter({ hasText: "lamps.test?" }).last();

test("the owner sees what a shop is made of, and none of its customers", async ({ page, studio, model }) => {
  await studio.open(page);
  model.say(replyWith({ tool: "navigate", url: "http://lamps.test/orders" })).say("It is open.");
  await send(page, "Open http://lamps.test/orders");
  await waitForReply(page, "It is open.");
  await send(page, "/inspect");
  await expect(page.getByText(/X-Ray scanned .*: \d+ colors, 3 ERD tables, 4 routes\./)).toBeVisible();
  const report = dock(page).getByRole("region", { name: "X-Ray report" });
  // A value may stand in several places of the report, and Playwright refuses an assertion on
  // visibility that matches more than one element; hence `first`.
  for (const part of ["#8c2f39", "Georgia", "orderedAt", "/api/orders", "/customers/:id"]) await expect(report.getByText(part).first()).toBeVisible();
  await report.getByText("/api/orders").click();
  await expect(report.getByText(/customer\.email/)).toBeVisible();
  // The report may name a field such as `customer.email`, as checked above, but none of the values
  // in it.
  await expect(report).not.toContainText(/Ana|Smith|Miller|home\.test|58|Desk/);

  // The host doesn't keep what he wants of others' apps.
  await dock(page).getByRole("combobox", { name: "What may be taken over" }).click();
  await page.getByRole("option", { name: "The same look" }).click();
  await studio.restart();
  // The whole block is repeated, message included, since a command sent soon after the restart may
  // not show the expected mode. The inner limit of five seconds ends a fruitless try so that the
  // next can begin.
  await expect(async () => {
    await send(page, "/inspect");
    await expect(page.getByText(/X-Ray scanned \(🧬 1:1 Clone\)/)).toBeVisible({ timeout: 5000 });
  }).toPass();
});

test("what the agent has inspected is built where the owner says, and only what he wants of it", async ({ page, studio, model }) => {
  await studio.open(page);
  model.say(replyWith({ tool: "create_coding_project", name: "Tea Shop" })).say("It is there.");
  await send(page, "Make a project called Tea Shop");
  await waitForReply(page, "It is there.");

  model
    .say(replyWith({ tool: "xray_inspect_web", url: "http://lamps.test/orders" }))
    .say(replyWith({ tool: "xray_compare_project_gap", query: "orders" }))
    .say("It has a list of orders.");
  await send(page, "X-ray http://lamps.test/orders and add its features to our shop");
  await waitForReply(page, "It has a list of orders.");
  expect(lastRequest(model)).toContain("Active Project: Tea Shop (7 indexed AST modules)");
  await expect(card(page).getByRole("radio", { name: "In my project" })).toBeChecked();
  // Clicked to leave this item out; the request that builds the list must then lack it, while the
  // specification still has the orders.
  await card(page).getByRole("checkbox", { name: "Data: visits" }).click();
  model.say(replyWith({ tool: "write_code_file", filePath: "src/orders.ts", content: "export const orders = [];\n" })).say("The list is built.");
  await card(page).getByRole("button", { name: "Build it" }).click();
  await waitForReply(page, "The list is built.");
  const teaShop = join(studio.projectsFolder, "tea-shop");
  expect(existsSync(join(teaShop, "src/orders.ts"))).toBe(true);
  // `[^]*` matches across line breaks, so the orders may stand anywhere below the title.
  expect(readFileSync(join(teaShop, "CLEAN_ROOM_SPEC.md"), "utf8")).toMatch(/^# Specification: lamps\.test\n[^]*- Data: orders: [^]*object customer/);
  expect(lastRequest(model)).not.toContain("Data: visits (");

  // No address this time: the tool has to take the site that is already open.
  model.say(replyWith({ tool: "xray_inspect_web" })).say("The same again.");
  await send(page, "X-ray this site again and rebuild it from scratch as a new project");
  await waitForReply(page, "The same again.");
  model.say("I begin.");
  await card(page).getByRole("textbox", { name: "Name" }).fill("Lamp Office");
  await card(page).getByRole("button", { name: "Build it" }).click();
  await waitForReply(page, "I begin.");
  expect(existsSync(join(studio.projectsFolder, "lamp-office/CLEAN_ROOM_SPEC.md"))).toBe(true);

  model.say(replyWith({ tool: "xray_inspect_web" })).say("Once more.");
  await send(page, "X-ray this site again and clone the layout");
  await waitForReply(page, "Once more.");
  // Counted before the refusal and compared at the end, which proves that building nothing costs
  // no request to the model, not even after the reload.
  const requests = model.requests.length;
  await card(page).getByRole("radio", { name: "No" }).click();
  await card(page).getByRole("button", { name: "Build nothing" }).click();
  await page.reload();
  await expect(messages(page).getByText("Nothing like lamps.test is built")).toBeVisible();
  await expect(messages(page).getByRole("button", { name: /^Build/ })).toHaveCount(0);
  expect(model.requests).toHaveLength(requests);
});

test("a program is taken apart, also when the tools for it die on the way", async ({ page, studio, model }) => {
  await studio.open(page);
  // The Node program that runs this test, so the file surely exists wherever the test does.
  model.say(replyWith({ tool: "xray_inspect_binary", query: process.execPath })).say("It is a program for Linux.");
  await send(page, "Reverse engineer the program node");
  await waitForReply(page, "It is a program for Linux.");
  expect(lastRequest(model)).toContain("Architecture & Stack");
  await expect(dock(page).getByRole("heading", { name: "Libraries" })).toBeVisible();

  await dock(page).getByRole("tab", { name: "File" }).click();
  const run = dock(page).getByRole("button", { name: "Look inside: Program or library" });
  await run.click();
  await expect(dock(page).getByText(/program for \w+,/)).toBeVisible();
  // The dock's text names the process of the analysis server. Without a match this becomes NaN,
  // which `process.kill` rejects with an error instead of signalling some other process.
  const server = Number(/process (\d+)/.exec(await dock(page).innerText())?.[1]);
  // A frozen server can't finish the next call, so the call is certain to be under way when the
  // server is killed. Without this, a quick answer could arrive first.
  process.kill(server, "SIGSTOP");
  await run.click();
  await expect(dock(page).getByText(/Running ABI-safe/)).toBeVisible();
  process.kill(server, "SIGKILL");
  await expect(dock(page).getByText("⚠️ The analysis server has ended during the call. The next call starts it again.")).toBeVisible();
  // Nothing restarts the server by hand here: this call has to do it and then finish as usual.
  await run.click();
  await expect(dock(page).getByText(/completed in/)).toBeVisible();
});
