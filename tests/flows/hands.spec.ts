/*
 * Gives an agent one tool call after another on pages of a test site, and checks what it is told
 * and what the page then holds. Each flow opens the studio, takes the agent from findAgent and
 * passes the calls through act, whose reply is a text. runInPage looks into the page itself where
 * the reply alone wouldn't prove the result. The calls build on each other: one without a target
 * goes to whatever the call before has left focused, so their order can't be changed.
 */
import { act, findAgent, runInPage, test } from "./agent-door.ts";
import { expect } from "./studio.ts";

const site = "http://hands.test";
const lines = "Hello Bob,\n\nthey are.\nAna";

test("a text of several lines stands in every editor as it was written, beside the mail that it answers", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: `${site}/editors` });
  for (const target of ["Answer", "Shadow", "Framed"]) await act(agent, { tool: "type", target, text: lines });
  // With no target, this goes on in the framed editor, the last one typed into: its "Ana" becomes
  // "Ana and", with "all" on a line of its own.
  await act(agent, { tool: "type", text: " and\nall" });
  // querySelector doesn't look into shadow roots or frames, so each editor is reached by its own
  // way. Runs of line breaks become one "/", since editors differ in how many they show for an
  // empty line. The backslash is doubled because the template text uses one up.
  const texts = await runInPage(agent, `[document.querySelector("[contenteditable]"), document.querySelector("shadow-editor").shadowRoot.firstElementChild,
    document.querySelector("iframe").contentDocument.body].map((editor) => editor.innerText.trim().split(/\\n+/).join("/"))`);
  const answer = "Hello Bob,/they are./Ana";
  // Only the first editor holds a mail already, and the answer must stand above it with the mail
  // untouched.
  expect(texts).toEqual([`${answer}/On 4 May, Bob wrote:/Are the lamps ready?`, answer, `${answer} and/all`]);
});

test("the agent signs in where the page has no height, and gives a new password twice", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const entry = await agent.evaluate((browserAgent) =>
    browserAgent.saveVaultEntry({ siteName: "Hands", url: "http://hands.test/", username: "ana", password: "tin drum 7" }));
  // No login call is made: going to the page is enough once the vault has an entry for the site.
  expect(await act(agent, { tool: "navigate", url: `${site}/login` })).toMatch(/^✅ Signed in[^]*Welcome, ana/);
  await act(agent, { tool: "navigate", url: `${site}/new-password` });
  expect(await act(agent, { tool: "login", siteName: "Hands" })).toContain("Password set");
  await act(agent, { tool: "navigate", url: `${site}/new-password` });
  // The second way to the same end: the call hands over the entry's id in place of a text.
  expect(await act(agent, { tool: "type", target: "Password", vaultHandle: entry[0]?.id, submit: true })).toContain("Password set");
});

test("menus, cells and rows take what a person's hands do, and the owner does the rest", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: `${site}/menus` });
  // The menu that the pointer has opened lies over the rest until it moves on.
  await act(agent, { tool: "click", target: "Posts" });
  expect(await act(agent, { tool: "click", target: "Newsletter" })).toContain("Subscribed");
  // The key goes to what the click has left focused, so the box that was just used must be off
  // afterwards.
  await act(agent, { tool: "press_key", key: "Space" });
  expect(await runInPage(agent, "document.querySelector('[type=checkbox]').checked")).toBe(false);

  await act(agent, { tool: "navigate", url: `${site}/cells` });
  expect(await act(agent, { tool: "click", target: "47.47" })).toContain('= "47.47" (has the cursor)');
  expect(await act(agent, { tool: "click", target: "5.00" })).toContain('"5.00" at "25 June Mill"');
  // Several cells may hold the same text, so a target can add its row, and a part of the row's
  // words is enough.
  await act(agent, { tool: "click", target: '"5.00" at "Mill"' });
  await act(agent, { tool: "type", text: "6.50" });
  // Reads the field inside the sixth span, to prove that the text has landed in that very cell.
  expect(await runInPage(agent, "document.querySelectorAll('span')[5].firstChild.value")).toBe("6.50");

  await act(agent, { tool: "navigate", url: `${site}/rows` });
  // From here the row is filled by keyboard alone: each Tab moves to the next field, and submit on
  // the third sends all three.
  await act(agent, { tool: "press_key", key: "Tab" });
  expect(await act(agent, { tool: "type", text: "4 May" })).toContain('textbox "Date" = "4 May" (has the cursor)');
  await act(agent, { tool: "press_key", key: "Tab" });
  await act(agent, { tool: "type", text: "Mill" });
  await act(agent, { tool: "press_key", key: "Tab" });
  expect(await act(agent, { tool: "type", text: "50", submit: true })).toContain("4 May | Mill | 50");

  const work = await act(agent, { tool: "navigate", url: `${site}/by-owner` });
  expect(work).toMatch(/CHOOSE A FILE.*"Select files…"/);
  expect(work).toMatch(/DRAG.*"inject", "debug"/);
  expect(await act(agent, { tool: "click", target: "Upload" })).toContain("The page waits for a file now");
});

test("a page that the owner has handed back is the one in which the agent goes on", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  expect(await act(agent, { tool: "navigate", url: `${site}/once` })).toContain("404 payments");
  await page.getByRole("button", { name: "Take control" }).click();
  await page.getByRole("button", { name: "Hand back" }).click();
  await agent.evaluate((browserAgent) => browserAgent.forgetVisibleText());
  expect(await act(agent, { tool: "navigate", url: `${site}/once` })).toContain("404 payments");
  // A second tab here would mean that the agent had left the page that it was handed.
  await expect(page.getByRole("list", { name: "Tabs" }).getByRole("listitem")).toHaveCount(1);
});
