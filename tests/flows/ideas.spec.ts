/*
 * Follows an idea from the form to the model: it is written down with a marked picture, kept under
 * a section, found there again and handed over to be built. The model's reply is queued just
 * before "Build it", and the checks then read the request that this button has caused, to see that
 * title, picture and marks have all gone along.
 */
import { join } from "node:path";
import { copyProject } from "../world/projects/copy-project.ts";
import { waitForReply } from "./chat-screen.ts";
import { openDockTab, openProject } from "./open-project.ts";
import { expect, lastRequest, test } from "./studio-with-model.ts";

test("the owner keeps an idea with a drawing on a picture, finds it at its section, and has it built", async ({ page, studio, model }) => {
  // The project has to lie in the projects folder before it can be opened from there.
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  await studio.open(page);
  await openProject(page, folder);
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "App");
  const dock = page.getByRole("complementary", { name: "Dock" });
  await dock.getByRole("tab", { name: "Ideas" }).click();
  await dock.getByRole("textbox", { name: "Idea" }).fill("Gift wrap");
  await dock.locator("input[type=file]").setInputFiles({ name: "cart.png", mimeType: "image/png", buffer: await page.screenshot() });
  const picture = dock.getByRole("img", { name: "Picture of the idea" });
  // Draws two lines, from (20, 20) and from (20, 80), both to (90, 60). The second hover moves the
  // mouse while the button is down, which makes the stroke. force skips the check that nothing
  // else lies over the picture.
  for (const y of [20, 80]) {
    await picture.hover({ position: { x: 20, y }, force: true });
    await page.mouse.down();
    await picture.hover({ position: { x: 90, y: 60 }, force: true });
    await page.mouse.up();
  }
  // Two lines less one leaves one, the "1" that the request must name below.
  await dock.getByRole("button", { name: "Take back the last line" }).click();
  await dock.getByRole("combobox", { name: "Section" }).click();
  await page.getByRole("option", { name: "Cart" }).click();
  await dock.getByRole("button", { name: "Keep it" }).click();
  await expect(dock.getByRole("list", { name: "Ideas" })).toContainText("Gift wrap");

  await dock.getByRole("tab", { name: "Sections" }).click();
  await dock.getByRole("button", { name: "Cart" }).click();
  await dock.getByText("Ideas (1)").click();
  model.say("Wrapped.");
  await dock.getByRole("button", { name: "Build it" }).click();
  await waitForReply(page, "Wrapped.");
  // The request is searched as JSON, where quotes carry a backslash.
  expect(lastRequest(model)).toContain('Promote Idea Bucket card \\"Gift wrap\\"');
  // Accepts the picture before or after the words, as their order in the request doesn't matter.
  expect(lastRequest(model)).toMatch(/Includes 1 gold canvas markup annotation\(s\)\..*data:image\/jpeg|data:image\/jpeg.*Includes 1 gold/);
  await expect(dock.getByText("In work").last()).toBeVisible();
});
