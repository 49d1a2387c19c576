/*
 * Tests reading, editing, checking and searching code in a small project on disk, with real
 * compiler checks and a database in memory. One folder is set up before the first test and shared
 * by the rest, so edits add up and the order matters: the last test renames `total`, which an
 * earlier one still reads. The fixtures hold made-up secrets in several formats, to show that
 * reading and searching don't give them away and that an edit keeps them.
 */
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { PageWindow } from "../operations/operation-family.ts";
import { openDatabase } from "../data/database.ts";
import { projectFileFamily } from "../projects/project-file-family.ts";
import { CompilerChecks } from "./checks/compiler-gate.ts";
import { codeEditFamily } from "./code-edit-family.ts";

/**
 * The first line of prices.ts is wrong from the start, so a check has to tell old errors from new
 * ones. KEY stands in .env alone, which is what makes an empty search for it telling.
 */
const files = {
  "tsconfig.json": '{"compilerOptions":{"strict":true,"noEmit":true,"module":"esnext","moduleResolution":"bundler"},"include":["src"]}',
  "src/prices.ts": "export const old: string = 1;\nexport function priceOf(packs: number): number {\n  return packs * 4;\n}\n",
  "src/checkout.ts": 'import { priceOf } from "./prices";\nexport const total: number = priceOf(3);\n',
  "stock.py": "class Stock:\n    packs = 3\n\ndef left(stock: Stock) -> int:\n    return stock.packs\n",
  ".env": "KEY=1",
  "compose.yml": "db:\n  port: 80\n  password: mossy-44-stone\n",
  "about.md": "Über uns\nGROßE ÄPFEL\n",
  "users.csv": "name,password\nana,wR8kPz2vLq6T\nana,Zu2pQw3nXb5M\n",
  "values.yaml": "smtp:\n  pass: |\n    Vf6mRt3xKe8A\n",
};

let home: string;
const checks = new CompilerChecks();
let coder: Required<ReturnType<ReturnType<typeof codeEditFamily>>>;

beforeAll(async () => {
  // The temporary folder may itself lie behind a link; this is its path without one.
  home = realpathSync(mkdtempSync(join(tmpdir(), "daravor-coder-")));
  const folder = join(home, "projects", "shop");
  mkdirSync(join(folder, "src"), { recursive: true });
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  const data = { path: home, database: openDatabase(":memory:").database };
  // Opening the folder registers it. As it is the one project there, the calls below can leave out
  // `cwd`.
  await projectFileFamily(data)().projectsOpenFolder({ path: folder });
  coder = codeEditFamily(data, checks)({} as PageWindow) as typeof coder;
});

afterAll(async () => {
  await checks.close();
  rmSync(home, { recursive: true, force: true });
});

const edit = (filePath: string, searchBlock: string, replaceBlock: string) => coder.coderApplySurgicalEdit({ filePath, searchBlock, replaceBlock });

test("an edit is sound when the files that use what it changes still fit, whatever was wrong before", async () => {
  const [head, wrong] = ["export function priceOf(packs: number): number {\n  return packs * 4;", "export function priceOf(packs: number): string {\n  return `${packs * 4} €`;"];
  expect(await edit("src/prices.ts", head, wrong)).toEqual({ ok: true });
  const failed = await coder.coderRunMultilangVerifier({ filePath: "src/prices.ts" });
  expect(failed).toMatchObject({ ok: false, language: "typescript", slicedContext: [{ filePath: "src/checkout.ts", errorLine: 2 }] });
  expect(failed.stderr).toBe("src/checkout.ts:2: Type 'string' is not assignable to type 'number'.");
  expect(await edit("src/prices.ts", wrong, "export function priceOf(packs: number): number {\n  return packs * 5;")).toEqual({ ok: true });
  // The wrong first line still stands, yet the check passes, as it was there before the first
  // edit.
  expect(await coder.coderRunMultilangVerifier({ filePath: "src/prices.ts" })).toMatchObject({ ok: true });
});

test("a wrong attribute in Python is found", async () => {
  await edit("stock.py", "return stock.packs", "return stock.boxes");
  expect(await coder.coderRunMultilangVerifier({ filePath: "stock.py" })).toMatchObject({ ok: false, slicedContext: [{ errorLine: 5 }] });
  await edit("stock.py", "stock.boxes", "stock.packs + 1");
  expect(await coder.coderRunMultilangVerifier({ filePath: "stock.py" })).toMatchObject({ ok: true });
});

