import { act, findAgent, runInPage, test } from "./agent-door.ts";
import { expect } from "./studio.ts";

const site = "http://hands.test";
const lines = "Hello Bob,\n\nthey are.\nAna";

test("a text of several lines stands in every editor as it was written, and never in place of a quoted mail", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const type = (target: string, text: string, more = {}) => act(agent, { tool: "type", target, text, ...more });
  await act(agent, { tool: "navigate", url: `${site}/editors` });
  for (const target of ["Paragraphs", "Lines", "Breaks", "Plain", "Shadow", "Framed"]) expect(await type(target, lines)).toContain("✅ Typed");
  const texts = await runInPage(agent, `[...document.querySelectorAll("[contenteditable], textarea"), document.querySelector("shadow-editor").shadowRoot.firstElementChild,
    document.querySelector("iframe").contentDocument.body].map((editor) => (editor.value ?? editor.innerText).trim().split(/\\n+/).join("/"))`);
  expect(texts).toEqual(Array.from({ length: 6 }, () => "Hello Bob,/they are./Ana"));

  await act(agent, { tool: "navigate", url: `${site}/mails` });
  for (const target of ["Above", "Below", "Tight", "Plain", "Signed"]) await type(target, lines);
  await type("Above", "Hello Bob,\n\nall of them.\nAna");
  await type("Article", "Coffee first.");
  await type("Signed", " All", { clearFirst: false });
  const mails = await runInPage(agent, `[...document.querySelectorAll("[contenteditable], textarea")].map((editor) => (editor.value ?? editor.innerText).trim().split(/\\n+/).join("/"))`);
  const quote = "On 4 May 2027, Bob wrote:/Are the lamps ready?";
  const answer = "Hello Bob,/they are./Ana";
  expect(mails).toEqual([
    `Hello Bob,/all of them./Ana/${quote}`, `${quote}/${answer}`, `${answer}/${quote}`, "Coffee first.",
    `${answer}/${quote.replace("Are", "> Are")}`, `${answer} All/-- /Ana, Lamp Shop`,
  ]);
  await type("Above", "Nothing else", { clearFirst: true });
  expect(await runInPage(agent, "document.querySelector('[contenteditable]').innerText.trim()")).toBe("Nothing else");
});

test("the agent signs in where the page has no height, and gives a new password twice", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const entry = await agent.evaluate((browserAgent) =>
    browserAgent.saveVaultEntry({ siteName: "Hands", url: "http://hands.test/", username: "ana", password: "tin drum 7" }));
  expect(await act(agent, { tool: "navigate", url: `${site}/login` })).toMatch(/^✅ Signed in[^]*Welcome, ana/);
  await act(agent, { tool: "navigate", url: `${site}/new-password` });
  expect(await act(agent, { tool: "login", siteName: "Hands" })).toContain("Password set");
  await act(agent, { tool: "navigate", url: `${site}/new-password` });
  expect(await act(agent, { tool: "type", target: "Password", vaultHandle: entry[0]?.id, submit: true })).toContain("Password set");
});

test("buttons, cells and rows take what a person's hands do, and the owner does the rest", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: `${site}/presses` });
  await act(agent, { tool: "type", target: "Amount", text: "57.47" });
  for (const [target, said, more] of [["Add", "Added 57.47"], ["Save", "Saved"], ["Menu", "Opened"], ["Hold", "Let go"], ["Name of the file", "Edited", { double: true }]] as const) {
    expect(await act(agent, { tool: "click", target, ...more })).toContain(said);
  }

  await act(agent, { tool: "navigate", url: `${site}/cells` });
  expect(await act(agent, { tool: "click", target: "47.47" })).toContain('= "47.47" (has the cursor)');
  expect(await act(agent, { tool: "click", target: "5.00" })).toContain('"5.00" at "25 June Mill"');
  await act(agent, { tool: "click", target: '"5.00" at "Mill"' });
  await act(agent, { tool: "type", text: "6.50" });
  expect(await runInPage(agent, "document.querySelectorAll('span')[5].firstChild.value")).toBe("6.50");

  await act(agent, { tool: "navigate", url: `${site}/rows` });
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
  await expect(page.getByRole("list", { name: "Tabs" }).getByRole("listitem")).toHaveCount(1);
});
