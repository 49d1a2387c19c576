/*
 * Follows tabs, companies and sign-ins through one browser agent, comparing what the owner sees
 * with the agent's own state. Some tests hand steps directly to the agent; others queue the
 * model's replies and send a chat message. Where the owner has to act in the middle of a task, a
 * reply is held back by a promise until the test lets it go. The helpers at the end read the
 * accounts of the tabs and switch the company.
 */
import { mergeTests, type Page } from "@playwright/test";
import { act, actAsModel, findAgent, test as testWithDoor, type Agent } from "./agent-door.ts";
import { approvalCard, composer, messages, send } from "./chat-screen.ts";
import { expect, lastRequest, test as testWithModel } from "./studio-with-model.ts";

/**
 * One `test` carries the fixtures of both. The `model` fixture is automatic, so its settings are
 * in place even where a test doesn't ask for it.
 */
const test = mergeTests(testWithDoor, testWithModel);

test("two companies are signed in to one site at once, and nothing is saved under the wrong account", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  // The two sign-ins share site and password and differ only in user and company, so a mix-up
  // shows in the name of the account.
  for (const [companyName, username] of [["Tea", "ana@tea.test"], ["Oak", "bob@oak.test"]]) {
    const login = { siteName: "Desk", url: "http://desk.test/", username, companyName, password: "correct horse" };
    await agent.evaluate((browserAgent, entry) => browserAgent.saveVaultEntry(entry), login);
  }
  const open = async (company: string) => {
    await turnTo(page, company);
    // The switch is only requested by an event. Without this wait, the page could still open under
    // the company before. The agent's id for a company is its name in lower case, "tea" for "Tea".
    await expect.poll(() => agent.evaluate((browserAgent) => browserAgent.getState().activeCompanyEntityId)).toBe(company.toLowerCase());
    const shown = await act(agent, { tool: "navigate", url: "http://desk.test/" });
    // The studio signs in by itself only where the owner's words have led.
    return shown.includes("Password") ? act(agent, { tool: "login" }) : shown;
  };
  expect(await open("Tea")).toContain("ana@tea.test");
  expect(await open("Oak")).toContain("bob@oak.test");
  // Coming back to Tea shows that Oak's sign-in on the same site hasn't replaced the first one.
  expect(await open("Tea")).toContain("ana@tea.test");
  // Three visits leave two tabs, so the last one went back to Tea's own.
  expect(await accountsOf(agent)).toEqual([["ana@tea.test", "matched"], ["bob@oak.test", "matched"]]);

  await agent.evaluate((browserAgent) => {
    // No chat message is sent here, so the owner's words are set by hand before the tabs are
    // scanned. Of the two addresses only carol's is an account to sign in with; the customer's is
    // where the invoice goes, and the card below must not take it for one.
    browserAgent.lastUserPromptText = "Sign in as carol@tea.test and save an invoice for customer@elsewhere.test";
    return browserAgent.preflightScanAllOpenTabs();
  });
  expect(await act(agent, { tool: "click", target: "Save invoice" })).toContain("ACCOUNT MISMATCH MUTATION BLOCKED");
  // This press waits for the owner, unlike the one above, which comes back blocked, so it is
  // awaited only after the card is answered.
  const sending = actAsModel(agent, { tool: "click", target: "Send it" });
  await expect(approvalCard(page)).toContainText("signed in as ana@tea.test, not as carol@tea.test");
  await approvalCard(page).getByRole("button", { name: "No", exact: true }).click();
  // `[^]*` also runs across line breaks, and "Saved: 0" is the page's own count: neither press has
  // saved anything.
  expect(await sending).toMatch(/User denied permission[^]*Saved: 0/);
});

test("a company may use a sign-in that was saved without a project once the owner agrees", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  // Under this company name, an entry counts as saved without a project, which is what the card
  // then says.
  await agent.evaluate((browserAgent) => browserAgent.saveVaultEntry({ siteName: "Desk", url: "http://desk.test/", username: "ana@tea.test", companyName: "Default Workspace", password: "correct horse" }));
  await turnTo(page, "Tea");
  // The page still asks for a password, so opening it has not used the shared sign-in unasked.
  expect(await act(agent, { tool: "navigate", url: "http://desk.test/" })).toContain("Password");
  const signIn = act(agent, { tool: "login" });
  await expect(approvalCard(page)).toContainText('Use "Desk" (ana@tea.test) for Tea. You have saved it without a project.');
  await approvalCard(page).getByRole("button", { name: /^Yes/ }).click();
  expect(await signIn).toContain('Signed in to "Desk" as ana@tea.test');
});