test("files are outlined and searched, but not those with secrets", async () => {
  expect(await coder.coderReadFileOutline({ filePath: "src/prices.ts" })).toMatchObject({ symbols: [{ kind: "function", name: "priceOf", startLine: 2, endLine: 4 }] });
  expect(await coder.coderReadFileOutline({ filePath: "stock.py" })).toMatchObject({ symbols: [{ kind: "class", name: "Stock" }, { name: "left" }] });
  // The text ends in a line break, so it splits into three parts, the last one empty. slice(1, 90)
  // takes the last two, and joining them brings the break back.
  expect(await coder.coderReadCodeRange({ filePath: "src/checkout.ts", startLine: 2, endLine: 90 })).toMatchObject({ content: "export const total: number = priceOf(3);\n" });
  expect(await coder.coderSearchCode({ query: "priceof(3)" })).toMatchObject({ matches: [{ filePath: "src/checkout.ts", line: 2 }] });
  expect(await coder.coderSearchCode({ query: "KEY" })).toMatchObject({ matches: [] });
  // As programs start from a desktop.
  vi.stubEnv("LC_ALL", "C");
  for (const [line, query] of ["über uns", "große äpfel"].entries()) expect(await coder.coderSearchCode({ query })).toMatchObject({ matches: [{ filePath: "about.md", line: line + 1 }] });
  vi.unstubAllEnvs();
  expect(await coder.coderReadCodeRange({ filePath: ".env", startLine: 1, endLine: 1 })).toMatchObject({ ok: false });
});

// A match that reaches into a hidden value doesn't count, even where the mask itself would fit:
// `ana,[^x]` fits `ana,•••1` and still has to find nothing.
test.each([
  ["ana", false, ["ana,•••1", "ana,•••2"]],
  ["wR8", false, []],
  ["Vf6", false, []],
  // Two passwords in like places are told apart by a number.
  ["2", false, []],
  ["ana|smtp", true, ["ana,•••1", "ana,•••2", "smtp:"]],
  ["wR8|NAME", true, []],
  ["ana,[^x]", true, []],
])("a search for %s tells nothing of a password, though its heading stands in another line", async (query, isPattern, texts) => {
  const found = await coder.coderSearchCode({ query, isPattern });
  expect(found.ok && found.matches.filter(({ filePath }) => /^(?:users|values)/.test(filePath)).map(({ text }) => text)).toEqual(texts);
});

test("a password among other settings is neither read nor found, and outlasts an edit", async () => {
  expect(await coder.coderReadCodeRange({ filePath: "compose.yml", startLine: 2, endLine: 3 })).toMatchObject({ content: "  port: 80\n  password: •••" });
  expect(await coder.coderSearchCode({ query: "password: " })).toMatchObject({ matches: [{ filePath: "compose.yml", text: "password: •••" }] });
  expect(await coder.coderSearchCode({ query: "password: m", isPattern: true })).toMatchObject({ matches: [] });
  expect(await edit("compose.yml", "80\n  password: •••", "81\n  password: •••")).toEqual({ ok: true });
  // The mask stands for the value of `password`, so it can't move behind `title`.
  expect(await edit("compose.yml", "password: •••", "title: •••")).toMatchObject({ ok: false });
  // Read from the disk, as the coder's own reading would show the mask again.
  expect(readFileSync(join(home, "projects/shop/compose.yml"), "utf8")).toBe("db:\n  port: 81\n  password: mossy-44-stone\n");
});

test("a block that stands there twice, or not at all, changes nothing", async () => {
  expect(await edit("src/checkout.ts", "total", "sum")).toEqual({ ok: true });
  // It stands once in the import and once in the call, so it isn't clear which is meant.
  expect(await edit("src/checkout.ts", "priceOf", "cost")).toMatchObject({ ok: false, error: expect.stringContaining("stands 2 times") });
  expect(await edit("../../x", "a", "b")).toMatchObject({ ok: false });
  expect(readFileSync(join(home, "projects/shop/src/checkout.ts"), "utf8")).toContain("const sum: number = priceOf(3)");
});
