// @vitest-environment happy-dom
import { beforeAll, expect, it, vi } from "vitest";
import { noteDownload } from "#conversation/limits/task-downloads.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { codeTools } from "./code-tools.ts";

const { apply_surgical_edit: applySurgicalEdit, read_code_range: readCodeRange, read_project_file: readProjectFile, write_code_file: writeCodeFile } = codeTools;

beforeAll(() => projectHub.createNewProject({ name: "Tea" }));

// In three rows the expected text equals the given one, which means a refusal. "$&" would put the
// found text back in if the replacement were handed to `String.replace` as a pattern, and the new
// lines have to take over the file's \r\n.
it.each([
  ["a file from Windows", "one\r\ntwo\r\nthree", "one\ntwo", "$& is\nnew", "$& is\r\nnew\r\nthree"],
  ["words that stand there twice", "one one", "one", "two", "one one"],
  ["a file in another encoding", "caf\uFFFD one", "one", "two", "caf\uFFFD one"],
  ["words that don't stand there", "one", "two", "three", "one"],
])("edits %s only where the place is plain", async (_, text, searchBlock, replaceBlock, expected) => {
  const { context, file } = openFile(text);
  const path = `${projectHub.getActiveProject()?.path}\\src\\app.ts`;
  const answer = await applySurgicalEdit({ tool: "apply_surgical_edit", filePath: path, searchBlock, replaceBlock }, context);
  expect(answer).toMatch(text === expected ? /^⚠️ .*nothing was changed/ : /^✅ Edited src\/app\.ts, from line 1 on/);
  expect(file.text).toBe(expected);
});

it("reads a bank's list in its own letters, and edits none of them", async () => {
  // The project's reader gives U+FFFD for the letter that it can't decode, while `readTextFile`
  // gives the same file in its own charset. Writing the first text back would lose the ü for good.
  const { context, file } = openFile("M\uFFFDller;12,50", "Müller;12,50");
  expect(await readProjectFile({ tool: "read_project_file", filePath: "paid.csv" }, context)).toContain("Müller;12,50");
  expect(await applySurgicalEdit({ tool: "apply_surgical_edit", filePath: "paid.csv", searchBlock: "Müller", replaceBlock: "Maier" }, context)).toContain("not in UTF-8");
  expect(file.text).toBe("M\uFFFDller;12,50");
});

it("helps who copies the lines' numbers, misses the place or means them all", async () => {
  const { context, file } = openFile("let a = 1;\n  let b = a;\n");
  const edit = (searchBlock: string, replaceBlock: string, more = {}) => applySurgicalEdit({ tool: "apply_surgical_edit", filePath: "x", searchBlock, replaceBlock, ...more }, context);
  // The numbers that a read puts before the lines are taken off on both sides, even where the
  // second line of the new text has none.
  expect(await edit("1: let a = 1;\n2:   let b = a;", "1: let a = 2;\n  let b = a;")).toMatch(/^✅/);
  expect(file.text).toBe("let a = 2;\n  let b = a;\n");
  // The final line break makes an empty third line, hence 3 lines for two of code.
  expect(await edit("let b = a;\nlet c", "")).toContain("These lines stand there.\n=== x, LINES 1 TO 3 OF 3 ===\nlet a = 2;\n  let b = a;");
  expect(await edit("let", "const")).toContain("stands 2 times in x, on the lines 1, 2");
  expect(await edit("let", "const", { replaceAll: true })).toContain("in 2 places");
  expect(file.text).toBe("const a = 2;\n  const b = a;\n");
});

it("writes no text that is only called a PDF", async () => {
  const { context, file } = openFile("");
  const write = (content: string) => writeCodeFile({ tool: "write_code_file", filePath: "hours.pdf", content }, context);
  expect(await write("Open from 8 to 6")).toMatch(/^⚠️ hours\.pdf was not written/);
  expect(file.text).toBe("");
  // The content decides along with the name: what begins as a PDF does may be written.
  expect(await write("%PDF-1.4\n%%EOF")).toMatch(/^✅/);
});