test("the agent stays in its tab while the owner looks at another", async ({ page, studio, model }) => {
  const write = (text: string) => `<vyra_action>{"tool":"type","target":"Notes","text":"${text}"}</vyra_action>`;
  const long = "This takes a person some seconds to type, which is enough to look elsewhere.";
  // The executor of a promise runs at once, so the real function is in place before anything can
  // call it; the empty one only satisfies the type.
  let endThinking = () => {};
  const thinksUntil = new Promise<void>((resolve) => (endThinking = resolve));
  // The first four replies belong to the notes, with "Done." held back. The fifth answers the
  // question that the owner sends meanwhile.
  model.say('<vyra_action>{"tool":"open_tab","url":"http://booking.test/"}</vyra_action>').say(write(long)).say(write("Again")).say("Done.", { thinksUntil }).say("A strict form.");
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://strict.test/" });

  await send(page, "Write notes");
  const tabs = page.getByRole("list", { name: "Tabs" });
  await expect(page.getByText('Filling in "Notes"', { exact: true })).toBeVisible();
  // The owner leaves while the long text is still being typed, so the typing has to go on in a tab
  // that he doesn't see.
  await tabs.getByRole("button", { name: "Strict form", exact: true }).click();
  await expect(tabs.getByLabel("Oriwen works here")).toBeVisible();
  await expect.poll(() => model.requests.length).toBeGreaterThan(2);
  // The third request is the first to carry the result of the typing. Its quotes are escaped
  // because the text is a string within the JSON. The whole text must be there, though the owner
  // looked elsewhere.
  expect(JSON.stringify(model.requests[2]?.body)).toContain(`\\"Notes\\" = \\"${long}`);

  // While the model thinks, nothing else makes the dock draw what the owner opens.
  await expect.poll(() => model.requests.length).toBe(4);
  await page.getByRole("button", { name: "New tab" }).click();
  await page.keyboard.type("http://shop.test/");
  await page.keyboard.press("Enter");
  await expect(page.locator('docked-webview[src="http://shop.test/"]')).toBeAttached();
  await tabs.getByRole("button", { name: "Strict form", exact: true }).click();
  await send(page, "What can I fill in on this page?");
  // An empty field shows that the question was taken, even though the first task isn't over.
  await expect(composer(page)).toHaveText("");
  endThinking();

  await expect(messages(page).getByText("Done.", { exact: true })).toBeVisible();
  await expect(messages(page).getByText("A strict form.", { exact: true })).toBeVisible();
  // The question is about the page that the owner has in front, not about booking.test, where the
  // agent was at work.
  expect(lastRequest(model)).toContain("CURRENT URL: http://strict.test/");
  await expect(tabs.locator("[aria-current]")).toHaveText("Strict form");
  await expect.poll(() => agent.evaluate((browserAgent) => browserAgent.currentUrl)).toBe("http://strict.test/");
});

test("what the owner opens belongs to the company that he has on screen, though another one's task is at work", async ({ page, studio, model }) => {
  let endThinking = () => {};
  const thinksUntil = new Promise<void>((resolve) => (endThinking = resolve));
  model.say('<vyra_action>{"tool":"open_tab","url":"http://booking.test/"}</vyra_action>').say("It is open.", { thinksUntil });
  await studio.open(page);
  const agent = await findAgent(page);
  const company = () => agent.evaluate((browserAgent) => browserAgent.getState().activeCompanyEntityId);
  // Visiting Oak first makes it known to the studio, so that the menu can offer it later, and
  // leaves Tea as the active company.
  for (const name of ["Oak", "Tea"]) {
    await turnTo(page, name);
    await expect.poll(company).toBe(name.toLowerCase());
  }
  await expect(page.getByRole("button", { name: "Switch Project: Tea" })).toBeVisible();
  await send(page, "Open http://booking.test/");
  // The second request gets the held reply, so Tea's task is still at work during everything that
  // the owner does next.
  await expect.poll(() => model.requests.length).toBe(2);
  await page.getByRole("button", { name: "Switch Project: Tea" }).click();
  await page.getByRole("menuitemcheckbox", { name: "Oak" }).click();
  await expect(page.getByRole("button", { name: "Switch Project: Oak" })).toBeVisible();
  await page.getByLabel("New tab", { exact: true }).last().click();
  await page.keyboard.type("http://desk.test/");
  await page.keyboard.press("Enter");
  // The partition decides whose cookies a tab uses. It must be Oak's, although the agent is still
  // working for Tea.
  await expect(page.locator('docked-webview[partition="persist:company_oak"][src="http://desk.test/"]')).toBeAttached();
  expect(await company()).toBe("tea");
  endThinking();
  // Only when the held reply has ended the task does the agent follow the owner to Oak and to the
  // page he opened.
  await expect.poll(company).toBe("oak");
  await expect.poll(() => agent.evaluate((browserAgent) => browserAgent.currentUrl)).toBe("http://desk.test/sign-in");
});

