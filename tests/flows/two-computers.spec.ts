/*
 * Checks that two paired computers can work for each other and that the owner can end this from
 * either side. The first studio has the scripted model; the laptop is a second studio started just
 * for the test. One long test pairs them, sends work from the laptop, looks at the other screen,
 * takes control back, and then does the same in the other direction. The order matters, as each
 * part builds on the connection made before.
 */
import type { Page } from "@playwright/test";
import { approvalCard, messages, send } from "./chat-screen.ts";
import { startStudio, type Studio } from "./studio.ts";
import { expect, replyWith, test as studioTest } from "./studio-with-model.ts";

/** The owner's laptop, which has no model of its own. */
interface Laptop {
  page: Page;
  studio: Studio;
}

const test = studioTest.extend<{ laptop: Laptop }>({
  laptop: async ({ browser, program, speechModels }, provide) => {
    // The function that stops the studio is split off, so the test gets only what fits Studio and
    // the fixture alone ends it.
    const { end, ...studio } = await startStudio(program, speechModels);
    const page = await browser.newPage();
    // The test runs while this waits; what follows is the clean-up, the page first and then the
    // studio it talks to.
    await provide({ page, studio });
    await page.close();
    await end();
  },
});

async function openDevices(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Devices" }).click();
}

/** The computer shows a code, which the owner types at the other one: that has found it in the network. */
async function connect(from: Page, to: Page, { doorAddress }: Studio): Promise<void> {
  await openDevices(to);
  await to.getByRole("button", { name: "Connect a device" }).click();
  // The code is shown as two groups of three digits and is typed at the other computer as it
  // stands.
  const code = await to.getByText(/^\d{3} \d{3}$/).innerText();
  await openDevices(from);
  await from.getByRole("button", { name: "Look for them" }).click();
  // More than one studio may be found in the network, so the entry is picked by the address of the
  // one that showed the code.
  await from.getByRole("listitem").filter({ hasText: doorAddress }).getByRole("button", { name: "Enter its code" }).click();
  await from.getByRole("textbox", { name: "Its code" }).fill(code);
  // Without exact, the name would also match "Connect a device".
  await from.getByRole("button", { name: "Connect", exact: true }).click();
}

const wasTakenBack = (page: Page) => page.getByText(/^".+" manually rejected your remote control session and took back local control/);
const takeBack = (page: Page) => page.getByRole("button", { name: "Take back" });

test("two computers work for each other, until the owner takes one back", async ({ page, studio, model, laptop }) => {
  await studio.open(page);
  await laptop.studio.open(laptop.page);
  await openDevices(laptop.page);
  // Letting devices in on the laptop prepares the last part, where the first computer goes to work
  // on it.
  await laptop.page.getByRole("switch", { name: "Let your devices in" }).click();
  // The name given here is what the other computer shows, in the notice below and later in "Work
  // on Laptop".
  await laptop.page.getByRole("textbox", { name: "This computer's name" }).fill("Laptop");
  await laptop.page.getByRole("button", { name: "Rename" }).click();
  await connect(laptop.page, page, studio);
  await expect(page.getByText("Laptop is connected to this computer.")).toBeVisible();

  model.say(replyWith({ tool: "navigate", url: "http://clients.test/" })).say("There are three clients.");
  // The laptop has no model, so the answer comes from the other computer. The talk itself stays in
  // the laptop's chat and must not turn up over there.
  await send(laptop.page, "Count the clients");
  await expect(messages(laptop.page).getByText("There are three clients.")).toBeVisible();
  await expect(messages(page).getByText("There are three clients.")).toBeHidden();

  // The second look finds that the owner did not ask for this, so the click needs his approval.
  // The card appears at the laptop, where he is sitting.
  model.answerSecondLook = () => ({ asked: false });
  model.say(replyWith({ tool: "click", target: "✕" })).say("Ana is gone.");
  await send(laptop.page, "Tidy up there");
  await approvalCard(laptop.page).getByRole("button", { name: /^Yes/ }).click();
  await expect(messages(laptop.page).getByText("Ana is gone.")).toBeVisible();

  // These computers have no display: then the page that is open there stands for it.
  await page.getByRole("tab", { name: "Browser" }).click();
  await laptop.page.getByRole("button", { name: /^More for/ }).click();
  // The wait for the popup starts before the click; started afterwards, it could miss a window
  // that opens at once.
  const opening = laptop.page.waitForEvent("popup");
  await laptop.page.getByRole("menuitem", { name: /^Show the screen of/ }).click();
  await expect((await opening).getByRole("img", { name: /^Live Remote Screen/ })).toBeVisible();

  model.say("Nine.");
  // This is sent at the first computer itself, so its chat holds something the laptop can be
  // shown.
  await send(page, "What does oolong cost?");
  await laptop.page.getByRole("button", { name: /^More for/ }).click();
  await laptop.page.getByRole("menuitem", { name: /^See what/ }).click();
  const there = laptop.page.getByRole("dialog");
  await expect(there.getByRole("img", { name: /^The screen of/ })).toBeVisible();
  await expect(there.getByRole("list", { name: "Its chat" })).toContainText("What does oolong cost?");
  await there.getByRole("combobox", { name: "Bot there" }).click();
  await laptop.page.getByRole("option", { name: /Oriwen|Vyra/ }).last().click();
  await laptop.page.keyboard.press("Escape");

  // The button stands on the computer that is being controlled, and the notice appears on the one
  // that loses control.
  await takeBack(page).click();
  await expect(wasTakenBack(laptop.page)).toBeVisible();
  await expect(takeBack(page)).toBeHidden();

  // The one pairing opens the laptop as well.
  await page.getByRole("button", { name: "Go to" }).click();
  await page.getByRole("menuitemcheckbox", { name: "Work on Laptop" }).click();
  // Now the roles are swapped: the laptop is the one under control and offers to take itself back.
  await expect(takeBack(laptop.page)).toBeVisible();
  await takeBack(laptop.page).click();
  await expect(wasTakenBack(page)).toBeVisible();
});
