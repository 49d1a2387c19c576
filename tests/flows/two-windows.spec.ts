/*
 * Checks how windows of one browser, and in one test a second browser, behave while tasks run side
 * by side. Pages of the same context share storage, so these tests ask what must be common to
 * them, such as running work, approvals and stopping, and what must stay with one window, such as
 * a wish or the chosen company. All windows draw on one queue of model replies. The tests
 * therefore wait for a certain number of requests before another window sends something, or the
 * replies would go to the wrong one.
 */
import { mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { approvalCard, messages, send } from "./chat-screen.ts";
import { openProject } from "./open-project.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

test("a wish in one window allows nothing in another", async ({ page, context, studio, model }) => {
  // The second look agrees only if it is shown the wish to delete Ana, which is voiced in the
  // other window alone. Should that wish reach the first window's check, the click would need no
  // approval and no card would appear.
  model.answerSecondLook = (asked) => ({ asked: asked.includes("Delete the client Ana") });
  model
    .say(replyWith({ tool: "navigate", url: "http://clients.test/" }))
    .say(`I have a look at the first one. ${replyWith({ tool: "click", target: "✕" })}`, { pauseMs: 500 })
    .say("Let me think about that for a good while, for it matters", { pauseMs: 3000 });
  await studio.open(page);
  await send(page, "Show me the clients");
  // The first window has now claimed its two replies, which leaves the third for the other window.
  await expect.poll(() => model.requests.length).toBe(2);

  const other = await context.newPage();
  await other.goto(page.url());
  await other.getByRole("button", { name: "New chat" }).first().click();
  await send(other, "Delete the client Ana");
  await expect(messages(other).getByText("Let me")).toBeVisible();

  await expect(approvalCard(page)).toContainText("Delete client");
  await approvalCard(page).getByRole("button", { name: "No", exact: true }).click();
});

test("what one window works on is at work in other windows and browsers too, until it is done or cut off", async ({ browser, page, context, studio, model }) => {
  let think = () => {};
  // Hands the promise's resolve function out to think, so the test decides when the model finishes
  // its answer.
  const thinksUntil = new Promise<void>((resolve) => (think = resolve));
  model
    .say(replyWith({ tool: "navigate", url: "http://clients.test/" }))
    .say("There are three clients.", { thinksUntil })
    .say("Three again.", { thinksUntil: new Promise(() => {}) });
  await studio.open(page);
  // Each start lets one more browser in.
  await studio.restart();
  await send(page, "Count the clients");
  // The second request is the one held back, so the windows opened next find a task already at
  // work.
  await expect.poll(() => model.requests.length).toBe(2);

  const otherWindow = await context.newPage();
  await otherWindow.goto(page.url());
  // A context of its own makes this a separate browser, which can learn of the task only through
  // the studio.
  const otherBrowser = await (await browser.newContext()).newPage();
  await studio.open(otherBrowser);
  for (const other of [otherWindow, otherBrowser]) await expect(messages(other).locator("[aria-busy=true]")).toBeVisible();
  think();
  for (const other of [otherWindow, otherBrowser]) {
    await expect(messages(other).getByText("There are three clients.")).toBeVisible();
    // A finished task must not look like an interrupted one, which would offer to go on.
    await expect(other.getByRole("button", { name: "Go on" })).toBeHidden();
  }

  await send(page, "Count them again");
  for (const other of [otherWindow, otherBrowser]) {
    await expect(messages(other).getByText("Count them again")).toBeVisible();
    await expect(messages(other).locator("[aria-busy=true]")).toBeVisible();
  }
  // The task runs in this window, so closing it cuts the task off, and the others must stop
  // showing it as busy.
  await page.close();
  await expect(otherWindow.getByRole("button", { name: "Go on" })).toBeVisible();
  for (const other of [otherWindow, otherBrowser]) await expect(messages(other).getByText("Stopped")).toBeVisible();
});

test("what one window works on can be stopped in another", async ({ page, context, studio, model }) => {
  const never = new Promise<void>(() => {});
  // Neither reply ever finishes, so the busy mark can go away only because the task was stopped.
  model.say("I write to all clients now", { thinksUntil: never }).say("I write to all clients again", { thinksUntil: never });
  await studio.open(page);
  await send(page, "Write to all clients");
  const other = await context.newPage();
  await other.goto(page.url());
  // The first task is stopped with the button, the second below with the word "stop", both from
  // the window that didn't start it.
  await other.getByRole("button", { name: "Stop AI Agent" }).click();
  for (const window of [page, other]) await expect(messages(window).locator("[aria-busy=true]")).toBeHidden();

  await send(page, "Write to them again");
  await expect(messages(other).locator("[aria-busy=true]")).toBeVisible();
  await send(other, "stop");
  for (const window of [page, other]) {
    await expect(messages(window).getByText("Stopped immediately.")).toBeVisible();
    await expect(messages(window).locator("[aria-busy=true]")).toBeHidden();
  }
});

test("what one window's task asks, the owner can answer in another", async ({ page, context, studio, model }) => {
  // The second look says that the owner did not ask for the deletion, so the task halts at an
  // approval card.
  model.answerSecondLook = () => ({ asked: false });
  model
    .say(replyWith({ tool: "navigate", url: "http://clients.test/" }))
    .say(replyWith({ tool: "click", target: "✕" }))
    .say("One client less.");
  await studio.open(page);
  await send(page, "Tidy up the clients");
  await expect(approvalCard(page)).toContainText("Delete client");
  const other = await context.newPage();
  await other.goto(page.url());
  // This window was opened after the question came up, so it has to fetch the waiting card rather
  // than see it arrive.
  await expect(approvalCard(other)).toContainText("Delete client");
  await other.waitForTimeout(1200);
  await approvalCard(other).getByRole("button", { name: /^Yes/ }).click();
  // One answer settles the question everywhere: the card goes in both windows and the task runs to
  // its end.
  for (const window of [page, other]) {
    await expect(approvalCard(window)).toBeHidden();
    await expect(messages(window).getByText("One client less.")).toBeVisible();
  }
});

test("each window goes on for its own company after a reload, and with a folder that was moved", async ({ page, context, studio, model }) => {
  const code = mkdtempSync(join(tmpdir(), "studio-code-"));
  // Oak's and Elm's folders are both called "web", so the name alone can't tell them apart. The
  // third path is where Elm's folder will be moved.
  const [oak, elm, moved] = [join(code, "oak", "web"), join(code, "elm", "web"), join(code, "elm site")] as const;
  for (const folder of [oak, elm]) {
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, "index.html"), "<h1>Hello</h1>");
  }
  await studio.open(page);
  await openProject(page, oak);
  model.say("Oak's page greets.");
  await send(page, "What does the page say?");
  await expect(messages(page).getByText("Oak's page greets.")).toBeVisible();

  const other = await context.newPage();
  await other.goto(page.url());
  await openProject(other, elm);
  model.say("Elm's page greets.");
  await send(other, "What does it say here?");
  await expect(messages(other).getByText("Elm's page greets.")).toBeVisible();
  // The parent folder's name is added in brackets to tell this company from the other "web".
  expect(lastRequest(model)).toContain("Company: web (elm)");

  // Elm was opened last, in the other window. After the reload this one must still come back to
  // Oak, and its next request must name Oak's folder and not Elm's.
  await page.reload();
  await expect(messages(page).getByText("Oak's page greets.")).toBeVisible();
  model.say("Still Oak.");
  await send(page, "And now?");
  await expect(messages(page).getByText("Still Oak.")).toBeVisible();
  expect(lastRequest(model)).toContain(oak);
  expect(lastRequest(model)).not.toContain(elm);

  // The folder moves while its project is open. Opening it at the new path has to bring back the
  // earlier chat instead of starting an unknown project.
  renameSync(elm, moved);
  await openProject(other, moved);
  await expect(messages(other).getByText("Elm's page greets.")).toBeVisible();
  model.say("Moved along.");
  await send(other, "Is it still there?");
  await expect(messages(other).getByText("Moved along.")).toBeVisible();
  expect(lastRequest(model)).toContain(moved);
  rmSync(code, { recursive: true });
});

