/*
 * Connects a second device by link: the owner copies it from the dialog, a phone opens it, and a
 * second opening of the same link is refused.
 */
import { composer } from "./chat-screen.ts";
import { startPhone } from "./phone.ts";
import { expect, test } from "./studio.ts";

test("a link from the menu connects one more device, which closes it for others", async ({ page, studio }) => {
  await studio.open(page);
  await page.evaluate(() => {
    // The copied link is put into the page title, where the test can read it without access to the
    // clipboard.
    navigator.clipboard.writeText = async (text) => void (document.title = text);
  });
  await page.getByRole("button", { name: "Go to" }).click();
  await page.getByRole("menuitem", { name: "Connect a device…" }).click();
  const dialog = page.getByRole("dialog", { name: "Connect a device" });
  await expect(dialog.getByRole("img", { name: "Opens the studio on your phone" })).toBeVisible();
  await dialog.getByRole("button", { name: "Copy the link" }).click();
  await expect(page).toHaveTitle(/\/pair#/);
  const { pathname, hash } = new URL(await page.title());

  const phone = await startPhone(studio.doorAddress);
  // The query has to stand before the hash to count as one. Its plus sign is read as a space,
  // hence "Kitchen tablet" in the dialog.
  await phone.page.goto(phone.at(`${pathname}?d=Kitchen+tablet${hash}`));
  await expect(composer(phone.page)).toBeVisible();
  await expect(dialog.getByText("Kitchen tablet is connected.")).toBeVisible();
  await phone.page.goto(phone.at(`${pathname}${hash}`));
  await expect(phone.page.getByText("This code isn't good any more.")).toBeVisible();
  await phone.close();
});
