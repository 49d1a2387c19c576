/*
 * Lets a phone and the computer share one studio, and checks that either can ask, approve and
 * stop. Each test first opens the studio, then pairs the phone with a code shown on the computer,
 * and from there compares the two screens. Model replies are queued before a message is sent; some
 * are held back until the test releases them, which fixes the moment at which a connection breaks
 * or a job is stopped.
 */
import type { Page } from "@playwright/test";
import type { ReplyScript } from "../world/models/reply-script.ts";
import { approvalCard, composer, messages, send } from "./chat-screen.ts";
import { startPhone, type Phone } from "./phone.ts";
import { expect, lastRequest, replyWith, test as studioTest } from "./studio-with-model.ts";

const test = studioTest.extend<{ phone: Phone }>({
  // Each test gets a fresh phone, not yet connected, which is closed again afterwards.
  phone: async ({ studio }, provide) => {
    const phone = await startPhone(studio.doorAddress);
    await provide(phone);
    await phone.close();
  },
});

async function openDevices(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Devices" }).click();
}

/** The owner opens the door, and types on his phone what the studio shows. */
async function connect(page: Page, phone: Phone): Promise<void> {
  await openDevices(page);
  await enterCode(page, phone, () => phone.page.goto(phone.at("/pair")));
}

/**
 * The way to the code field is passed in, because a new phone goes to the pairing page while a
 * disconnected one uses its own button. The code has to be read from the computer before it can be
 * typed on the phone.
 */
async function enterCode(page: Page, phone: Phone, openPairPage: () => Promise<unknown>): Promise<void> {
  await page.getByRole("button", { name: "Connect a device" }).click();
  // Three digits, a blank and three digits, such as "123 456". It is typed with the blank, just as
  // shown.
  const code = await page.getByText(/^\d{3} \d{3}$/).innerText();
  await openPairPage();
  await phone.page.getByRole("textbox", { name: "Code" }).fill(code);
  await phone.page.getByRole("button", { name: "Connect" }).click();
  await expect(composer(phone.page)).toBeVisible();
  await expect(page.getByText("Pixel 8 is connected to this computer.")).toBeVisible();
}

/** A reply that comes when it is let go. */
function sayLater(model: ReplyScript, text: string): () => void {
  let letGo = () => {};
  // The promise runs its function at once, so letGo is the real resolver before it is returned. If
  // the caller never calls it, the reply never comes.
  model.say(text, { thinksUntil: new Promise<void>((resolve) => (letGo = resolve)) });
  return letGo;
}

const stopButton = (page: Page) => page.getByRole("button", { name: "Stop AI Agent" });
/**
 * Polls until the prompt shows up in a model request. Tests wait for this before they cut, reload
 * or stop something, as otherwise the message might not have arrived yet.
 */
const isAsked = (model: ReplyScript, prompt: string) => expect.poll(() => JSON.stringify(model.requests).includes(prompt)).toBe(true);