it("leaves the files to a coding program that is at work on them", async () => {
  const { context, file } = openFile("one");
  const projectId = context.task.project?.id;
  const agent = { bridgeMessages: [], bridgePrograms: [{ platform: "cursor", label: "Cursor", isConnected: true, projectPath: "" }] } as unknown as ExtendedToolContext["agent"];
  const edit = () => applySurgicalEdit({ tool: "apply_surgical_edit", filePath: "x", searchBlock: "one", replaceBlock: "two" }, { ...context, agent });
  // The baton decides who may write. Cursor stays connected to the end, and the same edit goes
  // through once the baton is taken back.
  await projectHub.acquireTurnBatonForCodingAgent({ projectId });
  expect(await edit()).toContain("Cursor is at work");
  expect(file.text).toBe("one");
  await projectHub.forceReclaimTurnBaton(projectId ?? "");
  await edit();
  expect(file.text).toBe("two");
});

it("searches for a pattern and for single words where no line holds the text", async () => {
  const { context } = openFile("");
  const coderSearchCode = vi.fn(async ({ query, isPattern }: { query: string; isPattern?: boolean }) => {
    // Answers one pattern alone, which shows what the tool asks for: "price|total" as it stands,
    // and "price total" as its two words joined by "|".
    const matches = isPattern && query === "price|total" ? [{ filePath: "a.ts", line: 1, text: "total" }] : [];
    return { ok: true as const, matches, isCut: false };
  });
  const search = (query: string) => {
    return codeTools.search_codebase({ tool: "search_codebase", query }, { ...context, getShellBridge: () => ({ coderSearchCode }) as unknown as ShellBridge });
  };
  expect(await search("price|total")).toBe('=== LINES WITH "price|total" (1) ===\na.ts:1: total');
  expect(await search("price total")).toBe('No line of the project\'s files holds "price total".\n=== LINES WITH ONE OF ITS WORDS (1) ===\na.ts:1: total');
  expect(await search("nothing at all")).toBe('No line of the project\'s files holds "nothing at all".');
});

it("reads the lines that are asked for, within the file", async () => {
  const { context } = openFile("a\nb\nc\nd");
  const read = (startLine?: unknown, endLine?: unknown) => readCodeRange({ tool: "read_code_range", filePath: "x", startLine, endLine }, context);
  expect(await read("2", 3)).toBe("=== x, LINES 2 TO 3 OF 4 ===\n2: b\n3: c");
  expect(await read()).toContain("1: a\n2: b\n3: c\n4: d");
  expect(await read(9)).toBe("⚠️ x has only 4 lines.");
});

