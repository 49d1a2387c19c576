import { expect, test } from "./studio-with-model.ts";

test("a prompt is answered, and a page is worked in until the task is done", async ({ page, studio, model }) => {
  model
    .say("Good morning. What shall we do?")
    .say('I open the shop.\n<vyra_action>{"tool":"navigate","url":"http://shop.test/"}</vyra_action>')
    .say('<vyra_action>{"tool":"read_page"}</vyra_action>')
    .say("The shop sells **tea**.");
  await studio.open(page);
  const messages = page.getByRole("region", { name: "Messages" });
  const composer = page.getByRole("textbox", { name: /message/i });
  await composer.fill("Good morning!");
  await composer.press("Enter");
  await expect(messages.getByText("What shall we do?")).toBeVisible();

  await composer.fill("Open shop.test and tell me what it sells");
  await composer.press("Enter");
  await expect(messages.getByText("The shop sells tea.")).toBeVisible();
  expect(JSON.stringify(model.requests.at(-1)?.body)).toContain("VIRTUAL SCREEN OBSERVATION");
  await page.screenshot({ path: "/tmp/chat.png" });

  await page.reload();
  await expect(messages.getByText("The shop sells tea.")).toBeVisible();
});
