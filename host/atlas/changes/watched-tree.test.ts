import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { WatchedTree } from "./watched-tree.ts";

test("after the first look reads only folders in which something came or went, also where another has taken the place of all", async () => {
  const around = realpathSync(mkdtempSync(join(tmpdir(), "daravor-tree-")));
  const top = join(around, "shop");
  const tree = new WatchedTree(top, { isLeftOut: (name) => name === "dist", deepest: 2, onChange: () => {} });
  onTestFinished(() => {
    tree.close();
    rmSync(around, { recursive: true });
  });
  const read = async () => {
    const paths: string[] = [];
    for await (const { path } of tree.readChanged()) paths.push(path);
    return paths;
  };
  /** The system tells with a delay. */
  const comesToRead = async (...wanted: string[]) => {
    const found: string[] = [];
    await vi.waitFor(async () => {
      found.push(...(await read()));
      expect(found).toEqual(wanted);
    });
  };
  const make = (...folders: string[]) => folders.forEach((folder) => mkdirSync(join(top, folder), { recursive: true }));

  make("apps/tea/deep", "dist/assets");
  expect(await read()).toEqual(["", "apps", "apps/tea"]);
  expect(await read()).toEqual([]);
  writeFileSync(join(top, "apps/tea/.env"), "");
  await comesToRead("apps/tea");

  renameSync(top, join(around, "before"));
  make("apps/tea");
  await comesToRead("", "apps", "apps/tea");
  writeFileSync(join(top, "apps/.env"), "");
  await comesToRead("apps");
});
