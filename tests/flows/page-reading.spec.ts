/*
 * Checks what the browser agent reports of a page and how it finds the element that a step means.
 * act hands a tool call to the agent and returns its text: the outcome of the step together with a
 * reading of the page, in which elements carry numbers such as #12. Tests pick a number out of one
 * reading and use it as the target of the next step, or name the element by its text. Where a page
 * changes by itself, they poll it through runInPage.
 */
import { act, findAgent, runInPage, test } from "./agent-door.ts";
import { expect } from "./studio.ts";

test("the agent reads and uses rows, other sites' frames and home-made parts, and sees no secret", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const opened = await act(agent, { tool: "navigate", url: "http://reader.test/" });
  expect(opened).toContain("Bob Stone | 200 $ | Edit");
  // Each alternative is something that the reading must leave out, so a single match of one of
  // them fails the test.
  expect(opened).not.toMatch(/correct horse|481516|Never seen|-> help@/);
  // The reading names the row after "at", which tells this Edit button from those in other rows.
  // The captured part includes the #, as the target expects it.
  const edit = /(#\d+) button "Edit" at "Bob Stone/.exec(opened)?.[1];
  expect(await act(agent, { tool: "click", target: edit })).toContain("Edited Bob Stone");
  expect(opened).toContain('switch "Newsletter" (checked)');
  const shift = /(#\d+) button "Early" at "Bob Stone, Tue"/.exec(opened)?.[1];
  expect(await act(agent, { tool: "click", target: shift })).toContain("Bob Stone on Tue");
  // This has the form of an element's number but is an order's number on the page, and has to lead
  // to that order.
  expect(await act(agent, { tool: "click", target: "#90417" })).toContain("Order 90417");
  expect(await act(agent, { tool: "type", target: "Remark", text: "By the door" })).toContain("By the door");

  await act(agent, { tool: "type", target: "Voucher", text: "V-1" });
  expect(await act(agent, { tool: "click", target: "Pay with Voucher" })).toContain("Paid by V-1");
  expect(await act(agent, { tool: "select", target: "Country", text: "Country 199" })).toContain('list "Country" = "Country 199"');
  expect(await act(agent, { tool: "select", target: "Colour", text: "Green" })).toContain('combobox "Colour" = "Green"');
  expect(await act(agent, { tool: "click", target: "Break the seal" })).toContain("Seal broken");
  expect(await act(agent, { tool: "click", target: "Name it" })).toContain("Call it what?");
  // Without a target, the text answers the question that the click before has raised.
  expect(await act(agent, { tool: "type", text: "Bea" })).toContain("Named Bea");
  // "dit" is only the tail of "Edit"; a piece of a word must not press a button.
  expect(await act(agent, { tool: "click", target: "dit" })).toContain('There is no "dit"');
  const blocked = await act(agent, { tool: "click", target: "Underneath" });
  expect(blocked).toContain('covered by "On top"');
  expect(blocked).toMatch(/button "Underneath".*\(covered\)/);
  // Being covered is told of the button alone; the link in the same reading must not be marked
  // along with it.
  expect(blocked).not.toMatch(/link "Read the terms of the mill".*\(covered\)/);
  expect(await act(agent, { tool: "scroll", direction: "bottom" })).toMatch(/Entry [35]9/);

  // The picture is taken with dots in place of the password, which then stands there again.
  const [during, hasPicture] = await agent.evaluate(async (browserAgent) => {
    const look = () => browserAgent.execScriptInPage("getComputedStyle(document.getElementById('password')).webkitTextSecurity");
    const view = browserAgent.getActiveWebview();
    let during: unknown;
    if (view) {
      // The view's capture is wrapped so that the password's style is read at the very moment of
      // the picture. bind keeps the original method tied to its view.
      const capture = view.capturePage.bind(view);
      view.capturePage = async () => {
        during = await look();
        return capture();
      };
    }
    const isTaken = await browserAgent.captureSetOfMarkScreenshotForVision();
    return [during, isTaken && browserAgent.takePendingPicture()?.startsWith("data:image/jpeg")];
  });
  expect([during, hasPicture]).toEqual(["disc", true]);
  // The picture of the step before may still be under way.
  const look = () => agent.evaluate((browserAgent) => browserAgent.execScriptInPage("getComputedStyle(document.getElementById('password')).webkitTextSecurity"));
  await expect.poll(look).toBe("none");

  const live = await act(agent, { tool: "navigate", url: "http://reader.test/live" });
  const follow = /(#\d+) button "Follow" at "Bob/.exec(live)?.[1];
  expect(await act(agent, { tool: "click", target: follow })).toContain("Followed Bob");
});

test("a number never means another element, be it the next customer's or that of the studio's next run", async ({ page, studio }) => {
  await studio.open(page);
  let agent = await findAgent(page);
  // The name goes into the pattern unescaped, which is fine for plain words as used here. An
  // element that isn't in the reading gives "none", which is no number and so can't hit another
  // element.
  const numberOf = (reading: string, name: string) => new RegExp(`(#\\d+) \\w+ "${name}"`).exec(reading)?.[1] ?? "none";
  const ann = await act(agent, { tool: "navigate", url: "http://reader.test/customer" });
  expect(ann).toContain("Ann Miller");
  expect(ann).not.toContain("robots");
  // Steps that were planned together.
  expect(await act(agent, { tool: "type", target: numberOf(ann, "Salary"), text: "5000" })).toContain("✅");
  expect(await act(agent, { tool: "type", target: numberOf(ann, "Town"), text: "Waco" })).toContain("✅");
  const bob = await act(agent, { tool: "click", target: numberOf(ann, "Next") });
  expect(bob).toContain("Bob Stone");
  // The number comes from Ann's page while Bob's is open. It has to be refused, and the field must
  // stay empty, though Bob's page has a Salary field too; the number from Bob's own reading then
  // works.
  expect(await act(agent, { tool: "type", target: numberOf(ann, "Salary"), text: "6000" })).toContain("choose the updated [#ID]");
  expect(await runInPage(agent, "document.getElementById('salary').value")).toBe("");
  expect(await act(agent, { tool: "type", target: numberOf(bob, "Salary"), text: "7000" })).toContain('"Salary" = "7000"');
  // [^]* also runs across line breaks, where a dot would stop, because outcome and address stand
  // on different lines.
  expect(await act(agent, { tool: "select", target: "Open", text: "Customers" })).toMatch(/✅ Chose[^]*CURRENT URL: http:\/\/reader.test\/\n/);

  const before = await act(agent, { tool: "open_real_chrome", url: "http://booking.test/" });
  await page.reload();
  // The reload ends the page that the old handle belonged to, so the agent has to be found anew.
  agent = await findAgent(page);
  const after = await act(agent, { tool: "open_real_chrome", url: "http://booking.test/" });
  const numbersIn = (reading: string) => [...reading.matchAll(/^#(\d+) /gm)].map(([, number]) => Number(number));
  // If the readings before the reload ended at 40, those after it must start at 41 or higher. A
  // number kept from before then finds nothing instead of a different element.
  expect(Math.min(...numbersIn(after))).toBeGreaterThan(Math.max(...numbersIn(before)));
  expect(await act(agent, { tool: "click", target: numberOf(before, "Book") })).toContain("No element of this page has the number");
});

test("the agent fills in days and colours, hears what only the browser says, and waits for what a page shows late", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const opened = await act(agent, { tool: "navigate", url: "reader.test/appointment" });
  expect(opened).toContain("✅ Opened http://reader.test/appointment");
  expect(opened).toContain('"Prices" (closed)');
  const people = /(#\d+) textbox "People"/.exec(opened)?.[1];
  expect(await act(agent, { tool: "click", target: "Book" })).toMatch(/^⚠️ Clicked "Book", but the browser did not send the form. "Day": /);
  // 01/05/2027 can mean 5 January or 1 May, so it is turned back with a warning instead of being
  // guessed at.
  expect(await act(agent, { tool: "type", target: "Day", text: "01/05/2027" })).toMatch(/^⚠️ .*2027-01-31/);
  // Well written this time, but the field doesn't keep the day, and the step must say so rather
  // than report success.
  expect(await act(agent, { tool: "type", target: "Day", text: "2026-01-05" })).toMatch(/^⚠️ "Day" didn't take it/);
  const filled = await act(agent, { tool: "type", target: "Day", text: "5 January 2027" });
  expect(filled).toMatch(/^✅[^]*"Day" = "2027-01-05"[^]*Loading free times/);
  // The reading right after typing still says that times are loading, so the late result is polled
  // for.
  await expect.poll(() => runInPage(agent, "document.getElementById('times').innerText")).toContain("Morning");
  expect(await act(agent, { tool: "type", target: "Plan", text: "garden.pdf" })).toMatch(/^⚠️ "Plan" takes a file/);
  // 122 characters: twelve repeated ten times, and "17". The reading has to give the whole value
  // back without shortening it.
  const address = `${"Long Street ".repeat(10)}17`;
  expect(await act(agent, { tool: "type", target: people, text: address })).toContain(`"People" = "${address}"`);
  await act(agent, { tool: "type", target: people, text: "6" });
  await act(agent, { tool: "type", target: "Size", text: "4" });
  await act(agent, { tool: "type", target: "Hours", text: "6,5" });
  await act(agent, { tool: "type", target: "Colour", text: "red" });
  // submit sends the form after this last field. The page's answer shows what each field received:
  // "2 pm" became 14:00, "red" #ff0000 and "6,5" 6.5.
  expect(await act(agent, { tool: "type", target: "Begin", text: "2 pm", submit: true })).toContain("Booked 2027-01-05 14:00 4 #ff0000 6 6.5");
  expect(await act(agent, { tool: "select", target: "Sort by", text: "Price" })).toContain("Birch 5 $, Ahorn 9 $");
});

test("a tab that has slept comes back to where it was scrolled", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://reader.test/many-500" });
  await agent.evaluate(async (browserAgent) => {
    const url = "http://reader.test/many-500";
    // Sleep is staged by hand: the tab is remembered, another one is added, and the first gets the
    // sleeping flag with its address and a scroll position of 1500. Switching back to it must load
    // the page and scroll there.
    const sleeper = browserAgent.activeTabId;
    browserAgent.addTab({ url: "http://reader.test/live" });
    browserAgent.tabs = browserAgent.tabs.map((tab) => (tab.id === sleeper ? { ...tab, isAsleep: true, scrolled: { url, top: 1500 } } : tab));
    browserAgent.emit();
    // Its page goes a moment after its tab fell asleep.
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await browserAgent.switchTab(sleeper);
  });
  await expect.poll(() => runInPage(agent, "location.pathname + ' ' + scrollY")).toBe("/many-500 1500");
});