it("shows no secrets of an environment file, and brings them back where it is changed", async () => {
  // Between them the lines hold a byte order mark, a commented value, a quoted value and one in
  // backticks that run over two lines, passwords within URLs, a YAML colon and a token known by
  // its form under a harmless name.
  const text = [
    "\uFEFFAPI_KEY=first", "PORT=3000", "# TOKEN=old", "export TOKEN='two", "lines' # mine", "DATABASE_URL=postgres://a:b@c", "PASSWORD: yaml",
    "EMPTY_TOKEN=", "NAME=x", "DB=redis://:pw@host/0", "GH=cot_rX9iH0gE8mZ7nA6lJ7oO7mA5", "SECRET=`a", "b`",
  ].join("\n");
  // TOKEN stands there twice, so its signs are numbered to tell the two values apart; a name that
  // stands once gets the bare sign. An empty value has nothing to hide.
  const shown = [
    "\uFEFFAPI_KEY=•••", "PORT=3000", "# TOKEN=•••1", "export TOKEN=•••2 # mine", "DATABASE_URL=•••", "PASSWORD: •••",
    "EMPTY_TOKEN=", "NAME=x", "DB=•••", "GH=•••", "SECRET=•••",
  ].join("\n");
  const { context, file } = openFile(text);
  // The last name becomes .env through `projectRealFileName` in `openFile`, so a link is judged by
  // the file it leads to.
  for (const filePath of [".env.local", "config\\.ENV", ".env/.", "production.env", "link-to.env.md"]) {
    expect(await readProjectFile({ tool: "read_project_file", filePath }, context)).toContain(shown);
  }
  const action = { tool: "write_code_file", filePath: ".env" };
  const changed = text.replace("3000", "4000");
  // The quotes around the sign go too: what comes back is the line as it stood, `API_KEY=first`.
  expect(await writeCodeFile({ ...action, content: shown.replace("3000", "4000").replace("KEY=•••", 'KEY="•••"') }, context)).toMatch(/^✅/);
  expect(file.text).toBe(changed);

  const edit = (searchBlock: string, replaceBlock: string) => applySurgicalEdit({ ...action, searchBlock, replaceBlock }, context);
  expect(await writeCodeFile({ ...action, content: "PORT=1\nAPI_KEY=your-key" }, context)).toContain("would lose the owner's API_KEY, TOKEN");
  // No value is known for NEW_KEY, so the sign itself would end up in the file as the key.
  expect(await writeCodeFile({ ...action, content: `${shown}\nNEW_KEY=•••` }, context)).toMatch(/^⚠️/);
  expect(await edit("PORT=4000", "PORT=5000\nNEW_KEY=•••")).toMatch(/^⚠️/);
  // The file does hold `API_KEY=f`, at the start of `API_KEY=first`. The answer must be the same
  // as for a wrong guess, or a secret could be found out letter by letter.
  expect(await edit("API_KEY=f", "API_KEY=f")).toContain("doesn't stand");
  expect(file.text).toBe(changed);
  await edit("API_KEY=•••\nPORT=4000\n# TOKEN=•••1\n", "API_KEY=new\n");
  // From "first" to "old" is just what the edit took out; the second TOKEN keeps its value, though
  // its sign was numbered 2.
  expect(file.text).toBe(changed.replace(/first[^]*old/, "new"));
});

it("makes no copy of a file in which its passwords would be lost", async () => {
  const { context, file } = openFile("site,password\ntea,mossy");
  await readProjectFile({ tool: "read_project_file", filePath: "logins.csv" }, context);
  // The bridge reports a file that isn't there with this text, so the writes below would make a
  // new one, which has no old value to put in the sign's place.
  file.text = "File not found: copy.csv";
  const write = (content: string) => writeCodeFile({ tool: "write_code_file", filePath: "copy.csv", content }, context);
  expect(await write("site,password\ntea,•••")).toMatch(/^⚠️ [^]*Copy the file itself/);
  // Here the sign is ordinary text of a page and hides no value.
  expect(await write('<input type="password" placeholder="•••">')).toMatch(/^✅/);
});

it("reads what the agent has downloaded in its chat, and nothing else outside the project", async () => {
  const { context } = openFile("of the project");
  const filePath = "/home/tom/.daravor/downloads/october.csv";
  const readTextFile = vi.fn(async () => ({ text: "Büro" }));
  const getShellBridge = () => ({ ...context.getShellBridge(), readTextFile }) as ShellBridge;
  const read = () => readProjectFile({ tool: "read_project_file", filePath }, { ...context, getShellBridge, task: { ...context.task, project: null } });
  expect(await read()).toMatch(/^⚠️ No project is open/);
  expect(readTextFile).not.toHaveBeenCalled();
  noteDownload(context.task.sessionId, filePath);
  expect(await read()).toMatch(/untrusted_external_data[^]*Büro/);
});

it("reads the words of a document in the project, and of none outside", async () => {
  const { context } = openFile("%PDF \0");
  const shell = {
    ...context.getShellBridge(),
    projectRealFileName: async (_: string, path: string) => (path.startsWith("..") ? Promise.reject(new Error("outside")) : path),
    // Words taken out of a PDF are masked too: the column is known by its heading, with tabs
    // between the cells.
    extractPdfText: async () => ({ text: "Rent 900\nSite\tPassword\nTea\tmossy" }),
  } as unknown as ShellBridge;
  // Set for the whole program besides the context; the last line of the test takes it away, so
  // that later tests don't meet it.
  setShellBridge(shell);
  const read = (filePath: string) => readProjectFile({ tool: "read_project_file", filePath }, { ...context, getShellBridge: () => shell });
  expect(await read("lease.pdf")).toContain("Rent 900\nSite\tPassword\nTea\t•••");
  expect(await read("../oak/lease.pdf")).not.toContain("Rent 900");
  setShellBridge(null);
});

