// @vitest-environment happy-dom
import { beforeAll, expect, it } from "vitest";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { applySurgicalEdit, readCodeRange, readProjectFile, writeCodeFile } from "./code-tools.ts";

beforeAll(() => projectHub.createNewProject({ name: "Tea" }));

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

it("reads the lines that are asked for, within the file", async () => {
  const { context } = openFile("a\nb\nc\nd");
  const read = (startLine?: unknown, endLine?: unknown) => readCodeRange({ tool: "read_code_range", filePath: "x", startLine, endLine }, context);
  expect(await read("2", 3)).toBe("=== x, LINES 2 TO 3 OF 4 ===\n2: b\n3: c");
  expect(await read()).toContain("1: a\n2: b\n3: c\n4: d");
  expect(await read(9)).toBe("⚠️ x has only 4 lines.");
});

it("shows no secrets of an environment file, and doesn't let them be overwritten", async () => {
  const text = "PORT=3000\n# API_KEY=old\nexport API_KEY='two\nlines' # mine\nDATABASE_URL=postgres://a:b@c\nEMPTY_TOKEN=\nNAME=x";
  const { context, file } = openFile(text);
  const action = { tool: "read_project_file", filePath: ".env.local" };
  const read = await readProjectFile(action, context);
  expect(read).toContain("PORT=3000\n# API_KEY=•••\nexport API_KEY=••• # mine\nDATABASE_URL=•••\nEMPTY_TOKEN=\nNAME=x");
  expect(await writeCodeFile({ ...action, content: read }, context)).toMatch(/^⚠️/);
  await applySurgicalEdit({ ...action, searchBlock: "PORT=3000", replaceBlock: "PORT=4000" }, context);
  expect(file.text).toBe(text.replace("3000", "4000"));
});

function openFile(text: string) {
  const file = { text };
  const shell: Partial<ShellBridge> = {
    projectReadFile: async () => file.text,
    async projectsWriteFile({ content }) {
      file.text = content;
      return { ok: true, files: [] };
    },
  };
  const context: Partial<ExtendedToolContext> = {
    getShellBridge: () => shell as ShellBridge, logActivity: () => {}, signal: new AbortController().signal,
  };
  return { file, context: context as ExtendedToolContext };
}
