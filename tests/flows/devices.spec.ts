import type { Page } from "@playwright/test";
import { approvalCard, composer, messages, send } from "./chat-screen.ts";
import { startPhone, type Phone } from "./phone.ts";
import { expect, replyWith, test as studioTest } from "./studio-with-model.ts";

const test = studioTest.extend<{ phone: Phone }>({
  phone: async ({ studio }, provide) => {
    const phone = await startPhone(studio.doorAddress);
    await provide(phone);
    await phone.close();
  },
});

/** The owner opens the door, and the phone reads what the picture says. */
async function connect(page: Page, phone: Phone): Promise<void> {
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Devices" }).click();
  await page.getByRole("button", { name: "Connect a device" }).click();
  const code = await page.getByText(/^\d{3} \d{3}$/).innerText();
  await phone.page.goto(phone.at("/pair"));
  await phone.page.getByRole("textbox", { name: "Code" }).fill(code);
  await phone.page.getByRole("button", { name: "Connect" }).click();
  await expect(composer(phone.page)).toBeVisible();
}

test("the owner writes on his phone, and his computer does it", async ({ page, phone, studio, model }) => {
  await studio.open(page);
  await connect(page, phone);
  await expect(page.getByRole("list", { name: "Connected devices" })).toContainText("Pixel 8");
  await expect(page.getByText("Pixel 8 works on this computer.")).toBeVisible();

  model.say(replyWith({ tool: "navigate", url: "http://clients.test/" })).say("There are three clients.");
  await send(phone.page, "Count the clients");
  await expect(messages(phone.page).getByText("There are three clients.")).toBeVisible();

  model.answerSecondLook = () => ({ asked: false });
  model.say(replyWith({ tool: "click", target: "✕" })).say("Ana is gone.");
  await send(phone.page, "Tidy up there");
  await approvalCard(phone.page).getByRole("button", { name: "Approve" }).click();
  await expect(approvalCard(page)).toBeHidden();
  await expect(messages(phone.page).getByText("Ana is gone.")).toBeVisible();

  await page.getByRole("button", { name: "Disconnect Pixel 8" }).click();
  await expect(page.getByText("Pixel 8 works on this computer.")).toBeHidden();
  await send(phone.page, "Bring her back");
  await expect(messages(phone.page).getByText("This device isn't connected with the studio any more.")).toBeVisible();
});