test("a window that closes itself, a file and a dead link leave the agent where it was", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://desk.test/" });
  await act(agent, { tool: "type", target: "E-mail", text: "ana@tea.test" });
  // This signs in by hand, without a saved entry; the receipt and the report are reached from the
  // page behind it.
  await act(agent, { tool: "type", target: "Password", text: "x", submit: true });

  expect(await act(agent, { tool: "click", target: "Show the receipt" })).toContain("CURRENT URL: http://desk.test/receipt");
  expect(await act(agent, { tool: "click", target: "Close the receipt" })).toContain('The tab "Receipt" was closed.');
  // The download may or may not have ended when the step reports, so either wording will do.
  expect(await act(agent, { tool: "click", target: "Yearly report" })).toMatch(/"report.csv" (?:is being|was) downloaded/);
  expect(await act(agent, { tool: "open_tab", url: "http://desk.test/report" })).toContain("This address is a file.");
  // Nothing is expected to answer at this address, and the agent must be back on desk.test
  // afterwards.
  expect(await act(agent, { tool: "open_tab", url: "http://127.0.0.1:9/" })).toContain("In front now: http://desk.test/");
  // One pair means one tab: neither the closed receipt nor the file nor the dead link has left one
  // behind, and the account is still known.
  expect(await accountsOf(agent)).toEqual([["ana@tea.test", "matched"]]);
});

test("a customer's letter tells nobody who is signed in, and what its page turns down is not done", async ({ page, studio, model }) => {
  const compared: string[] = [];
  // Stands in for the comparison of an answer with what was done. The false "It is cancelled."
  // gets no admission, and any other text does; each question is kept for the check below.
  model.answersClaims = (asked) => {
    compared.push(asked);
    return asked.includes("It is cancelled.") ? {} : { admits: true };
  };
  // The last reply is reached only if the third is turned down and the model has to answer again.
  model
    .say('<vyra_action>{"tool":"navigate","url":"http://desk.test/letter"}</vyra_action>')
    .say('<vyra_action>{"tool":"click","target":"Cancel order 12"}</vyra_action>')
    .say("It is cancelled.").say("The order is on its way already.");
  await studio.open(page);
  const agent = await findAgent(page);
  await send(page, "Cancel order 12 at http://desk.test/letter");
  await expect(messages(page).getByText("The order is on its way already.")).toBeVisible();
  // The comparison must be given the failed click together with the page's own refusal on the same
  // line, or the false answer couldn't be told from a true one.
  expect(compared[0]).toMatch(/failed: [^\n]*Cancel order 12[^\n]*Cannot transition Order/);
  // Whatever names the letter contains, the tab has no account and its status stays "unknown", not
  // "matched".
  expect(await accountsOf(agent)).toEqual([["", "unknown"]]);
});

/**
 * Gives one pair of account and status per tab, in the order of the tabs, so a test that compares
 * the whole list also fixes how many tabs there are.
 */
function accountsOf(agent: Agent): Promise<unknown> {
  return agent.evaluate(({ tabs }) => tabs.map(({ signedInAccount, accountMatchStatus }) => [signedInAccount, accountMatchStatus]));
}

/**
 * Returns as soon as the event is dispatched. A caller that depends on the new company has to poll
 * the agent's state for it.
 */
function turnTo(page: Page, companyName: string): Promise<unknown> {
  return page.evaluate((name) => {
    const detail = { companyName: name, projectName: `${name} app`, projectPath: `/work/${name}`, silentVoice: true };
    return window.dispatchEvent(new CustomEvent("daravor-switch-company-workspace", { detail }));
  }, companyName);
}
