/*
 * Drives the agent directly, without a model, through the handoff between the docked browser and
 * real Chrome. Each `act` runs one tool and returns the text that the agent would read, and most
 * checks are made on that text. The first test covers the ways into Chrome and back out of it; the
 * second covers separate accounts and the interruption of typing. Tabs, sign-ins and the view mode
 * carry over from step to step within a test.
 */
import { act, expectNoMoreTyping, findAgent, runInPage, test } from "./agent-door.ts";
import { expect } from "./studio.ts";

test("the agent works in real Chrome and comes back to the docked tab that it left", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const viewMode = () => agent.evaluate((browserAgent) => browserAgent.getState().viewMode);
  await act(agent, { tool: "navigate", url: "http://strict.test/" });
  // This text is left in the docked tab on purpose. Finding it again after the return proves that
  // the tab was neither reloaded nor replaced.
  await act(agent, { tool: "type", target: "Name", text: "Ana" });

  const opened = await act(agent, { tool: "open_real_chrome", url: "http://booking.test/" });
  expect(opened).toContain("**[REAL GOOGLE CHROME HANDOFF ACTIVE");
  expect(opened).toContain("(http://strict.test/) — stays untouched while Chrome runs.");
  expect(opened).toContain('button "Take the Garden room"');
  // The page reports the length of the notes when Book is clicked, so a single lost or doubled
  // character out of 1500 would show.
  await act(agent, { tool: "type", target: "Notes", text: "x".repeat(1500) });
  expect(await act(agent, { tool: "click", target: "Tomorrow" })).toContain("Tomorrow, chosen");
  await act(agent, { tool: "click", target: "Drop the list" });
  expect(await act(agent, { tool: "press_key", key: "Enter" })).not.toContain("Garden room");
  expect(await act(agent, { tool: "click", target: "Terms" })).toContain("Pay on arrival.");
  // Clicking Terms has led to another page. Closing that tab must lead back to the booking, or
  // there would be no Book to click.
  await act(agent, { tool: "close_tab" });
  expect(await act(agent, { tool: "click", target: "Book" })).toContain("notes: 1500");
  expect(await act(agent, { tool: "navigate", url: "http://shop.test/" })).toContain("Sign in");
  expect(await act(agent, { tool: "go_back" })).toContain("http://booking.test/");

  const returned = await act(agent, { tool: "return_to_docked_browser" });
  expect(returned).toContain("CURRENT URL: http://strict.test/");
  expect(returned).toContain('"Name" = "Ana"');

  await act(agent, { tool: "open_real_chrome", url: "http://booking.test/" });
  expect(await act(agent, { tool: "open_headed_browser", url: "http://strict.test/" })).toContain("✅ Opened http://strict.test/");
  expect(await viewMode()).toBe("compact");

  // The owner closes the browser while the agent works in it.
  await act(agent, { tool: "open_real_chrome", url: "http://booking.test/" });
  // The tabs are closed past `act`, so the agent hasn't been told. Its next action must notice
  // that Chrome is gone and say so, with the docked browser in front again.
  await agent.evaluate(async (browserAgent) => {
    for (const tab of browserAgent.getState().realChromeTabs) await browserAgent.closeRealChromeTab(tab.targetId, tab.profileKey);
  });
  expect(await act(agent, { tool: "read_page" })).toContain("Real Chrome was closed. The docked browser is in front again.");
  expect(await viewMode()).toBe("compact");

  await act(agent, { tool: "open_real_chrome", url: "http://booking.test/" });
  await page.getByRole("button", { name: "Your Chrome" }).click();
  await page.getByRole("menuitem", { name: "Close its windows" }).click();
  // The menu gives back no result to wait for, so the view mode is polled.
  await expect.poll(viewMode).toBe("compact");
});

test("each account has its own sign-in in real Chrome, where Stop and the owner stop the typing too", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const open = (name: string) => {
    return act(agent, { tool: "open_real_chrome", url: "http://shop.test/", accountEmail: `${name}@tea.test` });
  };
  await open("ana");
  const typed = () => runInPage(agent, "document.querySelector('[name=email]').value");
  // `as const` keeps the names as literal types, which lets them be used below to call the agent's
  // methods.
  const stops = { abort: "forceAbortActiveAction", takeOver: "setControlMode" } as const;
  for (const [start, stop] of [["a", stops.abort], ["b", stops.takeOver]] as const) {
    // Not awaited, because the stop has to fall in the middle of the typing. The 140 characters
    // give it the time.
    const typing = act(agent, { tool: "type", target: "E-mail", text: start.repeat(140) });
    // In the second round the field must begin with b, so the rest of the a's from the first round
    // must have been replaced.
    await expect.poll(typed).toMatch(new RegExp(`^${start}`));
    await agent.evaluate((browserAgent, method) => browserAgent[method]("user"), stop);
    await expectNoMoreTyping(typed);
    // Control goes back to the agent before the interrupted action is awaited, so that each round
    // starts with the agent in charge and nothing still running.
    await agent.evaluate((browserAgent) => browserAgent.setControlMode("agent"));
    await typing;
  }
  await act(agent, { tool: "type", target: "E-mail", text: "ana@tea.test" });
  expect(await act(agent, { tool: "type", target: "Password", text: "correct horse", submit: true })).toContain("Hello, ana@tea.test");
  expect(await act(agent, { tool: "scroll", direction: "bottom" })).toContain("✅ Scrolled bottom");

  const asBob = await open("bob");
  expect(asBob).toContain("chrome-profiles/bob_tea_test");
  expect(asBob).toContain('textbox "Password"');
  // Ana is still signed in after Bob's visit, while Bob was shown the password box: the two
  // profiles don't share a session.
  expect(await open("ana")).toContain("Hello, ana@tea.test");
  expect(await act(agent, { tool: "switch_tab", target: "Sign in" })).toContain('textbox "Password"');
});
