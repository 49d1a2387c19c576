/*
 * Checks the tools that run programs for a project: a shell script under approval, a Node
 * development server, and a plain page that is served again after a restart. The model's replies
 * are scripted, while the processes, ports and files are real. The tests therefore look outside
 * the page as well, at the process table, at the port, and at the requests in which the outcome of
 * each tool goes back to the model.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { approvalCard, send, waitForReply } from "./chat-screen.ts";
import { findFreePort } from "./host-process.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test("a script waits for the owner's approval, and Stop ends it with all that it started", async ({ page, studio, model }) => {
  const pidFile = join(studio.projectsFolder, "tea-shop", "pid");
  // The inner shell writes its own process number, and `exec` lets sleep take over that same
  // number. It runs in the background while the outer shell waits, so ending the outer shell alone
  // would leave the sleep running.
  const command = "sh -c 'echo $$ > pid; exec sleep 300' & wait";
  await page.addInitScript(() => {
    // The settings must be stored before this runs, since JSON.parse throws on a missing entry.
    // The other settings are kept as they are.
    const settings = JSON.parse(localStorage["vyra_bot_settings_v1"]);
    localStorage["vyra_bot_settings_v1"] = JSON.stringify({ ...settings, autonomyGear: "guarded", browserSafeMode: true });
  });
  model.say(replyWith({ tool: "create_coding_project", name: "Tea Shop" }, { tool: "run_local_script", command }));
  await studio.open(page);
  await send(page, "Make a project called Tea Shop and run its tests");

  const card = approvalCard(page);
  await expect(card).toContainText("Execute local script/command");
  // The script's first act is to write this file, so its absence shows that nothing has run before
  // the owner's yes.
  expect(existsSync(pidFile)).toBe(false);
  await card.getByRole("button", { name: /^Yes/ }).click();
  // The shell creates the file before it writes to it. Asking for digits and a line break keeps an
  // empty file from being read as a process number.
  await expect.poll(() => existsSync(pidFile) && readFileSync(pidFile, "utf8")).toMatch(/^\d+\n$/);
  // Linux keeps this entry for as long as the process exists, so its disappearance proves that the
  // sleep itself has ended.
  const running = `/proc/${readFileSync(pidFile, "utf8").trim()}/stat`;
  expect(existsSync(running)).toBe(true);

  await page.getByRole("button", { name: "Stop" }).click();
  await expect.poll(() => existsSync(running)).toBe(false);
});

test("a project's development server is written, started, looked at and stopped", async ({ page, studio, model }) => {
  const port = await findFreePort();
  // The page works out its number when it is served. After the edit to 6 * 8 it says "Tea 48", a
  // text that stands nowhere in the source, so finding it proves that the edited file ran.
  const server = "require('http').createServer((q, r) => r.end('<h1>Tea ' + 6 * 7 + '</h1>')).listen(process.env.PORT, () => console.log('ready'))";
  const steps = [
    { tool: "create_coding_project", name: "Tea Shop" },
    { tool: "write_code_file", filePath: "package.json", content: JSON.stringify({ scripts: { dev: "node server.js" } }) },
    { tool: "write_code_file", filePath: "server.js", content: server },
    { tool: "apply_surgical_edit", filePath: "server.js", searchBlock: "6 * 7", replaceBlock: "6 * 8" },
    { tool: "manage_qa_dev_server", portHint: port },
    { tool: "navigate", url: `http://localhost:${port}/` },
  ];
  // Stopping has a reply of its own, so that the page has been opened and read before its server
  // goes away.
  const stop = { tool: "manage_qa_dev_server", devServerAction: "stop" };
  model.say(replyWith(...steps)).say(replyWith(stop)).say("The page is there.");
  await studio.open(page);
  await send(page, "Build a little tea shop page, start it and look at it");
  await waitForReply(page, "The page is there.");

  // The outcomes of the tools come back to the model as part of later requests, so all request
  // bodies are searched as one text.
  const read = JSON.stringify(model.requests.map(({ body }) => body));
  expect(read).toContain(`QA Dev Server READY at http://localhost:${port}/ (spawned PID`);
  expect(read).toContain("Tea 48");
  expect(read).toContain("Stopped managed QA dev server");
  // With the server gone nothing listens on the port, and fetch rejects instead of returning an
  // error status.
  await expect(fetch(`http://localhost:${port}/`)).rejects.toThrow();
});

test("a plain page that ended with the studio comes back by itself", async ({ page, studio, model }) => {
  const port = await findFreePort();
  const address = `http://localhost:${port}/`;
  // There is no package.json here and so no script to start: the folder holds a single index.html.
  model.say(replyWith(
    { tool: "create_coding_project", name: "Candles" }, { tool: "write_code_file", filePath: "index.html", content: "<title>Candles</title><h1>Waxwing</h1>" },
    { tool: "manage_qa_dev_server", portHint: port }, { tool: "navigate", url: address },
  )).say("There it is.");
  await studio.open(page);
  await send(page, "Build me a page for my candles, and show it");
  await waitForReply(page, "There it is.");

  // He sees what was changed, and not the site from which the words came.
  model.say(replyWith({ tool: "open_tab", url: "http://clients.test/" })).say(replyWith({ tool: "apply_surgical_edit", filePath: "index.html", searchBlock: "Waxwing", replaceBlock: "Waxwing & Sons" })).say("It has the new name.");
  await send(page, "Put the name that stands at clients.test on it");
  await waitForReply(page, "It has the new name.");
  // Clients.test was opened last, yet the address must be that of the edited page.
  await expect(page.getByRole("textbox", { name: "Address" })).toHaveValue(address);
  await studio.restart("SIGTERM");
  await page.reload();
  await page.getByRole("button", { name: "Open the dock" }).click();
  // A refused connection counts as an empty text, so the poll goes on until the page is served
  // again.
  await expect.poll(() => fetch(address).then((answer) => answer.text(), () => "")).toContain("Waxwing");
  await expect(page.getByRole("button", { name: "Show it again" })).toBeHidden();
});