test("the owner writes on his phone, and his computer does it", async ({ page, phone, studio, model }) => {
  await studio.open(page);
  await connect(page, phone);
  await page.getByRole("button", { name: "Rename Pixel 8" }).click();
  // Without exact, "Name" would also match any text field whose name merely contains it.
  await page.getByRole("textbox", { name: "Name", exact: true }).fill("Pocket phone");
  await page.getByRole("dialog").getByRole("button", { name: "Rename" }).click();
  await expect(page.getByRole("list", { name: "Connected devices" })).toContainText("Pocket phone");

  model.say(replyWith({ tool: "navigate", url: "http://clients.test/" })).say("There are three clients.");
  await send(phone.page, "Count the clients");
  await expect(messages(phone.page).getByText("There are three clients.")).toBeVisible();

  // With this answer the click isn't carried out at once but waits on a card for the owner's yes.
  model.answerSecondLook = () => ({ asked: false });
  model.say(replyWith({ tool: "click", target: "✕" })).say("Ana is gone.");
  await send(phone.page, "Tidy up there");
  await approvalCard(phone.page).getByRole("button", { name: /^Yes/ }).click();
  // The yes was given on the phone, and the card on the computer has to go as well: one answer
  // settles it for both.
  await expect(approvalCard(page)).toBeHidden();
  await expect(messages(phone.page).getByText("Ana is gone.")).toBeVisible();

  // He has left the computer, which still works for him.
  model.say(replyWith({ tool: "click", target: "Delete" })).say("Bob is gone.");
  await send(page, "Tidy up there as well");
  await expect(approvalCard(phone.page)).toContainText("Press “Delete” next to “Bob”");
  // The request came from the computer this time, so the card on the phone quotes the message it
  // belongs to.
  await expect(approvalCard(phone.page)).toContainText("For “Tidy up there as well”");
  await approvalCard(phone.page).getByRole("button", { name: /^Yes/ }).click();
  await expect(approvalCard(page)).toBeHidden();
  await expect(messages(page).getByText("Bob is gone.")).toBeVisible();

  await openDevices(page);
  await page.getByRole("button", { name: "Disconnect Pocket phone" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Disconnect" }).click();
  await expect(page.getByText("Pixel 8 is connected to this computer.")).toBeHidden();
  await send(phone.page, "Bring her back");
  // The phone still shows its chat after the disconnect, but a new message gets this notice in
  // place of an answer.
  await expect(messages(phone.page).getByText("This device isn't connected with the studio any more.")).toBeVisible();
});

test("the computer works on while the phone is away", async ({ page, phone, studio, model }) => {
  await studio.open(page);
  await connect(page, phone);

  const answer = sayLater(model, "Three clients.");
  await send(phone.page, "Count the clients");
  await isAsked(model, "Count the clients");
  await phone.whileOffline(async () => {
    await expect(messages(phone.page).getByText("has broken off")).toBeVisible();
    // Let go only once the phone has noticed the break, so the answer is finished while nobody on
    // the phone can receive it.
    answer();
  });
  await expect(messages(phone.page).getByText("Three clients.")).toBeVisible();

  const answerAgain = sayLater(model, "Four orders.");
  await send(phone.page, "Count the orders");
  await isAsked(model, "Count the orders");
  // A reload loses the page's whole state, not just its connection; the answer has to find its way
  // into the new page.
  await phone.page.reload();
  answerAgain();
  await expect(messages(phone.page).getByText("Four orders.")).toBeVisible();
});

test("Stop on the phone ends what it has asked for, and nothing else", async ({ page, phone, studio, model }) => {
  await studio.open(page);
  await connect(page, phone);

  // The report is held open so that two jobs run side by side when the phone presses Stop. Only
  // the phone's own may end.
  const answer = sayLater(model, "The report: sales are up.");
  await send(page, "Write the report");
  await isAsked(model, "Write the report");
  await composer(page).fill("And then");
  await send(phone.page, "Count the clients");
  await stopButton(phone.page).click();
  await expect(messages(phone.page).getByText("Stopped.")).toBeVisible();
  answer();
  await expect(messages(page).getByText("The report: sales are up.")).toBeVisible();
  // The half-written text on the computer must survive what was done on the phone.
  await expect(composer(page)).toHaveValue("And then");

  model.answerSecondLook = () => ({ asked: false });
  // No closing sentence is queued after the click, because the job is stopped while its card
  // waits.
  model.say(replyWith({ tool: "navigate", url: "http://clients.test/" })).say(replyWith({ tool: "click", target: "✕" }));
  await send(phone.page, "Tidy up there");
  await expect(approvalCard(phone.page)).toBeVisible();
  await expect(approvalCard(page)).toBeVisible();
  await stopButton(phone.page).click();
  // Stop withdraws the card on both screens, and the computer must not go on showing a running
  // job.
  await expect(approvalCard(page)).toBeHidden();
  await expect(stopButton(page)).toBeHidden();
});

test("the phone hears why its computer doesn't answer, and can connect again", async ({ page, phone, studio, model }) => {
  await studio.open(page);
  await connect(page, phone);

  // The release function is dropped on purpose, so this request is still open when the studio page
  // goes away.
  sayLater(model, "Never.");
  await send(phone.page, "Count the clients");
  await isAsked(model, "Count the clients");
  await page.goto("about:blank");
  await expect(messages(phone.page).getByText("The studio was closed on the computer.")).toBeVisible();
  // SIGKILL gives the program no chance to save anything on its way out. The pairing can only be
  // there afterwards if it was stored earlier.
  await studio.restart("SIGKILL");
  await studio.open(page);
  await expect(page.getByText("Pixel 8 is connected to this computer.")).toBeVisible();
  // Queued before "Try again", which asks the same question once more without it being typed
  // again.
  model.say("Three clients.");
  await phone.page.getByRole("button", { name: "Try again" }).click();
  await expect(messages(phone.page).getByText("Three clients.")).toBeVisible();

  // Once the computer has taken over, the phone has to ask for the work back before it goes on.
  await page.getByRole("button", { name: "Take back" }).click();
  await phone.page.getByRole("button", { name: "Work on it again" }).click();
  await expect(page.getByText("Pixel 8 is connected to this computer.")).toBeVisible();

  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Devices" }).click();
  await page.getByRole("button", { name: "Disconnect Pixel 8" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Disconnect" }).click();
  await expect(page.getByText("Pixel 8 is connected to this computer.")).toBeHidden();
  // A removed device needs a new code, even when it starts from its own button.
  await enterCode(page, phone, () => phone.page.getByRole("button", { name: "Connect again" }).click());
  model.say("Ana, Bob and Cy.");
  await send(phone.page, "Who are they?");
  await expect(messages(phone.page).getByText("Ana, Bob and Cy.")).toBeVisible();
  // The earlier answer is still part of the request, so the conversation has outlived both the
  // restart and the new pairing.
  expect(lastRequest(model)).toContain("Three clients.");
});
