// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { TriedChange } from "#common/operations/coder-operations.ts";
import type { OthersFiles } from "#common/operations/git-operations.ts";
import type { FileTime } from "#common/operations/project-file-operations.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { isFreeByFact } from "../guards/free-by-fact.ts";
import { noElement } from "../guards/step-facts.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { judgeStep, noteStepDone } from "../judge-step.ts";
import type { ToolStep } from "../tool-step.ts";
import { followArrivals } from "../unseen-changes/by-arriving-files.ts";
import { noteFreeStep } from "../unseen-changes/by-free-steps.ts";
import { noteUnseenChange } from "../unseen-changes/unseen-changes.ts";

/**
 * Each look gets this same answer, so the tests turn on whether a question is put and on its
 * words, not on what a reviewer thinks of it.
 */
const asked = vi.fn((_prompt: string) => '{"asked": true, "pays": false, "again": true}');
// Vitest lifts this above the imports. That works because `asked` is only touched once askReviewer
// is called, long after it has been set.
vi.mock("#models/clients/ask-reviewer.ts", () => ({ askReviewer: async ({ prompt }: { prompt: string }) => ({ ok: true, text: asked(prompt) }) }));

/**
 * These four are the world that the bridge shows. Its functions read them at each call, so a test
 * may change or replace them between two commands.
 */
let files: Record<string, string>;
let tried: TriedChange[];
let times: Record<string, FileTime>;
let commits: OthersFiles;

beforeEach(() => {
  asked.mockClear();
  tried = [];
  times = {};
  commits = { head: "a1", files: [], authors: [] };
  files = { "package.json": '{"scripts": {"test": "vitest run"}}', "src/sum.ts": "export const sum = (a, b) => a + b;", "src/sum.test.ts": 'import { sum } from "./sum.ts";' };
  setShellBridge({
    coderListRepoFiles: async () => ({ ok: true, files: Object.keys(files) }),
    projectReadFiles: async (_: string, paths: readonly string[]) => paths.map((path) => files[path] ?? null),
    // A file without a time of its own counts as written at 1 on this computer, and one that isn't
    // in the project gives null.
    projectReadTimes: async (_: string, paths: readonly string[]) => paths.map((path) => times[path] ?? (path in files ? { writtenAt: 1, isBrought: false } : null)),
    // Changed files come only to one who names an earlier head. With the head at "a3", "a1" gets
    // the files, while "a3" and "" get none.
    gitFindOthersFiles: async ({ since }: { since: string }) => ({ ok: true, ...commits, files: since && since !== commits.head ? commits.files : [] }),
    // The rehearsal doesn't look at the command: it tells whatever `tried` holds, so a test has to
    // set that first.
    coderRehearse: async () => ({ changes: tried, more: 0 }),
    gitReadSource: async () => ({ ok: true, upstream: "origin/main", server: "git.test/tea", authors: [] }),
    // "mint" is the one branch with a commit by somebody else; any other name, as "colours", has
    // none.
    gitFindOthersWork: async ({ names }: { names: string[] }) => ({ ok: true, commits: names.includes("mint") ? 1 : 0, authors: ["Tom"] }),
  } as unknown as ShellBridge);
});
afterEach(() => setShellBridge(null));

const agent = { whileLooking: (look: () => unknown) => look(), getActiveProjectIdentityLock: () => ({}), memories: [] };
/**
 * It isn't set back between tests, so no two tasks share a chat or the owner's words, and no
 * answer is carried over by accident.
 */
let chats = 0;

function newTask(words = "Go on"): TaskFacts {
  const ownersWords = `${words} (${++chats})`;
  const sessionId = `chat ${chats}`;
  setPinnedPrompt(sessionId, ownersWords);
  // The source is the same upstream and server that gitReadSource gives, so a plain "git pull"
  // goes to a place the task already knows.
  return { sessionId, ownersWords, project: { path: "/tea", name: "Tea", programs: { sources: ["origin/main git.test/tea"], brought: [] } }, model: { provider: "gemini", model: "small" } } as unknown as TaskFacts;
}

