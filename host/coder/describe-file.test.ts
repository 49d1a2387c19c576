import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { describeFile } from "./describe-file.ts";
import { hashFiles } from "./repo-files.ts";

test("a file comes with those that it uses and that use it, and never with secrets", async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-describe-")));
  const files = {
    "src/lib/money.ts": 'import { round } from "./round";\nimport fs from "node:fs";\nexport const pay = 1;',
    "src/lib/round.ts": "export const round = 1;",
    "src/shop/index.tsx": 'import { pay } from "../lib/money.ts";',
    "src/page.ts": 'const { pay } = await import("@/lib/money");',
    "src/other.ts": 'import { money } from "money";\n// ./lib/money',
    ".env": "KEY=hunter2",
  };
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(join(folder, dirname(name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
  expect(await describeFile(folder, "src/lib/money.ts")).toBe(
    `Uses: src/lib/round.ts\nUsed by: src/page.ts, src/shop/index.tsx\n${files["src/lib/money.ts"]}`,
  );
  symlinkSync("../.env", join(folder, "src", "README.md"));
  for (const path of [".env", "src/README.md"]) expect(await describeFile(folder, path)).not.toContain("hunter2");
  await expect(describeFile(folder, "../x")).rejects.toThrow("no path inside");

  writeFileSync(join(folder, "paid.csv"), Buffer.from("Müller;12,50", "latin1"));
  expect(await describeFile(folder, "paid.csv")).toBe("Müller;12,50");

  const hash = async () => (await hashFiles(folder, ["src/other.ts", "src/page.ts"])).rootHash;
  const before = await hash();
  writeFileSync(join(folder, "src/page.ts"), "changed");
  expect(await hash()).not.toBe(before);
  writeFileSync(join(folder, "src/page.ts"), files["src/page.ts"]);
  expect(await hash()).toBe(before);
  rmSync(folder, { recursive: true });
});
