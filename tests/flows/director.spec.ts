import { spawn, type ChildProcess } from "node:child_process";
import { cpSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { CodingProgram } from "../world/coding-program.ts";
import type { ReplyScript } from "../world/models/reply-script.ts";
import { plantedFaults } from "../world/projects/planted-faults.ts";
import { faultyPages, makeTeaShop } from "../world/projects/tea-shop.ts";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { findFreePort } from "./host-process.ts";
import type { Studio } from "./studio.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

let shop: ChildProcess | undefined;
test.afterEach(() => void shop?.kill());

async function chooseTests(page: Page, mode: string): Promise<void> {
  await page.getByRole("button", { name: "Settings", exact: true }).click();
  await page.getByRole("tab", { name: "Coding programs" }).click();
  await expect(page.getByRole("switch", { name: "Test what coding programs deliver" })).toBeChecked();
  await page.getByRole("combobox", { name: "How thoroughly" }).click();
  await page.getByRole("option", { name: mode }).click();
}

async function connectProgram(page: Page, folder: string): Promise<CodingProgram> {
  await page.getByRole("tab", { name: "Coding", exact: true }).click();
  await page.getByRole("button", { name: "Connect a coding program" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: "Connect" }).click();
  const [, address = "", token = ""] = /(http:\S+) --header "Authorization: Bearer (\S+)"/.exec(await dialog.getByRole("code").innerText()) ?? [];
  const program = await CodingProgram.connect({ address, token, folder, waitSeconds: 3 });
  await program.nextTask();
  await dialog.getByRole("button", { name: "Done" }).click();
  return program;
}

async function nextTasks(program: CodingProgram): Promise<string[]> {
  const titles: string[] = [];
  for (let task = await program.nextTask(); task; task = await program.nextTask()) titles.push(`${task.type}: ${task.title}`);
  return titles;
}

/** A project whose server runs, with a coding program at work on it. */
async function openShop({ page, studio, model }: { page: Page; studio: Studio; model: ReplyScript }, mode: string): Promise<{ folder: string; url: string; program: CodingProgram }> {
  const folder = join(studio.projectsFolder, "tea-shop");
  const port = await findFreePort();
  const url = `http://localhost:${port}`;
  model.say(replyWith({ tool: "create_coding_project", name: "Tea Shop" })).say("The project is there.");
  await studio.open(page);
  await send(page, "Make a project called Tea Shop");
  await waitForReply(page, "The project is there.");
  makeTeaShop(folder);
  shop = spawn("node", ["server.mjs"], { cwd: folder, env: { ...process.env, PORT: String(port) }, stdio: "ignore" });
  await chooseTests(page, mode);
  const program = await connectProgram(page, folder);
  return { folder, url, program };
}

test("a delivery is tested page by page: each fault reaches the program once, and what is mended passes", async ({ page, studio, model }) => {
  const { folder, url, program } = await openShop({ page, studio, model }, "Read the pages");
  const routes = ["/clients", faultyPages.throws, faultyPages.fails, faultyPages.asksToSignIn];
  const deliver = async (targetRoutes: string[]) => {
    for (const route of targetRoutes) model.say(replyWith({ tool: "navigate", url: url + route }));
    model.say("I have looked at every page.");
    await program.send({ type: "fix_ready", title: "M2c Till", content: "The office is ready.", url, targetRoutes });
  };
  await deliver(routes);
  await waitForReply(page, "The report is with Claude Code.");
  await expect(messages(page)).toContainText("QA_STUCK_ON_LOGIN");
  await expect(messages(page)).toContainText(/Found in the app:.*TypeError.*HTTP 500.*The report is with Claude Code\./s);
  expect(await nextTasks(program)).toEqual([
    expect.stringMatching(/^bug_report: Uncaught Runtime Exception: .*TypeError/),
    `bug_report: HTTP 500 Server Error on ${url}${faultyPages.fails}`,
    `bug_report: [QA_STUCK_ON_LOGIN] Autonomous QA redirected to /login (/accounting -> ${url}/login)`,
  ]);

  for (const name of ["till", "reports"]) writeFileSync(join(folder, `pages/${name}.html`), `<title>${name}</title><h1>${name}</h1>`);
  await deliver(routes.slice(0, 3));
  await waitForReply(page, "Verified: M2c Till");
  expect(readFileSync(join(folder, "MASTER_PLAN.md"), "utf8")).toContain("- [x] M2c Till");
  expect(await nextTasks(program)).toEqual([]);
  await expect.poll(() => readFileSync(join(folder, "DIRECTOR_REPORT.md"), "utf8")).toContain("**0** Open | **0** Pending Retest | **2** Fixed & Verified");
  await program.crash();
});

test("a test that a reload has cut off begins anew, and ends with a verdict", async ({ page, studio, model }) => {
  const { folder, url, program } = await openShop({ page, studio, model }, "Read the pages");
  let goOn = () => {};
  const lookAtClients = replyWith({ tool: "navigate", url: `${url}/clients` });
  model.say(lookAtClients).say("Nobody reads this.", { thinksUntil: new Promise<void>((resolve) => (goOn = resolve)) });
  await program.send({ type: "fix_ready", title: "M2a Clients", url, targetRoutes: ["/clients"] });
  await expect.poll(() => lastRequest(model)).toContain("Add client");
  await page.goto("about:blank");
  goOn();
  await studio.open(page);
  model.say(lookAtClients).say("It works.").say(replyWith({ tool: "mark_bug_verified", passed: true, content: "Clients are kept." })).say("Clients are kept now.");
  await page.getByRole("button", { name: "Go on" }).click();
  await waitForReply(page, "Clients are kept now.");
  expect(readFileSync(join(folder, "MASTER_PLAN.md"), "utf8")).toContain("- [x] M2a Clients");
  await program.crash();
});

test("a functional test proves what is stored, and removes what it has entered", async ({ page, studio, model }) => {
  const { folder, url, program } = await openShop({ page, studio, model }, "Use the app");
  const proof = { uiInteractionOk: true, network2xxOk: true, postReloadDbPersisted: true, cleanupVerified: true };
  const enter = (kind: string) => [
    { tool: "navigate", url: `${url}/${kind}s` }, { tool: "type", target: "Name", text: "VYRA-QA-1 Ann" }, { tool: "click", target: `Add ${kind}` },
    { tool: "navigate", url: `${url}/${kind}s?again` },
  ];
  const steps = [
    { tool: "generate_qa_test_plan", scope: "milestone", targetMilestone: "M2a", targetRoutes: ["/clients", "/quotes"] },
    ...enter("client"), { tool: "click", target: "Delete VYRA-QA-1 Ann" },
    { tool: "record_qa_test_result", testCaseId: "TC-01", status: "passed", ...proof, findings: "Stored and removed." },
    ...enter("quote"),
    { tool: "record_qa_test_result", testCaseId: "TC-03", status: "passed", ...proof, postReloadDbPersisted: false, findings: "Gone after the reload." },
    { tool: "finalize_qa_execution_report" },
  ];
  for (const step of steps) model.say(replyWith(step));
  model.say("The quotes are not stored.");
  await program.send({ type: "fix_ready", title: "M2a Clients", url });
  await waitForReply(page, "The quotes are not stored.");
  expect(readFileSync(join(folder, ".records.json"), "utf8")).toBe("[]");
  const report = readFileSync(join(folder, "QA_EXECUTION_REPORT.md"), "utf8");
  expect(report).toContain("| TC-01 | Clients | `/clients` | ✅ PASS | ✅ | ✅ | ✅ | ✅ | 0 / 0 |");
  expect(report).toContain("| TC-03 | Quotes | `/quotes` | ❌ FAIL | ✅ | ✅ | ❌ | ✅ | 0 / 0 |");
  // A quote that isn't stored can't be deleted, either: the studio's own trial has seen that.
  expect(report).toContain("| TC-05 | Found by the studio | `/quotes` | ❌ FAIL |");
  expect(await nextTasks(program)).toEqual([expect.stringContaining("[E2E_QA_FAILED] 2 functional workflow failure(s)")]);
  await program.crash();
});

test("the owner asks whether his whole shop works, and hears of each fault", async ({ page, studio, model }) => {
  const folder = join(studio.projectsFolder, "tea-plain");
  model.say(replyWith({ tool: "create_coding_project", name: "Tea Plain" })).say("The project is there.");
  await studio.open(page);
  await send(page, "Make a project called Tea Plain");
  await waitForReply(page, "The project is there.");
  cpSync("tests/world/projects/tea-plain", folder, { recursive: true });
  const { build, faults } = plantedFaults["tea-plain"] as (typeof plantedFaults)[string];
  for (const { file, sound, broken } of [...faults, build]) writeFileSync(join(folder, file), readFileSync(join(folder, file), "utf8").replace(sound, broken));

  model.say(replyWith({ tool: "generate_qa_test_plan", wholeApp: true })).say(replyWith({ tool: "finalize_qa_execution_report" })).say("Five things don't work.");
  await send(page, "Please test my whole shop, does everything work?");
  await waitForReply(page, "Five things don't work.");
  expect(JSON.stringify(model.requests)).toContain("finds out whether the project's whole app works");
  const report = readFileSync(join(folder, "QA_EXECUTION_REPORT.md"), "utf8");
  expect(report).toContain("**❌ 5 FAILURE(S) DETECTED**");
  for (const { told } of faults) expect(report).toMatch(told);
  expect(report).toContain("thank-you.html");
});
