import { composer, messages, send } from "./chat-screen.ts";
import { startPhone } from "./phone.ts";
import { expect, test } from "./studio-with-model.ts";

test("a phone's first minute, over plain HTTP", async ({ page, studio, model }) => {
  await studio.open(page);
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Devices" }).click();
  await page.getByRole("button", { name: "Connect a device" }).click();
  const code = await page.getByText(/^\d{3} \d{3}$/).innerText();
  const phone = await startPhone(studio.doorAddress);
  try {
    const problems: string[] = [];
    phone.page.on("pageerror", ({ message }) => problems.push(message));
    phone.page.on("console", (message) => message.type() === "error" && problems.push(`${message.text()} ${message.location().url}`));

    // By hand, an owner types the address alone.
    await phone.page.goto(phone.at("/"));
    await expect(phone.page.getByText("This connection isn't encrypted.")).toBeVisible();
    await phone.page.getByRole("textbox", { name: "Code" }).fill(code === "000 000" ? "000001" : "000000");
    await phone.page.getByRole("button", { name: "Connect" }).click();
    await expect(phone.page.getByText("This isn't the code that the studio shows.")).toBeVisible();
    // The browser notes each refusal.
    expect(problems.splice(0)).toEqual([expect.stringContaining("403")]);

    await phone.page.getByRole("textbox", { name: "Code" }).fill(code);
    await phone.page.getByRole("button", { name: "Connect" }).click();
    model.say("There are three clients.");
    await expect(composer(phone.page)).toBeVisible();
    await send(phone.page, "Count the clients");
    await expect(messages(phone.page).getByText("There are three clients.")).toBeVisible();
    await phone.page.getByRole("button", { name: /^Talk/ }).click();
    await expect(phone.page.getByText("Browsers allow no microphone here")).toBeVisible();
    expect(problems).toEqual([]);
  } finally {
    await phone.close();
  }
});
