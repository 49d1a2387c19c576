/*
 * Calls the browser agent's tools directly, without a model, and checks the text that they answer
 * with along with what the pages and the dock show. Results are snapshots with numbered elements,
 * and later calls aim by such a number or by a label. Calls that should be stopped, held or
 * approved are started without waiting, then the test acts as the owner, and their results are
 * awaited last. The agent belongs to a page, so it has to be found again after a reload.
 */
import { act, actAsModel, expectNoMoreTyping, findAgent, runInPage, test } from "./agent-door.ts";
import { approvalCard } from "./chat-screen.ts";
import { expect } from "./studio.ts";

test("the agent opens the dock and works in a page with frames, closed parts and a changing list", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);

  const opened = await act(agent, { tool: "navigate", url: "http://booking.test/" });
  expect(opened).toContain("✅ Opened http://booking.test/");
  expect(opened).toContain('button "Take the Garden room"');
  // Kept until the list has changed, to show below that a number is tied to the entry it was given
  // for.
  const firstOffer = numberOf(opened, "Take the Garden room");

  await act(agent, { tool: "select", target: "City", text: "Chicago" });
  await act(agent, { tool: "type", target: "Guests", text: "3" });
  // Long enough to show that nothing is cut: the booking page counts the letters, and "notes:
  // 3000" is expected at the end.
  await act(agent, { tool: "type", target: "Notes", text: "x".repeat(3000) });
  expect(await act(agent, { tool: "click", target: "Tomorrow" })).toContain("Tomorrow, chosen");

  // The list has filled the same element with another entry: the old number must not take that one.
  await act(agent, { tool: "click", target: "Next offers" });
  const stale = await act(agent, { tool: "click", target: firstOffer });
  expect(stale).toContain("STALE [#ID] FINGERPRINT GUARD");
  expect(stale).not.toContain("Taken:");
  // The refusal brings a new snapshot along, so the right number can be read from it without
  // another call.
  expect(await act(agent, { tool: "click", target: numberOf(stale, "Take the Tower room") })).toContain("Taken: Tower room");

  // The page's question comes back as the result of the click, and the Enter of the next call says
  // yes to it.
  expect(await act(agent, { tool: "click", target: "Drop the list" })).toContain("Drop all offers?");
  // The closing quotation mark matters: it matches the button label that ends in "Tower room", but
  // not the sentence "Taken: Tower room".
  expect(await act(agent, { tool: "press_key", key: "Enter" })).not.toContain("Tower room\"");

  expect(await act(agent, { tool: "click", target: "Terms" })).toContain("Pay on arrival.");
  // The link has opened a second tab. Closing it must lead back to the first one with its form
  // still filled in, as the booking below shows.
  await expect(page.getByRole("list", { name: "Tabs" }).getByRole("listitem")).toHaveCount(2);
  await act(agent, { tool: "close_tab" });
  expect(await act(agent, { tool: "click", target: "Book" })).toContain("city: Chicago, notes: 3000");

  // A forbidden address and an unknown tool both come back as text that a model can read, not as
  // an error that is thrown.
  expect(await act(agent, { tool: "navigate", url: "http://169.254.169.254/" })).toContain("permanently blocked");
  expect(await act(agent, { tool: "fly" })).toContain("Unknown browser tool: fly");
});

test("the agent leaves a page that does not exist, and guesses no address again", async ({ page, studio }) => {
  await studio.open(page);
  // Looks the agent up for each call, because the reload further down leaves an earlier handle
  // without its page.
  const open = async (tool: string, url: string) => act(await findAgent(page), { tool, url });
  await open("navigate", "http://booking.test/");
  expect(await open("navigate", "http://booking.test/rooms/9")).toContain("(/rooms/9) that does not exist on the page");

  const recovered = await open("navigate", "http://booking.test/rooms");
  expect(recovered).toContain("[🚨 AUTO-RECOVERED FROM 404");
  expect(recovered).toContain("Take the Garden room");
  const elsewhere = await open("open_tab", "http://booking.test/menu");
  expect(elsewhere).toContain("[🚨 AUTO-RECOVERED FROM 404");
  expect(elsewhere).toContain("Take the Garden room");
  // This site says so without a page of its own.
  await open("navigate", "http://lessons.test/settings");
  // The pattern [^]* also runs over line breaks. The notice and the content of the settings page
  // must both be in the one result, so the agent has gone back to where it was.
  expect(await open("navigate", "http://lessons.test/none")).toMatch(/AUTO-RECOVERED FROM 404[^]*Maps API key/);

  await page.reload();
  // This address failed once before the reload. What was learnt then has to outlast the page, so
  // it is now refused as known.
  expect(await open("navigate", "http://booking.test/rooms")).toContain("Known 404 URL");
});