test("a window that is loaded anew in the middle of a task offers to go on with it, though another one is at work", async ({ page, context, studio, model }) => {
  const never = new Promise(() => {});
  const steps = replyWith({ tool: "navigate", url: "http://clients.test/" });
  // Each window uses two replies, one step and then an answer that never comes, so both tasks hang
  // in the middle.
  model.say(steps).say("", { thinksUntil: never }).say(steps).say("", { thinksUntil: never });
  await studio.open(page);
  await send(page, "Count the clients");
  // The second window may start only when the first has taken its two replies; four requests
  // further down mean that both are hanging.
  await expect.poll(() => model.requests.length).toBe(2);
  const other = await context.newPage();
  await other.goto(page.url());
  await other.getByRole("button", { name: "New chat" }).first().click();
  await send(other, "Find the oldest client");
  await expect.poll(() => model.requests.length).toBe(4);

  await page.reload();
  await expect(messages(page).getByText("Count the clients")).toBeVisible();
  // The reload broke off this window's task, so it offers to go on, even though the other window
  // is still busy.
  await expect(page.getByRole("button", { name: "Go on" })).toBeVisible();
  // The other window's task was never interrupted, so there is nothing to resume there.
  await expect(other.getByRole("button", { name: "Go on" })).toBeHidden();
});
