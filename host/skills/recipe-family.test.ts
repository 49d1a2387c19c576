/*
 * Takes one recipe file through three states: absent, written and cut off. Each step opens a new
 * family on the same path, so what is read back has come from the disk and not from an object that
 * remembers it.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import type { RecipeOperations } from "#common/operations/recipe-operations.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { recipeFamily } from "./recipe-family.ts";

it("keeps what the exchange has told, and begins anew after damage", async () => {
  const folder = mkdtempSync(join(tmpdir(), "recipes-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, "recipes.json");
  const open = () => recipeFamily(path)({} as PageWindow) as RecipeOperations;
  expect(await open().hiveGetOwnerLocalPlaybooks()).toBeNull();
  const pack = { exchange: "https://exchange.test", playbooks: [{ playbookId: "a", version: 2 }] };
  await open().hiveSyncBootstrapPackToDisk(pack);
  expect(await open().hiveGetOwnerLocalPlaybooks()).toEqual(pack);
  // Half a JSON text, as an interrupted write could leave it. It must read as null, just like no
  // file, and not throw.
  writeFileSync(path, '{"exchange":"https://exch');
  expect(await open().hiveGetOwnerLocalPlaybooks()).toBeNull();
});
