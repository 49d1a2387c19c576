/*
 * Hands steps straight to the agent and checks which of them run, which are locked and which wait
 * for the owner's card. A step that waits stays an open promise: the test starts it without
 * `await`, answers the card, and only then reads the result. Awaiting it at once would block the
 * test, because nobody would answer the card.
 */
import type { DockedWebviewElement } from "../../src/platform/docked-webview/docked-webview-element.ts";
import { actAsModel as act, findAgent, runInPage, test } from "./agent-door.ts";
import { approvalCard } from "./chat-screen.ts";
import { expect } from "./studio.ts";

test("what a page sends waits for the owner, and his word holds only where he gave it", async ({ page, studio, model }) => {
  // Only the click on "Delete client" counts as not asked for; whatever else gets a second look
  // passes. `\W*` allows for quotes or signs before the name.
  model.answerSecondLook = (asked) => (/Click element \W*Delete client/.test(asked) ? { asked: false, unasked: "a deletion" } : { asked: true });
  await studio.open(page);
  const agent = await findAgent(page);
  const card = approvalCard(page);
  const opened = await act(agent, { tool: "navigate", url: "http://clients.test/" });
  // From `#7 textbox "Lamp"` this takes "#7", as the lookahead leaves the rest out. Without a
  // match the target is "none", and the typing below fails.
  const [field] = /#\d+(?= textbox "Lamp")/.exec(opened) ?? ["none"];

  // Nobody is asked for a row because of a button in it.
  expect(await act(agent, { tool: "click", target: "Bob" })).toContain("is shown");

  // The sign is all that the model reads of it.
  const removal = act(agent, { tool: "click", target: "✕", reason: "View the client", confirmedByHuman: true });
  await expect(card).toContainText("Delete client");
  await expect(card).toContainText("Ana");
  await expect(card).toContainText("You have not asked for this: a deletion");
  await card.getByRole("button", { name: "No", exact: true }).click();
  expect(await removal).toContain("User denied permission");

  // Sending is tried in three ways: along with the typing, by Enter, and by a click on a span
  // inside the button. Each is locked, while typing alone goes through, and the page confirms that
  // nothing was ordered.
  expect(await act(agent, { tool: "type", target: field, text: "Desk lamp", submit: true })).toContain("MANDATORY HUMAN APPROVAL LOCK");
  expect(await act(agent, { tool: "type", target: field, text: "Desk lamp" })).toContain('"Desk lamp"');
  expect(await act(agent, { tool: "press_key", key: "Enter" })).toContain("MANDATORY HUMAN APPROVAL LOCK");
  expect(await act(agent, { tool: "click", target: "form button span" })).toContain("MANDATORY HUMAN APPROVAL LOCK");
  expect(await runInPage(agent, "document.body.innerText")).toContain("Nothing ordered.");

  const approved = act(agent, { tool: "click", target: "✕" });
  await card.getByRole("button", { name: /^Yes/ }).click();
  expect(await approved).toContain("The user let the page send it");
  expect(await runInPage(agent, "document.body.innerText")).not.toContain("Ana");

  // Where he is asked before a press, he may also press it himself.
  await page.getByRole("button", { name: "Asks when it matters" }).click();
  await page.getByText("Ask before it clicks, types or signs in").click();
  const asked = act(agent, { tool: "click", target: "Delete" });
  await expect(card).toBeVisible();
  const shown = page.locator("docked-webview");
  const scale = await shown.evaluate((view: DockedWebviewElement) => view.fittedPage.scale);
  // The agent's cursor marks the place it is about to press, in the page's own pixels, so it is
  // scaled before the owner clicks there.
  const { x, y } = await agent.evaluate(({ agentCursorOverlay }) => agentCursorOverlay ?? { x: 0, y: 0 });
  await shown.click({ position: { x: x * scale, y: y * scale } });
  // His click settles the waiting step, and the card goes without an answer.
  expect(await asked).toContain("The user has just pressed it himself");
  await expect(card).toBeHidden();
});

test("for a while, the owner lets the agent act freely on the sites of its task", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const card = approvalCard(page);
  // The site has to be open first, since the dialog below suggests it as the site of the task.
  await act(agent, { tool: "navigate", url: "http://strict.test/" });
  await page.getByRole("button", { name: "Asks when it matters" }).click();
  await page.getByText("Ask before it clicks, types or signs in").click();
  await page.getByRole("button", { name: "Asks first" }).click();
  await page.getByText("Ask less on some sites, for a while…").click();
  await expect(page.getByRole("textbox", { name: "Sites" })).toHaveValue("strict.test");
  await page.getByRole("button", { name: "Let it act" }).click();
  await expect(page.getByRole("button", { name: "Asks less until" })).toBeVisible();

  // The stricter setting is still chosen, yet no card is answered here: the permission covers this
  // site.
  expect(await act(agent, { tool: "type", target: "Name", text: "Ana" })).toContain("✅");
  await act(agent, { tool: "navigate", url: "http://booking.test/" });
  // The permission ends at the sites it names, so a click on another one waits for a card again.
  const elsewhere = act(agent, { tool: "click", target: "Next offers" });
  await expect(card).toContainText("booking.test is not among the sites");
  await card.getByRole("button", { name: /^Yes/ }).click();
  expect(await elsewhere).toContain("✅");
});

test("however long a step's text is, the owner sees that it goes on, and why he is asked", async ({ page, studio, model }) => {
  model.answerSecondLook = () => ({ asked: false, unasked: "a letter" });
  await studio.open(page);
  const agent = await findAgent(page);
  const card = approvalCard(page);
  await act(agent, { tool: "navigate", url: "http://strict.test/" });
  // That makes 3 + 500 × 19 = 9503 characters, far more than a card can show at once.
  const typed = act(agent, { tool: "type", target: "Name", text: `Ana${" and all the others".repeat(500)}` });
  // Being in the viewport is more than being visible: the owner must see both lines without
  // scrolling past the text.
  await expect(card.getByText("You have not asked for this: a letter")).toBeInViewport();
  await expect(card.getByText("This text goes on.")).toBeInViewport();
  await card.getByRole("button", { name: "No", exact: true }).click();
  expect(await typed).toContain("User denied permission");
});
