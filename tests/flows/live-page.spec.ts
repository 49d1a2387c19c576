/*
 * Runs real projects in the dock's live page and checks how pointing, editing and the running app
 * work together. The first test picks a button, sends a wish about it and follows the edit into
 * the file, the page and git's status. The second writes a small server of its own, to see the
 * view follow it after an edit while the agent also opens another site. Model replies are
 * scripted, but the edits they ask for change real files in the project's folder.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { copyProject } from "../world/projects/copy-project.ts";
import { composer, send, waitForReply } from "./chat-screen.ts";
import { clickIn, runIn, textOf } from "./docked-view.ts";
import { openDockTab, openProject } from "./open-project.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test("the owner points at a button of his running app, says what should change, and exactly that changes", async ({ page, studio, model }) => {
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  // Runs in the copied project, gives its output as text, and throws if git reports a failure.
  const git = (...args: string[]) => execFileSync("git", args, { cwd: folder, encoding: "utf8" });
  await studio.open(page);
  await openProject(page, folder);
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "App");
  await page.getByRole("complementary", { name: "Dock" }).getByRole("button", { name: "Cart" }).click();
  await page.getByRole("tab", { name: "Live page" }).click();
  await page.getByRole("button", { name: "Start the app" }).click();
  const app = page.getByLabel("Your app", { exact: true });
  await expect.poll(() => textOf(app)).toContain("Pay");
  // The lock stays on for the rest of the test, so the later edit to Button.tsx also shows what it
  // still lets through.
  await page.getByRole("button", { name: "Keep Oriwen's edits to this section" }).click();
  await expect(page.getByText(/^🔒 Locked AI writes to "Cart"/)).toBeVisible();

  const pick = page.getByRole("button", { name: "Pick" });
  await pick.click();
  // Escape means something only once the picker is on, so its pressed state is awaited first.
  await expect(pick).toHaveAttribute("aria-pressed", "true");
  await page.keyboard.press("Escape");
  await expect(page.getByText("Element picker cancelled.")).toBeVisible();
  await pick.click();
  await clickIn(app, ".button");
  await expect(page.getByText("Resolved <button> → src/components/Button.tsx (Tier 1)")).toBeVisible();
  // A normal press on this button leads to "Thank you!". Its absence shows that the picker kept
  // the click from the app.
  expect(await textOf(app)).not.toContain("Thank you!");
  const chip = page.getByRole("main").getByText('"Pay" in Button.tsx:3');
  await expect(chip).toBeVisible();

  const edit = { tool: "apply_surgical_edit", filePath: "src/components/Button.tsx", searchBlock: 'className="button"', replaceBlock: 'className="button" style={{ background: "green" }}' };
  model.say(replyWith(edit)).say("It is green now.");
  // The text is typed on the keyboard and not put into a field, so it arrives only if picking has
  // moved the focus to the composer.
  await expect(composer(page)).toBeFocused();
  await page.keyboard.type("make it green");
  await page.keyboard.press("Enter");
  await waitForReply(page, "It is green now.");
  // The first request is the one made before the edit, and it must already name the component,
  // file and line that were picked.
  expect(JSON.stringify(model.requests[0]?.body)).toContain("(Button @ src/components/Button.tsx:3, Tier 1)");
  // The colour is read as the browser computes it, where "green" is rgb(0, 128, 0). It is polled
  // because the page takes up the edit a little later.
  await expect.poll(() => runIn(app, 'getComputedStyle(document.querySelector(".button")).backgroundColor')).toBe("rgb(0, 128, 0)");
  // The whole output is compared, so a second changed file or a new one would fail here. The
  // leading space means that the change is not staged.
  expect(git("status", "--short")).toBe(" M src/components/Button.tsx\n");

  // What comes next may be about something else.
  await expect(chip).toBeHidden();
});

test("the live page stays while the agent works, follows the app's server to another port, and marks what fails", async ({ page, studio, model }) => {
  const folder = join(studio.projectsFolder, "tea");
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "package.json"), JSON.stringify({ scripts: { dev: "node server.js" } }));
  // Port 0 asks the system for a free port at each start, and the log line tells which one it got.
  // The button sits in a frame inside the page; a frame is 150 pixels high by default, so 99
  // pixels and the full width put its middle on the button. The error in the page's script is what
  // should be marked.
  writeFileSync(join(folder, "server.js"), `
    const part = '<button data-vyra-source="server.js:3" style="width: 100%; height: 99px">Brew</button>';
    const page = '<h1>Green tea</h1><iframe src="/part"></iframe><script>console.error("No kettle")</script>';
    require("node:http").createServer((request, response) => {
      response.setHeader("content-type", "text/html");
      response.end(request.url === "/part" ? part : page);
    }).listen(0, function () { console.log("port " + this.address().port) });`);
  await studio.open(page);
  await openProject(page, folder);
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "App");
  await page.getByRole("tab", { name: "Live page" }).click();
  await page.getByRole("button", { name: "Start the app" }).click();
  const app = page.getByLabel("Your app", { exact: true });
  await expect.poll(() => textOf(app)).toContain("Green tea");
  await expect(page.getByText(/^No kettle/)).toBeVisible();
  // Kept for the comparison after the edit, when the server has started again.
  const firstAddress = await page.getByLabel("Path in your app").inputValue();

  await page.getByRole("button", { name: "Pick" }).click();
  await clickIn(app, "iframe");
  await expect(page.getByText("Resolved <button> → server.js (Tier 1)")).toBeVisible();

  const edit = { tool: "apply_surgical_edit", filePath: "server.js", searchBlock: "Green tea", replaceBlock: "Black tea" };
  // One reply holds both the edit and a visit to another site, so the browser has a reason to come
  // forward while the app should stay in view.
  model.say(replyWith(edit, { tool: "navigate", url: "http://strict.test/" })).say("It is black now.");
  await send(page, "make it black");
  await waitForReply(page, "It is black now.");
  await expect(app).toBeInViewport();
  await expect.poll(() => textOf(app)).toContain("Black tea");
  // The path is read just once, which works because the line before has waited for the new
  // server's page.
  expect(await page.getByLabel("Path in your app").inputValue()).not.toBe(firstAddress);
  await expect(page.getByRole("tab", { name: "Browser, 1 new" })).toBeVisible();
});
