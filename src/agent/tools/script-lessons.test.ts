// @vitest-environment happy-dom
import { afterEach, expect, it } from "vitest";
import type { RecallHit } from "#common/operations/recall-operations.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { learnFromRun, noteFileEdit } from "./script-lessons.ts";

/**
 * Stands in for the full-text index: lessons by docId, so that an upsert under the same docId
 * takes the place of the earlier one.
 */
const documents = new Map<string, RecallHit>();
/**
 * Any call answers with hits, and only an upsert also stores. A body is a hit when it holds every
 * word of the query; the body is put in lower case and the query is not, so a query word with a
 * capital never matches. A request without a query gets everything.
 */
const invoke = async (channel: string, request: { docId: string; query: string }) => {
  if (channel === "recall:fts5-upsert") documents.set(request.docId, request as unknown as RecallHit);
  const words = request.query?.split(" ") ?? [];
  return { ok: true, hits: [...documents.values()].filter(({ body }) => words.every((word) => body.toLowerCase().includes(word))) };
};
/** What the owner has put in the place of an edit since. */
const onDisk = new Map<string, string>();
/**
 * A path that a test hasn't put on disk reads as null, and learnFromRun then takes the edit as
 * still standing.
 */
const projectReadFiles = async (_: string, paths: readonly string[]) => paths.map((path) => onDisk.get(path) ?? null);
setShellBridge({ invoke, projectReadFiles } as unknown as ShellBridge);
// The open failures of a chat are kept elsewhere and outlast this clearing, so each test uses
// session ids of its own.
afterEach(() => [documents, onDisk].forEach((map) => map.clear()));

const taskIn = (sessionId: string, id = "tea") => ({ sessionId, project: { id, path: `/${id}` }, model: { provider: "local", model: "qwen3" } }) as TaskFacts;
/**
 * Any output makes the run a failure with exit code 1 and goes to stderr; without output the run
 * passes with 0.
 */
const run = (task: TaskFacts, command: string, output = "", tellsOfAll = true, folder = task.project?.path ?? "") => {
  return learnFromRun(task, { label: command, folder }, { ok: !output, exitCode: output ? 1 : 0, stdout: "", stderr: output, durationMs: 1 }, tellsOfAll);
};
const edit = (task: TaskFacts, path: string, text: string, content: string, hidesSecrets = false) => {
  noteFileEdit(task, { projectPath: task.project?.path ?? "", path, realPath: path, known: [], text, shownText: text, hidesSecrets }, content);
};

// Only the line that names the error becomes the trigger: the npm line, the bare file line and the
// stack line are dropped. The edits are told newest first, and .env by its path alone, since it
// hides secrets.
it("keeps how an error was mended, once the same command passes, and tells it when the error comes again", async () => {
  const task = taskIn("one");
  const failure = "npm error code 1\nfile:///home/ana/tea/cart.js:3\nReferenceError: total is not defined\n    at cart.js:3:5";
  expect(await run(task, "node cart.js", failure)).toBe("");
  edit(task, "cart.js", "let sum = 0;\nprint(total);", "let sum = 0;\nprint(sum);");
  edit(task, ".env", "KEY=old", "KEY=new", true);
  // Neither of these two runs closes the failure: "ls" is another command, and the piped one comes
  // with tellsOfAll false.
  await run(task, "ls");
  await run(task, "node cart.js | tail", "", false);
  expect(documents.size).toBe(0);
  await run(task, "node cart.js");
  const [lesson] = documents.values();
  expect(lesson).toMatchObject({ scope: "local_verified_lessons", title: "Verified Fix (test_or_runtime): ReferenceError: total is not defined" });
  expect(lesson?.body).toBe([
    "**Verified Pattern (test_or_runtime)**", "- Trigger: `ReferenceError: total is not defined`",
    '- Resolution: .env; cart.js: "print(total);" became "print(sum);"', "- Verified via: `node cart.js` (exit 0)",
  ].join("\n"));
  expect(await run(taskIn("two", "cups"), "npm start", `Oops\n${failure}`)).toBe(lesson?.body);
  // Each word of this error also stands in the kept body, "sum" in its resolution. Sharing words
  // is thus not enough for a lesson to be told.
  expect(await run(taskIn("two"), "npm start", "ReferenceError: sum is not defined")).toBe("");
});