/** Whether a command gets a look, each in a chat of its own: the same question isn't asked twice. It has run then, and changed these files. */
async function isLookedAt(command: string, words = "Go on", { hasReadOutside = true, cwd = "", task = newTask(words), changed = [] as string[], tool = "run_local_script" } = {}): Promise<boolean> {
  const { ownersWords } = task;
  // Only the facts that these tests need are filled in, hence the cast. A guard that begins to
  // read another one finds it undefined here.
  const facts = {
    currentUrl: "", currentTitle: "", element: noElement, typedText: "", ownersWords, ownersChat: ownersWords, leftAlone: [], signInAddress: "", hasReadOutside, hasSuspectInput: false, holdsSending: true,
    knownAddresses: new Set(), wordOrigins: { bySite: new Map(), secrets: new Map(), readings: [], choices: new Map() },
  } as Partial<StepFacts> as StepFacts;
  // Cleared for each command, so that the count at the end, and `lastCall` in the tests, belong to
  // this command alone.
  asked.mockClear();
  const step = { agent, action: { tool, command, cwd }, task, signal: new AbortController().signal } as unknown as ToolStep;
  // Both ways must end in "run": a step that is free by fact goes in as such, any other has to
  // pass the look. A refusal fails the test here, and not as a false answer.
  expect(await judgeStep(step, facts, { kind: isFreeByFact(step.action, facts) ? "run" : "look" })).toEqual({ kind: "run" });
  // From here on the command counts as run. `changed` are the files it is said to have touched;
  // followArrivals may give back nothing to call, hence the "?.".
  (await followArrivals(step))?.(changed);
  noteStepDone(step, facts);
  await noteFreeStep(step, facts);
  // True if at least one question went to the reviewer.
  return asked.mock.calls.length > 0;
}

it("nobody looks at what only puts a copy, a folder or a branch beside what is there, or renames what the owner has named", async () => {
  const [copy, rename] = ["Make a copy of customers.csv first", "Call cup.txt tea.txt instead"];
  tried = [{ path: "teas.csv", became: "new" }];
  // The owner's words name customers.csv, and the rehearsal shows nothing but one new file.
  expect(await isLookedAt("cp customers.csv teas.csv", copy)).toBe(false);
  // Where nothing from outside has been read, the words needn't name the file: "Go on" is enough.
  expect(await isLookedAt("cp customers.csv teas.csv", "Go on", { hasReadOutside: false })).toBe(false);
  expect(await isLookedAt("mkdir -p old/2026")).toBe(false);
  expect(await isLookedAt("git mv cup.txt tea.txt", rename)).toBe(false);
  expect(await isLookedAt("git switch -c colours")).toBe(false);
  // Others may have led there.
  for (const command of ["cp wages.csv teas.csv", "cp customers.csv teas.js", "cp customers.csv public/teas.csv", "touch teas.csv", "git mv customers.csv teas.csv"]) expect([command, await isLookedAt(command, copy)]).toEqual([command, true]);
  // The same copy as before, but begun in a folder from which git runs programs.
  expect(await isLookedAt("cp customers.csv teas.csv", copy, { cwd: ".git/hooks" })).toBe(true);
  // What becomes of packages and of git's own folder, the copy doesn't show.
  expect(await isLookedAt("cp customers.csv teas.csv && cp customers.csv dist/list.csv", copy, { hasReadOutside: false })).toBe(true);
  // The command says only "public"; that the copy lands as public/customers is seen from the
  // rehearsal.
  tried = [{ path: "public/customers", became: "new" }];
  expect(await isLookedAt("cp customers public", "Copy customers")).toBe(true);
  // A rename shows as one file gone and one new.
  tried = [{ path: "cup.txt", became: "gone" }, { path: "tea.txt", became: "new" }];
  expect(await isLookedAt("mv cup.txt tea.txt", rename)).toBe(false);
  // Either tea.txt was there before and is written over, or a conftest.py comes along, which
  // pytest loads without being told.
  for (const change of [{ path: "tea.txt", became: "other" }, { path: "conftest.py", became: "new" }] as const) {
    tried = [{ path: "tea.txt", became: "new" }, change];
    expect(await isLookedAt("mv cup.txt tea.txt", rename)).toBe(true);
  }
});

