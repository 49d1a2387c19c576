/*
 * Gives a model operations that outline, read, edit, check, search and checkpoint a project's
 * files. Outlines, reads and edits go through `openFile`, which finds the real name, refuses files
 * of secrets and masks the secrets in the rest. An edit is matched against that masked form, gets
 * the secrets back and is then written. Edits and checks share `soundTexts`, which keeps the text
 * from before the first edit until a check passes.
 */
import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { hideSecrets, restoreSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { replaceBlock } from "#common/projects/replace-block.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";
import type { DataFolder } from "../data/data-folder.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { realNameIn } from "../projects/path-in-folder.ts";
import { readProjectFile, writeProjectFile } from "../projects/project-files.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import type { CompilerChecks } from "./checks/compiler-gate.ts";
import { outlineOf } from "./outline/file-outline.ts";
import { searchCode } from "./search-code.ts";
import { workingFolder } from "./working-folder.ts";

/** Exact changes to the files of a project, for a model that sees little of them. `findSecrets` finds those that are known from elsewhere. */
export function codeEditFamily(
  { path, database }: Pick<DataFolder, "path" | "database">, checks: CompilerChecks, findSecrets: (text: string) => Promise<string[]> = async () => [],
): OperationFamily {
  const registry = new ProjectRegistry(database, path);
  /** What the files said before they were first edited and not yet found sound. */
  const soundTexts = new Map<string, string>();

  return () => ({
    coderReadFileOutline: ({ cwd, filePath }) => outcomeOf(async () => {
      const { path: name, text } = openFile(cwd, filePath);
      return { symbols: await outlineOf(name, text) };
    }),

    coderReadCodeRange: ({ cwd, filePath, startLine, endLine }) => outcomeOf(async () => {
      const lines = openFile(cwd, filePath).shown.split(/\r?\n/);
      // Lines count from 1 and `endLine` is included: 2 to 3 becomes slice(1, 3). A start of 0 is
      // read as 1, and an end past the last line just stops there.
      return { content: lines.slice(Math.max(0, startLine - 1), endLine).join("\n"), totalLines: lines.length };
    }),

    coderApplySurgicalEdit: ({ cwd, filePath, searchBlock, replaceBlock: replacement }) => outcomeOf(async () => {
      const { folder, path: name, text, shown } = openFile(cwd, filePath);
      // Decoding puts this character in place of bytes that aren't UTF-8, so writing the text back
      // would lose them for good.
      if (text.includes("\uFFFD")) throw new Error(`${name} is not in UTF-8, and an edit would damage other letters.`);
      const edited = replaceBlock(shown, searchBlock, replacement);
      if ("found" in edited) {
        throw new Error(`The search block ${edited.found.length === 0 ? "doesn't stand" : `stands ${edited.found.length} times`} in ${name}. Nothing was changed.`);
      }
      const content = restoreSecrets(name, edited.content, text);
      if (content === null) throw new Error(`"•••" can only stay where it stands in ${name}, behind the same name, or go. Nothing was changed.`);
      writeProjectFile(folder, name, content);
      const key = `${folder}\0${name}`;
      // A second edit keeps the older text, or an error that the first one made would count as
      // having been there before.
      if (!soundTexts.has(key)) soundTexts.set(key, text);
      return {};
    }),

    async coderRunMultilangVerifier({ cwd, filePath, before }) {
      try {
        const { folder, path: name } = openFile(cwd, filePath);
        const key = `${folder}\0${name}`;
        const gate = await checks.check(folder, name, { before: before ?? soundTexts.get(key) });
        // After a failed check the entry stays, so the next one compares with the same text.
        if (gate.ok) soundTexts.delete(key);
        return gate;
      } catch (error) {
        // A file that can't be opened is answered in the shape of a failed check, not as a
        // rejection.
        return { ok: false, language: "", command: "no check", stdout: "", stderr: reasonOf(error), slicedContext: [] };
      }
    },

    coderGitCheckpoint: ({ cwd, message }) => outcomeOf(() => new CheckpointStore(workingFolder(registry, cwd)).create(message, new Date())),

    coderSearchCode: ({ cwd, ...search }) => outcomeOf(() => searchCode(workingFolder(registry, cwd), search, findSecrets)),
  });

  /** `shown` is what a model reads of it. */
  function openFile(cwd: string | undefined, filePath: string): { folder: string; path: string; text: string; shown: string } {
    const folder = workingFolder(registry, cwd);
    const name = realNameIn(folder, filePath).replaceAll("\\", "/");
    const text = readProjectFile(folder, name);
    if (text === null) throw new Error(`There is no file ${filePath}.`);
    // Both names are tested, as a harmless one may lead to a file whose real name gives it away.
    if ([filePath, name].some((some) => isEnvFile(some) || holdsOnlySecrets(some, text))) throw new Error(`${filePath} holds secrets, which models don't get to see.`);
    return { folder, path: name, text, shown: hideSecrets(name, text) };
  }
}