it("learns nothing from what passes by itself, in another chat, or after another error", async () => {
  const task = taskIn("three");
  await run(task, "npm test", "Error: a");
  await run(task, "npm test");
  await run(task, "npm test", "Error: b");
  // An edit is noted only with the failures of its own chat, so error b in "three" still has none
  // when the check passes.
  edit(taskIn("four"), "a.js", "1", "2");
  await run(task, "npm test");
  await run(task, "npm test", "Error: c");
  edit(task, "a.js", "1", "2");
  // Error d takes the place of c under the same command, and the edit made for c is dropped with
  // it.
  await run(task, "npm test", "Error: d");
  await run(task, "npm test");
  expect(documents.size).toBe(0);
});

it("learns nothing from what the owner has taken back", async () => {
  const task = taskIn("back");
  await run(task, "npm test", "TypeError: tax is undefined");
  edit(task, "cart.js", "sum * tax", "sum * 2");
  // The disk now holds neither the text before the edit nor the one after it, so the edit doesn't
  // count as lasting.
  onDisk.set("cart.js", "sum * rate");
  await run(task, "npm test");
  expect(documents.size).toBe(0);
});

// A pass of the whole "npm test" also closes the failure of "npm test -- cart". The lesson learned
// from "expected 2 to be 3" is told for "expected 7 to be 8" too, but only within the project
// "tea".
it("takes an expectation that wasn't met for a matter of its project", async () => {
  const task = taskIn("five");
  await run(task, "npm test -- cart", "AssertionError: expected 2 to be 3");
  edit(task, "a.js", "", "1");
  await run(task, "npm test");
  expect(await run(taskIn("six"), "npm test", "AssertionError: expected 7 to be 8")).toContain("a new file");
  expect(await run(taskIn("six", "cups"), "npm test", "AssertionError: expected 7 to be 8")).toBe("");
});

it("tells only what has lasted of the edits, and all of it", async () => {
  const task = taskIn("seven");
  await run(task, "npm test", "TypeError: price is not a function");
  edit(task, "a.js", "let a = 1;", "let a = 2;");
  // The same error again keeps the edits made so far, along with the texts they started from. So
  // a.js, put back to "let a = 1;", ends where it began and is left out, while both edits of b.js
  // are told as one.
  await run(task, "npm test", "TypeError: price is not a function");
  edit(task, "a.js", "let a = 2;", "let a = 1;");
  edit(task, "b.js", "price();\nprint(x)", "price;\nprint(x)");
  edit(task, "b.js", "price;\nprint(x)", "price;\nprint(x); // total");
  await run(task, "npm test");
  const [lesson] = documents.values();
  expect(lesson?.body).toContain('- Resolution: b.js: "price();", "print(x)" became "price;", "print(x); // total"\n');
});

it("keeps apart the checks of two projects, and of two folders, that one chat works on", async () => {
  const [tea, cups] = [taskIn("eight"), taskIn("eight", "cups")];
  await run(tea, "npm test", "TypeError: a is not a function", true, "/tea/api");
  edit(tea, "a.js", "a()", "a");
  await run(tea, "npm test", "", true, "/tea/web");
  // The edit in "cups" must not be credited to the failure of "tea", though both are in one chat
  // and name the same path. The passes in /tea/web and /cups leave that failure open as well; only
  // /tea/api closes it.
  edit(cups, "a.js", "b", "c");
  await run(cups, "npm test");
  expect(documents.size).toBe(0);
  await run(tea, "npm test", "", true, "/tea/api");
  expect([...documents.values()].map(({ body }) => body)).toEqual([expect.stringContaining('a.js: "a()" became "a"\n')]);
});
