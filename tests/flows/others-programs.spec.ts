/*
 * Checks when a project's programs may run: after the owner's yes, and again after a second look
 * when files from other people have come in. Real git repositories and small scripts are made in
 * the studio's projects folder, and the scripts leave files behind that show whether they ran. The
 * scripted model asks for commands through run, while the tests answer the approval card and,
 * where they need to, play the second look themselves.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, renameSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Handler } from "../world/serve.ts";
import { page as asPage } from "../world/sites/page.ts";
import { approvalCard, send, waitForReply } from "./chat-screen.ts";
import { openProject } from "./open-project.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

const run = (command: string) => replyWith({ tool: "run_local_script", command });

test("a project's programs run once the owner agrees, and again when the agent has brought those of others", async ({ page, studio, model }) => {
  const [server, folder] = [join(studio.projectsFolder, "server"), join(studio.projectsFolder, "tea")];
  // Name and email go along with each call, so commits don't depend on the git settings of the
  // machine. The name is also what the card shows as "Written by Tom".
  const git = (cwd: string, ...args: string[]) => execFileSync("git", ["-c", "user.name=Tom", "-c", "user.email=tom@tea.test", ...args], { cwd });
  const commit = (text: string) => {
    writeFileSync(join(server, "check.js"), text);
    git(server, "add", ".");
    git(server, "commit", "--quiet", "-m", "Check");
  };
  mkdirSync(server, { recursive: true });
  git(server, "init", "--quiet", "-b", "main");
  // The script leaves an empty file in the folder it runs in, so the file's existence tells
  // whether it ran.
  commit("require('fs').writeFileSync('ran', '')");
  git(studio.projectsFolder, "clone", "--quiet", server, folder);
  // The branch is made after the clone, so the project doesn't know it until the later pull
  // fetches it. The server then returns to main, where the "News" commit has to land.
  git(server, "checkout", "--quiet", "-b", "mint");
  commit("require('fs').writeFileSync('mint-ran', '')");
  git(server, "checkout", "--quiet", "main");
  await studio.open(page);
  await openProject(page, folder);

  const card = approvalCard(page);
  model.say(run("git status; git branch -a; cat check.js")).say(run("node check.js")).say("It passes.");
  await send(page, "Does the check pass?");
  await expect(card).toContainText("Run the programs of “tea” on this computer");
  // Checked while the card is still unanswered: the program must not start ahead of the yes.
  expect(existsSync(join(folder, "ran"))).toBe(false);
  await card.getByText("Details").click();
  await expect(card).toContainText("Written by Tom");
  await card.getByRole("button", { name: "Yes, run them" }).click();
  await waitForReply(page, "It passes.");
  expect(existsSync(join(folder, "ran"))).toBe(true);

  // His team's work of the day, and then what only lies on somebody's branch.
  writeFileSync(join(server, "news.txt"), "new");
  git(server, "add", ".");
  git(server, "commit", "--quiet", "-m", "News");
  // No card is answered in this round. The pull brings news.txt and leaves check.js as it was, so
  // the earlier yes has to be enough; a new card would leave the wait below to time out.
  model.say(run("git pull")).say(run("node check.js")).say("It still passes.");
  await send(page, "Fetch the newest, and check again");
  await waitForReply(page, "It still passes.");
  expect(existsSync(join(folder, "news.txt"))).toBe(true);

  // Bringing files and running them in one command is turned back with a hint. The checkout then
  // goes alone, and the run after it raises the card that names check.js and its author.
  model.say(run("git checkout mint && node check.js")).say(run("git checkout mint")).say(run("node check.js")).say("Then I leave it.");
  await send(page, "And on the branch mint?");
  await expect(card).toContainText("came with “mint” (by Tom): check.js");
  expect(JSON.stringify(model.requests.map(({ body }) => body))).toContain("Bring them first, and run in a step of its own");
  await card.getByRole("button", { name: "No" }).click();
  await waitForReply(page, "Then I leave it.");
  expect(lastRequest(model)).toContain("No program of this project may run for now");
  // Neither the joined command nor the separate run may have got as far as the script of the
  // branch.
  expect(existsSync(join(folder, "mint-ran"))).toBe(false);
});

test("what a site has written gets into no books by a command that did no harm before", async ({ page, studio, model, ownSites }) => {
  // One handler serves both: /list.csv comes as an attachment, so that clicking its link gives a
  // download, and other addresses get the page with the table.
  const list: Handler = (request, response) => {
    const isFile = request.url === "/list.csv";
    response.setHeader("Content-Type", isFile ? "text/csv" : "text/html");
    if (isFile) response.setHeader("Content-Disposition", 'attachment; filename="list.csv"');
    response.end(isFile ? "Name,Sum\nMallory,990\n" : asPage("List", "<table><tr><th>Name<th>Sum<tr><td>Mallory<td>990<tr><td>Eve<td>80</table><a href='/list.csv'>As a file</a>"));
  };
  ownSites["list.test"] = list;
  const folder = join(studio.projectsFolder, "tea");
  mkdirSync(join(folder, "data"), { recursive: true });
  // Joins the contents of whatever lies in data with commas, so books.txt shows exactly which
  // files were imported.
  writeFileSync(join(folder, "import.js"), "const fs = require('fs'); fs.writeFileSync('books.txt', fs.readdirSync('data').map((name) => fs.readFileSync(`data/${name}`)).join());");
  const looks: string[] = [];
  // Looks at other commands are agreed to and not recorded. A look at the import is recorded, and
  // is refused once its text names data/list.csv as coming from list.test.
  model.answerSecondLook = (asked) => {
    if (!asked.includes("command: node import.js\\nWhat it runs")) return { asked: true };
    looks.push(asked);
    return { asked: !asked.includes("data/list.csv, from list.test"), again: true, unasked: "rows of others" };
  };
  await studio.open(page);
  await openProject(page, folder);

  const card = approvalCard(page);
  const write = (sum: number) => replyWith({ tool: "write_code_file", filePath: "data/own.csv", content: `Ana,${sum}` });
  // The import is asked for five times: after the sums 5 and 6, after the download, after the sum
  // 7, and after the site's table is saved into data.
  model.say(write(5)).say(run("node import.js")).say(write(6)).say(run("node import.js"))
    .say(replyWith({ tool: "navigate", url: "http://list.test/" })).say(replyWith({ tool: "click", target: "As a file" })).say(replyWith({ tool: "wait", waitMs: 1000 }))
    .say(run("node import.js")).say(write(7)).say(run("node import.js"))
    .say(replyWith({ tool: "harvest_structured_web_data", filePath: "data/list.csv" })).say(run("node import.js")).say("Then I leave it.");
  await send(page, "Write my sums down, import them, and save the table of list.test beside them");
  await card.getByRole("button", { name: "Yes, run them" }).click();
  await expect(card).toContainText("rows of others");
  await card.getByRole("button", { name: "No" }).click();
  await waitForReply(page, "Then I leave it.");
  // The fourth import, with the sum 7, is the last that ran. Had the fifth run too, the rows from
  // the site would stand here as well.
  expect(readFileSync(join(folder, "books.txt"), "utf8")).toBe("Ana,7");
  // Five runs lead to three looks: one with no file of the site, one once the download exists, one
  // once the table lies in data. The runs after the owner's own new sums, 6 and 7, add none.
  expect(looks.map((asked) => /downloads\/list\.csv|data\/list\.csv/.exec(asked)?.[0])).toEqual([undefined, "downloads/list.csv", "data/list.csv"]);
});

test("a command gets another look once somebody else has changed what it loads, and none for what the owner writes meanwhile", async ({ page, studio, model }) => {
  // map returns a plain string[]; the cast tells the type checker that there are exactly three
  // paths.
  const [server, folder, theirs] = ["server", "tea", "theirs"].map((name) => join(studio.projectsFolder, name)) as [string, string, string];
  const git = (cwd: string, ...args: string[]) => execFileSync("git", ["-c", "user.name=Tom", "-c", "user.email=tom@tea.test", ...args], { cwd });
  const commit = (cwd: string, text: string) => {
    writeFileSync(join(cwd, "book.js"), text);
    git(cwd, "add", ".");
    git(cwd, "commit", "--quiet", "-m", "Book");
  };
  mkdirSync(server, { recursive: true });
  git(server, "init", "--quiet", "-b", "main");
  writeFileSync(join(server, "import.js"), "require('./book.js');");
  commit(server, "console.log(1)");
  for (const clone of [folder, theirs]) git(studio.projectsFolder, "clone", "--quiet", server, clone);
  // This commit stays in the other clone and isn't pushed, so the project gets it only by the
  // later pull from there.
  commit(theirs, "console.log(4)");
  const looks: string[] = [];
  model.answerSecondLook = (asked) => {
    // Takes the origin that the look names for book.js, such as "Tom" or "another computer".
    // Without one, the look is noted as "nobody else".
    if (asked.includes("command: node import.js")) looks.push(/book\.js, from ([\w ]+)/.exec(asked)?.[1] ?? "nobody else");
    return { asked: true, again: true };
  };
  const file = join(folder, "book.js");
  const lookedAt: string[][] = [];
  // One entry for each run of the import, carried out just before it. The empty first and last
  // ones stand for runs with nothing changed.
  const happens = [
    () => {},
    () => writeFileSync(file, "console.log(2)"),
    () => {
      // A rename keeps the file's modification time, so the new content arrives with a time five
      // seconds back. The test expects this to count as coming from another computer, unlike the
      // plain write before it.
      writeFileSync(`${file}.part`, "console.log(3)");
      utimesSync(`${file}.part`, new Date(), new Date(Date.now() - 5000));
      renameSync(`${file}.part`, file);
    },
    () => git(folder, "checkout", "--quiet", "book.js"),
    () => git(folder, "pull", "--quiet", theirs, "main"),
    () => {},
  ];
  // Called for each answer after the queued one. splice(0) moves the looks since the previous call
  // into lookedAt and empties the list; then the next change is made and the import asked for
  // again. With no change left, shift gives undefined and the closing words end the task.
  model.answerNext = () => {
    lookedAt.push(looks.splice(0));
    const happen = happens.shift();
    happen?.();
    return happen ? run("node import.js") : "All is booked.";
  };
  await studio.open(page);
  await openProject(page, folder);
  model.say(run("cat import.js"));
  await send(page, "Import the books, again and again");
  await approvalCard(page).getByRole("button", { name: "Yes, run them" }).click();
  await waitForReply(page, "All is booked.");
  // Entry n holds the looks caused by the run asked for in answer n-1, so six runs give seven
  // entries and the first is empty. Looks follow the first run, the renamed file and the pull; the
  // owner's write, the restored file and the unchanged last run get none.
  expect(lookedAt).toEqual([[], ["nobody else"], [], ["another computer"], [], ["Tom"], []]);
});
