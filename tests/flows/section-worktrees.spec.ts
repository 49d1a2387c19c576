import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { copyProject } from "../world/projects/copy-project.ts";
import { send, waitForReply } from "./chat-screen.ts";
import { openDockTab, openProject } from "./open-project.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test("the agent goes on in the folder of the section that it was sent for, while the owner clicks through the map", async ({ page, studio, model }) => {
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  const cart = "src/pages/CartPage.tsx";
  await studio.open(page);
  await openProject(page, folder);
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "App");
  const dock = page.getByRole("complementary", { name: "Dock" });
  await dock.getByRole("button", { name: "Cart" }).click();
  await dock.getByRole("button", { name: "New worktree" }).click();
  await page.getByRole("menuitem", { name: "CODER-1" }).click();
  await expect(dock.getByText(/^Provisioned isolated worktree/)).toBeVisible();
  const worktree = (await dock.getByText(/^Its work goes to the branch/).locator("..").getAttribute("title")) ?? "";
  const leave = page.getByRole("button", { name: "Work in the whole app: Cart, in its own branch" });
  await leave.click();
  await expect(leave).toBeHidden();
  await dock.getByRole("button", { name: "Cart" }).click();
  await expect(leave).toBeVisible();

  const edit = (searchBlock: string, replaceBlock: string) => ({ tool: "apply_surgical_edit", filePath: cart, searchBlock, replaceBlock });
  model.say(replyWith({ tool: "run_local_script", command: "sleep 4; pwd" }, edit("Your cart", "Your basket"), { tool: "list_project_files" })).say("It is a basket now.");
  await send(page, "Run sleep 4; pwd, then call the cart “Your basket”");
  await dock.getByRole("button", { name: "Products" }).click();
  await waitForReply(page, "It is a basket now.");

  expect(readFileSync(join(worktree, cart), "utf8")).toContain("Your basket");
  expect(execFileSync("git", ["status", "--porcelain"], { cwd: folder, encoding: "utf8" })).toBe("");
  const [first, last] = [model.requests[0], model.requests.at(-1)].map((request) => JSON.stringify(request?.body));
  expect(first).toContain(worktree);
  expect(last).toContain(`${worktree}\\n`);
  expect(last).not.toContain('.git"');

  // By now he looks at another section.
  model.say(replyWith({ tool: "git_rollback_checkpoint" })).say("It is a cart again.");
  await send(page, "No, take that back");
  await waitForReply(page, "It is a cart again.");
  expect(readFileSync(join(worktree, cart), "utf8")).toContain("Your cart");
});
