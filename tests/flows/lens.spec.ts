/*
 * Drives one long visit to a copied shop project through the dock's live page: plan, recording,
 * comparison, picking a section and building a new one. The steps build on each other, so their
 * order matters: the picture taken before the recorded press is one half of the later comparison,
 * and the running app serves each later step. Results are checked in three places: on the screen,
 * in the flow file saved in the project folder, and in the last request that reached the scripted
 * model.
 */
import { appendFileSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { copyProject } from "../world/projects/copy-project.ts";
import { send, waitForReply } from "./chat-screen.ts";
import { clickIn, textOf } from "./docked-view.ts";
import { openDockTab, openProject } from "./open-project.ts";
import { expect, lastRequest, test } from "./studio-with-model.ts";

test("the owner sees when a section leaves its plan, records what he does in his app, compares how it looked, and adds a section to the page", async ({ page, studio, model }) => {
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  await studio.open(page);
  await openProject(page, folder);
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "App");
  const dock = page.getByRole("complementary", { name: "Dock" });
  await dock.getByRole("button", { name: "Cart" }).click();
  await dock.getByRole("tab", { name: "Live page" }).click();
  await dock.getByRole("button", { name: "Start the app" }).click();
  const app = dock.getByLabel("Your app", { exact: true });
  // The app needs time to start, so its text is asked for again and again until the cart's button
  // is there.
  await expect.poll(() => textOf(app)).toContain("Pay");

  await dock.getByRole("button", { name: "The section behind the page" }).click();
  await dock.getByRole("button", { name: "Keep this plan" }).click();
  await expect(dock.getByText("As in plan v1")).toBeVisible();
  // A trailing comment changes the file but not what the page shows, so it is the changed file
  // alone that ends the match with the plan.
  appendFileSync(join(folder, "src/pages/CartPage.tsx"), "// Newer\n");
  await expect(dock.getByText("As in plan v1")).toBeHidden();

  await dock.getByRole("radio", { name: "Checks" }).click();
  await dock.getByRole("button", { name: "Before" }).click();
  await expect(dock.getByText("📸 Captured Baseline before.png snapshot.")).toBeVisible();
  await dock.getByRole("button", { name: "Record what I do" }).click();
  await expect(dock.getByText(/^🔴 Recording/)).toBeVisible();
  await clickIn(app, ".button");
  await expect.poll(() => textOf(app)).toContain("Thank you!");
  await dock.getByRole("button", { name: "Stop recording" }).click();
  // Two steps come from a single press: the opening of /cart counts as the first, the press on
  // "Pay" as the second.
  await expect(dock.getByText(/^✅ Saved DLP-scrubbed QA Flow \(2 steps, 0 secret/)).toBeVisible();
  // With no saved flow the name falls back to an empty string, and the next line then fails,
  // because it tries to read the folder itself.
  const [saved = ""] = readdirSync(join(folder, ".daravor/qa-flows"));
  expect(JSON.parse(readFileSync(join(folder, ".daravor/qa-flows", saved), "utf8"))).toMatchObject({ route: "/cart", steps: [{ url: "/cart" }, { label: "Pay" }] });
  // What he has in hand stays while he looks at something else.
  await dock.getByRole("button", { name: "The section behind the page" }).click();
  await dock.getByRole("button", { name: "The section behind the page" }).click();
  await dock.getByRole("radio", { name: "Checks" }).click();
  // By now the app has gone from "Pay" to "Thank you!", so the two pictures differ. The slider
  // needs both of them.
  await dock.getByRole("button", { name: "After" }).click();
  await expect(dock.getByRole("slider", { name: "Before and after" })).toBeVisible();

  await dock.getByRole("radio", { name: "Parts of the page" }).click();
  await dock.getByRole("button", { name: "Show the page's sections" }).click();
  const parts = dock.getByRole("list", { name: "Sections of the page" });
  await expect(parts).toContainText("src/pages/CartPage.tsx");
  await parts.getByRole("button").filter({ hasText: "src/pages/CartPage.tsx" }).first().click();
  // The reply has to be lined up before the message goes out, since the model answers from what it
  // has been given to say.
  model.say("It is larger.");
  await send(page, "Make it larger");
  await waitForReply(page, "It is larger.");
  expect(lastRequest(model)).toMatch(/Picked Live UI Element: <section>[^\n]*CartPage @ src\/pages\/CartPage\.tsx/);
  await dock.getByRole("button", { name: "New section" }).click();
  await page.getByRole("menuitem", { name: "Customer Voices" }).click();
  model.say("Built.");
  await dock.getByRole("button", { name: "Build it" }).click();
  await waitForReply(page, "Built.");
  // The file's name follows from the menu entry: "Customer Voices" becomes CustomerVoices.tsx.
  expect(lastRequest(model)).toContain("src/components/sections/CustomerVoices.tsx");
});