test("nothing reaches the page after Stop, or while the owner has the browser", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://strict.test/" });
  const typed = () => runInPage(agent, "document.querySelector('#name').value");
  const text = "All of this takes a person about ten seconds to type, which is long enough to be stopped in the middle.";

  // Not awaited, since it has to be cut off while it runs. The poll makes sure that the first
  // letters have arrived: an abort before them would test nothing.
  const stopped = act(agent, { tool: "type", target: "Name", text });
  await expect.poll(typed).toMatch(/^All/);
  await agent.evaluate((browserAgent) => browserAgent.forceAbortActiveAction("ui_stop_button"));
  expect(await stopped).toContain("[🛑 ABORTED]");
  await expectNoMoreTyping(typed);

  const interrupted = act(agent, { tool: "type", target: "Name", text: `Again: ${text}` });
  await expect.poll(typed).toMatch(/^Again/);
  await page.getByRole("button", { name: "Take control" }).click();
  await expect(page.getByText("You have the browser. Oriwen waits.")).toBeVisible();
  await expectNoMoreTyping(typed);
  // Asked for while the owner has the browser. The call must neither fail nor act but wait, so the
  // page still says "Nothing sent."
  const held = act(agent, { tool: "click", target: "Send" });
  await expectNoMoreTyping(typed);
  expect(await runInPage(agent, "document.body.innerText")).toContain("Nothing sent.");

  await page.getByRole("button", { name: "Hand back" }).click();
  // The two calls end differently: the typing that was cut short is given up, while the click that
  // waited is carried out now. "Thank you, Again" also shows that the second text replaced the
  // first in the field.
  expect(await interrupted).toContain("was broken off");
  expect(await held).toContain("Thank you, Again");
});

test("in safe mode the owner approves each click", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://strict.test/" });
  await agent.evaluate((browserAgent) => void (browserAgent.safeMode = true));
  const card = approvalCard(page);

  // Stays open until the owner has answered, so awaiting it here would block the test before the
  // card could be used.
  const denied = actAsModel(agent, { tool: "type", target: "Name", text: "hunter2" });
  await expect(card).toContainText('Type "hunter2" into "Name"');
  await card.press("Escape");
  expect(await denied).toContain("User denied permission for action");
  // A text that the owner refused must not turn up in the log either.
  expect(await act(agent, { tool: "get_activity_log" })).not.toContain("hunter2");

  // With the chat covered, the question has to be answerable in the dock. The test waits until
  // that button is enabled, because a key press on a disabled one does nothing.
  await page.getByRole("button", { name: "Cover the chat" }).click();
  const approved = actAsModel(agent, { tool: "type", target: "Name", text: "Ana" });
  const approve = page.getByRole("complementary", { name: "Dock" }).getByRole("button", { name: /^Yes/ });
  await expect(approve).toBeEnabled();
  await approve.press("Enter");
  expect(await approved).toContain('"Name" = "Ana"');
});

test("tabs and their sign-in are there again after a reload and a restart, in the active company's cookies", async ({ page, studio }) => {
  // Runs again at every load. With ??= it fills in the project at the first load and leaves alone
  // what the studio has stored since.
  await page.addInitScript((project) => {
    localStorage["daravor_project_hub_v1/project_tea"] ??= JSON.stringify(project);
    localStorage["daravor_active_project_v1"] ??= JSON.stringify(project.id);
  }, { id: "project_tea", name: "Tea app", companyName: "Tea Shop", path: "/work/tea-app" });
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://shop.test/" });
  await act(agent, { tool: "type", target: "E-mail", text: "ana@tea.test" });
  expect(await act(agent, { tool: "type", target: "Password", text: "correct horse", submit: true })).toContain("Hello, ana@tea.test");
  await act(agent, { tool: "open_tab", url: "http://booking.test/" });
  // Makes the shop the active tab, which is the one that read_page must find after each return.
  await act(agent, { tool: "switch_tab", target: "#1" });

  // The same checks after a reload alone and after a restart of the host with a reload. Each round
  // closes the tab it opened and goes back to the first, so the next one starts from the same two
  // tabs.
  for (const comeBack of [() => page.reload(), () => studio.restart().then(() => page.reload())]) {
    await comeBack();
    const sameAgent = await findAgent(page);
    await expect.poll(() => act(sameAgent, { tool: "read_page" })).toContain("Hello, ana@tea.test");
    await expect(page.getByRole("list", { name: "Tabs" }).getByRole("listitem")).toHaveText([/Lamps · Shop/, "Booking"]);
    // Else it would only say that this page is known.
    await sameAgent.evaluate((browserAgent) => browserAgent.forgetVisibleText());
    // A new tab at the same address is greeted by name as well, so the sign-in itself has come
    // back and not just the old tab's content.
    expect(await act(sameAgent, { tool: "open_tab", url: "http://shop.test/" })).toContain("Hello, ana@tea.test");
    await act(sameAgent, { tool: "close_tab" });
    await act(sameAgent, { tool: "switch_tab", target: "#1" });
  }
});

function numberOf(snapshot: string, label: string): string {
  // Reads the number in front of a label: '#12 button "Take the Garden room"' gives "#12". The
  // label becomes part of a pattern, so it must be free of characters with a special meaning
  // there. Without a match the result is "none", which is no number of any element.
  return new RegExp(`(#\\d+) \\w+ "${label}"`).exec(snapshot)?.[1] ?? "none";
}
