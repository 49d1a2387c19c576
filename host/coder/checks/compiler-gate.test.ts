/*
 * Checks small projects in a temporary folder with the real compilers. Each row gives the
 * project's files, the one that changes, its new text and the whole expected `stderr`, so an extra
 * error would fail the case as well. One `CompilerChecks` serves all rows, and each row has its
 * own folder. The new text is tried first as a proposal beside the old file, then as what the disk
 * holds.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { CompilerChecks } from "./compiler-gate.ts";

/**
 * The temporary folder can be a link, as on macOS. With its real path, the compilers' file names
 * can be made relative to the project without a leading "../".
 */
const home = realpathSync(mkdtempSync(join(tmpdir(), "daravor-gate-")));
const checks = new CompilerChecks();
afterAll(async () => {
  await checks.close();
  rmSync(home, { recursive: true, force: true });
});

const price = "export function price(packs: number): number {\n  return packs;\n}\n";
/**
 * The first replacement matches the return type alone, since no ")" stands before the parameter's
 * type. The file stays correct in itself, and the error shows in the file that uses it.
 */
const priceAsText = price.replace("): number", "): string").replace("return packs", "return String(packs)");
const part = (references: object[]) => JSON.stringify({ compilerOptions: { composite: true, strict: true, module: "esnext", moduleResolution: "bundler" }, include: ["*.ts"], references });
/**
 * The third line is wrong before and after each change, so it must not appear among the new
 * errors.
 */
const left = "from teakit import brew\n\nwrong: str = 1\n\ndef left(packs: int) -> int:\n    return packs\n";

test.each<[name: string, files: Record<string, string>, file: string, text: string, errors: string]>([
  ["a program that uses the changed one", {
    "tsconfig.json": '{"files":[],"references":[{"path":"./core"},{"path":"./app"}]}',
    "core/tsconfig.json": part([]), "core/price.ts": price,
    "app/tsconfig.json": part([{ path: "../core" }]), "app/main.ts": 'import { price } from "../core/price";\nexport const total: number = price(3);\n',
  }, "core/price.ts", priceAsText, "app/main.ts:2: Type 'string' is not assignable to type 'number'."],
  ["a file beside the changed one, without any settings", {
    "price.ts": price, "main.ts": 'import { price } from "./price";\nexport const total: number = price(3);\n',
  }, "price.ts", priceAsText, "main.ts:2: Type 'string' is not assignable to type 'number'."],
  ["an error that stood there once before", { "a.ts": "const a: string = 1;\n" }, "a.ts", "const a: string = 1;\nconst b: string = 2;\n", "a.ts:2: Type 'number' is not assignable to type 'string'."],
  ["what an import brings that settings of an older compiler find", {
    "tsconfig.json": '{\n  // Old\n  "compilerOptions": { "strict": true, "module": "commonjs", "moduleResolution": "node", "baseUrl": "./src", "paths": { "@/*": ["*"] } }\n}',
    "src/lib/price.ts": price, "src/main.ts": "export {};\n",
  }, "src/main.ts", 'import { price } from "@/lib/price";\nimport { price as same } from "lib/price";\nexport const total: string = price(same(3));\n', "src/main.ts:3: Type 'number' is not assignable to type 'string'."],
  ["a Python file that uses the changed one", { "stock.py": left, "shop.py": "from stock import left\nprint(left(3) + 1)\n" },
    "stock.py", left.replace("-> int", "-> str").replace("return packs", "return str(packs)"), 'shop.py:2: Operator "+" not supported for types "str" and "Literal[1]"'],
  ["what a package of the project's own environment lacks", {
    "stock.py": left, ".venv/lib/python3.11/site-packages/teakit/__init__.py": "class Tea:\n    name = 'a'\n\ndef brew() -> Tea:\n    return Tea()\n",
  }, "stock.py", `${left}\nbrew().taste\n`, 'stock.py:8: Cannot access attribute "taste" for class "Tea"\n  Attribute "taste" is unknown'],
])("%s counts", async (name, files, file, text, errors) => {
  const folder = join(home, name.replace(/\W/g, ""));
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content);
  }
  const before = files[file];
  // Both checks share a folder at the same moment while the disk still holds the old text. The
  // added blank line must bring no error.
  const [changed, same] = await Promise.all([text, `${before}\n`].map((now) => checks.check(folder, file, { before, text: now })));
  expect(changed).toMatchObject({ ok: false, stderr: errors });
  expect(same).toMatchObject({ ok: true });
  // Without `text`, the check reads the file from disk, while `before` still says what was wrong
  // earlier.
  writeFileSync(join(folder, file), text);
  expect(await checks.check(folder, file, { before })).toMatchObject({ ok: false, stderr: errors });
});
