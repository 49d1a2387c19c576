/*
 * Plays a short conversation about late orders up to the approval card for sending a note, then
 * photographs the window into docs/studio.png. It is skipped unless README_PICTURE is set, since
 * it overwrites that file.
 */
import { approvalCard, messages, send } from "./chat-screen.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test.skip(!process.env["README_PICTURE"], "README_PICTURE=1 npx playwright test readme-picture: draws docs/studio.png anew");
test.use({ viewport: { width: 1280, height: 800 } });

test("the picture in the README", async ({ page, studio, model }) => {
  // Deeds that involve /notes are reported as unasked, which brings up the approval card. All
  // others pass, so the reading and typing before it run through.
  model.answerSecondLook = (asked) => (asked.includes("/notes") ? { asked: false, unasked: "sending the note", deed: "Tell [Ana Reyes] that her Sencha leaves tomorrow" } : { asked: true });
  await studio.open(page);
  // Clicks this button away whenever it turns up in the way of a step.
  await page.addLocatorHandler(page.getByRole("button", { name: "Stay silent" }), (button) => button.click());
  model.say(replyWith({ tool: "navigate", url: "http://tea.test/" }));
  model.say(replyWith(
    { tool: "type", target: "To", text: "Ana Reyes" },
    { tool: "type", target: "Note", text: "Dear Ana, your Sencha is late, and I am sorry. It leaves tomorrow morning." },
  ));
  model.say(`Two orders are late:\n\n| Order | Customer | Due |\n|---|---|---|\n| 1041 | Ana Reyes | Dec 21 |\n| 1043 | Café Marlow | Dec 22 |\n\nThe note to Ana is drafted.\n${replyWith({ tool: "click", target: "Send the note" })}`);
  await send(page, "Which orders at tea.test are late? Draft a note to the first customer.");
  await expect(approvalCard(page)).toBeVisible({ timeout: 90_000 });
  await expect(messages(page).getByText("Two orders are late")).toBeVisible();
  // Moves the pointer into the corner, so that no hover effect gets into the picture.
  await page.mouse.move(0, 0);
  await page.waitForTimeout(1500);
  await page.screenshot({ path: "docs/studio.png" });
});