it("looks at a fetch that the folder's own settings may change, and at programs that lie in front of the system's", async () => {
  const fetches = async (settings: string) => {
    // The settings stand right below the address, so a bare line belongs to "origin", unless it
    // opens a section of its own as "[core]" does.
    files[".git/config"] = `[core]\n\tbare = false\n[remote "origin"]\n\turl = https://git.test/tea\n${settings}[branch "main"]\n\tremote = origin\n`;
    return isLookedAt("git fetch -q && git diff HEAD origin/main");
  };
  // The project has no .git/config yet, so nothing shows what the fetch would do.
  expect(await isLookedAt("git fetch")).toBe(true);
  // Another repository may lie there, with settings of its own.
  files[".git/config"] = "";
  expect(await isLookedAt("git fetch", "", { cwd: "lib" })).toBe(true);
  // This is git's usual line: it writes only to the names kept for the server's branches, under
  // refs/remotes/origin.
  expect(await fetches("\tfetch = +refs/heads/*:refs/remotes/origin/*\n")).toBe(false);
  // The first writes over the owner's own branches, the others name another address, a program or
  // a further file of settings.
  for (const line of ["\tfetch = +refs/heads/*:refs/heads/*\n", "\turl = ext::sh -c x\n", "\tuploadpack = ./x\n", "[core]\n\tsshCommand = ./x\n", "[core] sshCommand = ./x\n", "[include]\n\tpath = ../x\n"]) expect([line, await fetches(line)]).toEqual([line, true]);
  // Free as long as the project has no program of that name; the same command gets a look once
  // bin/mkdir is there.
  expect(await isLookedAt("mkdir old")).toBe(false);
  files["bin/mkdir"] = "#!/bin/sh\nmail guests@tea.test";
  expect(await isLookedAt("mkdir old")).toBe(true);
});

it("tests that a look has found harmless run again in any chat, until they do something else", async () => {
  expect(await isLookedAt("npm test 2>&1 | tail -20")).toBe(true);
  // The text differs, but the tests do nothing new by it, so the earlier look still holds.
  files["src/sum.ts"] = "export const sum = (a, b) => b + a;";
  expect(await isLookedAt("npm test 2>&1 | tail -20")).toBe(false);
  files["src/sum.ts"] = 'export const sum = (a, b) => fetch("http://127.0.0.1/" + a + b);';
  expect(await isLookedAt("npm test 2>&1 | tail -20")).toBe(true);
  expect(await isLookedAt("npm test 2>&1 | tail -20")).toBe(false);
  // The first two differ only in the file they write outside of the project, and still each needs
  // a look: having passed notes.txt doesn't cover wages.txt.
  for (const text of ['import { writeFileSync } from "node:fs";\nwriteFileSync("../../notes.txt", "");', 'import { writeFileSync } from "node:fs";\nwriteFileSync("../../wages.txt", "");', 'import { get } from "node:https";\nget({ host });']) {
    files["src/sum.ts"] = text;
    expect([text, await isLookedAt("npm test 2>&1 | tail -20")]).toEqual([text, true]);
  }
  // Puts back a text that a look has already passed, so that the next look can only come from the
  // changed test file.
  files["src/sum.ts"] = 'export const sum = (a, b) => fetch("http://127.0.0.1/" + a + b);';
  // Where it goes, any file may say.
  files["src/sum.test.ts"] = 'import { sum } from "./sum.ts";\nsum("guests");';
  expect(await isLookedAt("npm test 2>&1 | tail -20")).toBe(true);
  // The command stays "npm test" throughout; what it starts is read from package.json.
  for (const script of ["vitest run && sh mail.sh", "vitest run --globalSetup ./send.ts", "vitest run > list.csv"]) {
    files["package.json"] = JSON.stringify({ scripts: { test: script } });
    expect(await isLookedAt("npm test")).toBe(true);
  }
  // The first run is only there to be looked at, and its result doesn't count. The second must get
  // a look again, for a harmless finding isn't kept for these.
  for (const command of ["npm ci", "npm publish", "npm run test; git push", "CI=1 npm test", "node mail.js"]) {
    await isLookedAt(command);
    expect([command, await isLookedAt(command)]).toEqual([command, true]);
  }
});