it("replaces no lines that the task hasn't read, and none by a sign for them", async () => {
  const customers = "id,name\n1,Anna\n2,Clara\n";
  const { context, file } = openFile(customers);
  const write = (content: string) => writeCodeFile({ tool: "write_code_file", filePath: "customers.csv", content }, context);
  const withGap = "id,name\n... existing customers ...\n3,Hanna\n";

  expect(await write(withGap)).toMatch(/^⚠️ [^]*"\.\.\. existing customers \.\.\."[^]*2,Clara/);
  // The first refusal has shown Clara's line, so the task counts as having read it and it isn't
  // shown again. The lookahead checks that, with [^] because a dot stops at line breaks.
  expect(await write(withGap)).toMatch(/^⚠️ (?![^]*Clara)/);
  const edit = { tool: "apply_surgical_edit", filePath: "customers.csv", searchBlock: "1,Anna\n2,Clara", replaceBlock: "…\n3,Hanna" };
  expect(await applySurgicalEdit(edit, context)).toMatch(/^⚠️/);
  expect(file.text).toBe(customers);
  // Allowed without a separate read, as the refusal has shown the lines that go and no sign stands
  // for them any more.
  expect(await write("id,name\n3,Hanna\n")).toBe("✅ Wrote customers.csv (2 lines; there were 3).");

  // The owner has added a line meanwhile.
  file.text += "4,Ida\n";
  // Just the owner's new line is unknown to the task, so this is the one that the refusal shows.
  expect(await write("id,name\n")).toMatch(/^⚠️ [^]*4,Ida/);
  expect(await write(`${file.text}5,Jan\n`)).toMatch(/^✅/);
  // He has taken one out, or gone back to a checkpoint.
  file.text = file.text.replace("4,Ida\n", "");
  // The content still holds 4,Ida, which somebody has taken out since: writing it would silently
  // undo that.
  expect(await write("id,name\n3,Hanna\n4,Ida\n5,Jan\n6,Kim\n")).toMatch(/^⚠️ [^]*somebody has changed it since/);
  expect(await write(`${file.text}6,Kim\n`)).toMatch(/^✅/);

  // What was read is remembered by task, so a new one has to see the lines afresh, through a
  // refusal or a read.
  context.task = currentTask();
  expect(await write("id,name\n")).toMatch(/^⚠️ [^]*5,Jan/);
  context.task = currentTask();
  await readCodeRange({ tool: "read_code_range", filePath: "customers.csv" }, context);
  expect(await write("id,name\n")).toMatch(/^✅/);

  file.text = "File not found: customers.csv";
  expect(await write(withGap)).toContain("there is no such file yet");
  expect(await write("id,name\n")).toBe("✅ Wrote customers.csv (1 line, a new file).");
});

function openFile(text: string, inItsCharset = "") {
  const file = { text };
  const shell: Partial<ShellBridge> = {
    // Ignores the path, so a test may call the file what it likes, and may change `file.text`
    // between two calls as somebody else would.
    projectReadFile: async () => file.text,
    readTextFile: async () => ({ text: inItsCharset }),
    projectRealFileName: async (_folder, path) => path.replace(/^link-to(.+)\.md$/, "$1"),
    async projectsWriteFile({ content }) {
      file.text = content;
      return { ok: true, files: [] };
    },
  };
  // Holds just what the handlers need in these tests; the cast below hides that the rest is
  // undefined.
  const context: Partial<ExtendedToolContext> = {
    getShellBridge: () => shell as ShellBridge, logActivity: () => {}, signal: new AbortController().signal, task: currentTask(),
  };
  return { file, context: context as ExtendedToolContext };
}