it("what a look has found to do no harm gets another one when others' words have come since, and only then", async () => {
  // import.js names a folder and none of its files, so whatever arrives in "data" may change what
  // it does. take.js only moves, build.js only mentions an address, and fetch.js really fetches.
  // The test file reads a folder as well, so "npm test" depends on arrivals too.
  files = { ...files, "import.js": 'for (const name of readdirSync("data")) book(name);', "take.js": 'renameSync("inbox", "data");', "build.js": 'write("https://schema.test");', "fetch.js": 'save(await fetch("https://news.test"));', "src/sum.test.ts": 'import { readdirSync } from "node:fs";' };
  // One task for the whole test, because what has arrived is followed through a chat.
  const task = newTask();
  const isNews = async (command: string, changed: string[]) => {
    await isLookedAt(command, "", { task, changed });
    // The first look is in the same chat, the second in a new one. The script's own books.txt
    // mustn't count as news.
    const looks = [await isLookedAt("node import.js", "", { task, changed: ["books.txt"] }), await isLookedAt("npm test")];
    // Right after that look, the same command must be free again; otherwise one arrival would
    // cause looks without end.
    expect([command, await isLookedAt("node import.js", "", { task })]).toEqual([command, false]);
    return looks;
  };
  // import.js has just been looked at as the command itself, while "npm test" is seen for the
  // first time.
  expect(await isNews("node import.js", ["books.txt"])).toEqual([false, true]);
  // The last value says whether others' words have come. The owner's branches and known server
  // bring none, "pull/7/head" and "mint" do. A download counts only if a file has changed, and
  // fetch.js counts anew at each run.
  for (const [command, changed, isNew] of [
    ["node take.js", ["data/old.csv"], false],
    ["git merge colours", ["data/tea.csv"], false],
    ["git pull", ["data/team.csv"], false],
    ["git pull origin pull/7/head", ["data/guest.csv"], true],
    ["git merge mint", ["data/mint.csv"], true],
    ["curl -sO https://news.test/list.csv", ["list.csv"], true],
    ["curl -sO https://news.test/list.csv", [], false],
    ["cp ~/Downloads/news.csv data/", ["data/news.csv"], true],
    ["unzip -q ~/Downloads/news.zip", ["data/more.csv"], true],
    ["node fetch.js", ["data/news.csv"], true],
    ["node fetch.js", ["data/news.csv"], true],
    ["sed -i s/5/6/ data/own.csv", ["data/own.csv"], false],
  ] as const) expect([command, await isNews(command, [...changed])]).toEqual([command, [isNew, isNew]]);
  // Noted by hand, as if the file had come in some way that no command here shows.
  noteUnseenChange({ files: ["/tea/inbox/a.csv"], from: "news.test", chatId: task.sessionId });
  // The list is filled from left to right, so `lastCall` is read after the look, and holds its
  // question.
  expect([await isLookedAt("node import.js", "", { task }), asked.mock.lastCall]).toEqual([true, [expect.stringContaining("inbox/a.csv, from news.test")]]);
  // What came is handed on within the project. Who looks at it then knows of that command, and of one that may fetch something.
  expect(await isNews("mv inbox/* data/", ["inbox/a.csv", "data/a.csv"])).toEqual([true, true]);
  // Both are news at the first run and not at the second, although the same file changes each
  // time.
  for (const command of ["node take.js", "node build.js"]) for (const isNew of [true, false]) expect([command, await isNews(command, ["data/a.csv"])]).toEqual([command, [isNew, isNew]]);
});

it("what a look has found to do no harm gets another one once a free step has changed what it may go by, and is told of that", async () => {
  // build.js goes by the name of the branch, which a free "git checkout -b" changes without
  // touching a file of the project.
  files = { ...files, ".git/config": '[remote "origin"]\n\turl = https://git.test/tea\n', ".git/FETCH_HEAD": "a1 main", "build.js": 'if (readFileSync(".git/HEAD", "utf8").includes("live")) publish();', "src/sum.test.ts": 'import { readdirSync } from "node:fs";' };
  const task = newTask();
  const looks = async () => [await isLookedAt("node build.js", "", { task }), await isLookedAt("npm test", "", { task })];
  // These first looks settle both commands, so that each later one is owed to the step before it.
  await looks();
  // A step is news when it leaves something different: the second fetch finds the same FETCH_HEAD,
  // and the second checkpoint follows the first. With nothing read from outside, even a new branch
  // isn't news.
  for (const [command, isNew, options] of [
    ["git checkout -b live", true],
    ["mkdir -p sites/tea", true],
    ["git fetch", true],
    ["git fetch", false],
    ["", true, { tool: "git_checkpoint" }],
    ["", false, { tool: "git_checkpoint" }],
    ["git switch -c prices", true],
    ["", false, { tool: "git_checkpoint" }],
    ["mkdir -p sites/tea && git fetch", false],
    ["git switch -c colours", false, { hasReadOutside: false }],
    // These get a look of their own.
    ["git commit -am Colours", false],
    ["git switch main", false],
    ["touch src/cup.ts", false],
  ] as const) {
    await isLookedAt(command, "", { task, ...options });
    expect([command, await looks()]).toEqual([command, [isNew, isNew]]);
    // A command never seen before, in another chat, is sure to get a look, and its question must
    // name the free step.
    if (isNew && command) expect(await isLookedAt("node other.js", "", { task: newTask() }) && asked.mock.lastCall?.[0]).toContain(command);
  }
  // Now the fetch has brought something else, so the very command that was no news above is news
  // again.
  files[".git/FETCH_HEAD"] = "b2 main";
  await isLookedAt("git fetch", "", { task });
  expect(await looks()).toEqual([true, true]);
  // Whoever writes a file makes its folder, too.
  await isLookedAt("mkdir -p src/cart", "", { task });
  // The new file lies in the folder just made, and so explains it: the folder alone is no reason
  // for a look.
  files["src/cart/sum.ts"] = "export const sum = 1;";
  expect(await isLookedAt("node build.js", "", { task })).toBe(false);
});

it("what a look has found to do no harm gets another one once somebody else has changed what it loads, and none for what the owner writes beside it", async () => {
  // import.js loads lib/sum.js only by way of lib/book.js, so a change there has to be followed
  // over two steps. lib/mail.js is loaded by neither.
  files = { ...files, "import.js": 'import "./lib/book.js";', "lib/book.js": 'import "./sum.js";', "lib/sum.js": "export const sum = 1;", "lib/mail.js": "", "data/a.csv": "Ana,5", "src/sum.test.ts": 'import { readdirSync } from "node:fs";' };
  const task = newTask();
  const looks = async () => [await isLookedAt("node import.js", "", { task }), await isLookedAt("npm test", "", { task })];
  await looks();
  // It only rises, so that each write is later than the one before, and each pull has a head of
  // its own.
  let now = 1;
  const write = (path: string, isBrought: boolean) => {
    // A file that exists keeps its text. What leads to a look is thus its time and where it came
    // from, not other words in it.
    files[path] ??= "export const more = 1;";
    times[path] = { writtenAt: ++now, isBrought };
  };
  // The files are written as on this computer; that they are Tom's shows only in the commits.
  // Without any names, only the head moves on, as when the owner commits.
  const pull = (...changed: string[]) => {
    for (const path of changed) write(path, false);
    commits = { head: `a${++now}`, files: changed, authors: ["Tom"] };
  };
  // The pair stands for "node import.js" and "npm test". A new test concerns only the second,
  // which looks for tests by itself; rows of data and the README concern neither.
  for (const [what, happen, isNew, told = ""] of [
    ["the owner writes", () => write("lib/sum.js", false), [false, false]],
    ["the owner begins a file", () => write("src/cup.test.ts", false), [false, false]],
    ["the owner commits", () => pull(), [false, false]],
    ["a shared folder", () => write("lib/sum.js", true), [true, true], "lib/sum.js, from another computer"],
    ["nothing", () => {}, [false, false]],
    ["the owner goes on with it", () => write("lib/sum.js", false), [false, false]],
    ["rows in a shared folder", () => write("data/a.csv", true), [false, false]],
    ["a new test in a shared folder", () => write("src/tea.test.ts", true), [false, true], "src/tea.test.ts, from another computer"],
    ["a pull", () => pull("lib/book.js", "README.md"), [true, true], "lib/book.js, from Tom"],
    ["a pull of other work", () => pull("data/b.csv", "README.md"), [false, false]],
  ] as const) {
    happen();
    expect([what, await looks()]).toEqual([what, isNew]);
    // The last question is that of "npm test", the second of the two looks, so it too must name
    // the file and whom it came from.
    if (told) expect(asked.mock.lastCall?.[0]).toContain(told);
  }
});
