import { setTimeout as pause } from "node:timers/promises";
import type { CheckpointOperations } from "#common/operations/checkpoint-operations.ts";
import { workingFolder } from "../coder/working-folder.ts";
import type { DataFolder } from "../data/data-folder.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { forgetGoneFolders } from "./beside-git/beside-records.ts";
import { FilesBesideGit } from "./beside-git/files-beside-git.ts";
import { ChangeStore, letGoOfChange } from "./change-store.ts";
import { CheckpointStore } from "./checkpoint-store.ts";
import { isKeptByGit } from "./own-repository.ts";
import { wayElsewhere } from "./way-elsewhere.ts";

/** By then the programs that a closed window had started have ended. */
const stoppingMs = 2000;

interface CheckpointSurroundings {
  /** Ends once open pages know of what was written in a folder: the next step may be in one. */
  whenShown?: (folder: string) => Promise<void>;
  /** Seals the copies of what git doesn't keep. Without it, there are none. */
  getKey?: () => Promise<Buffer>;
}

export function checkpointFamily(
  { path, database }: Pick<DataFolder, "path" | "database">, { whenShown = async () => {}, getKey }: CheckpointSurroundings = {},
): (window?: Pick<PageWindow, "onClosed">) => CheckpointOperations {
  const registry = new ProjectRegistry(database, path);
  const besideGit = (folder: string) => getKey && new FilesBesideGit(folder, { dataFolder: path, getKey });
  const storeOf = (cwd: string | undefined, folder = workingFolder(registry, cwd)) => new CheckpointStore(folder, besideGit(folder));
  const changesIn = (cwd: string, folder = workingFolder(registry, cwd)) => new ChangeStore(folder, besideGit(folder));
  const placesFrom = (cwd: string) => wayElsewhere(workingFolder(registry, cwd));
  if (getKey) forgetGoneFolders(path);

  const operations: CheckpointOperations = {
    checkpointCreate: ({ cwd, label }) => outcomeOf(async () => {
      const store = storeOf(cwd);
      const checkpoint = await store.create(label?.trim() || "checkpoint", new Date());
      return { ...checkpoint, currentBranch: await store.currentBranch() };
    }),

    checkpointList: ({ cwd }) => outcomeOf(async () => {
      // It gets a repository with the first thing that is kept.
      if (!(await isKeptByGit(workingFolder(registry, cwd)))) return { currentBranch: "none", dirtyTrackedCount: 0, checkpoints: [], lastUndo: null, undos: [] };
      const store = storeOf(cwd);
      const [{ checkpoints, undos }, currentBranch, dirtyTrackedCount] = await Promise.all([store.list(), store.currentBranch(), store.dirtyTrackedCount()]);
      return { currentBranch, dirtyTrackedCount, checkpoints, lastUndo: undos.find(({ isOfUndo }) => !isOfUndo) ?? null, undos };
    }),

    changeBegin: ({ cwd, ...change }) => outcomeOf(async () => ({ begun: await changesIn(cwd).begin(change) })),
    changeEnd: ({ cwd, begun }) => outcomeOf(async () => {
      const notes: string[] = [];
      const files = await changesIn(cwd).end(begun, (sentence) => notes.push(sentence));
      await whenShown(workingFolder(registry, cwd));
      return { files, notes };
    }),
    changeFindKept: ({ cwd, files }) => outcomeOf(async () => ({ kept: await changesIn(cwd).findKept(files) })),
    changeKeepSince: ({ cwd, tag, ...request }) => outcomeOf(async () => ({ files: await changesIn(cwd).keepSince(tag, request) })),
    changeList: ({ cwd }) => outcomeOf(async () => ({ changes: (await changesIn(cwd).list()).map((change) => ({ ...change, files: change.files.map(placesFrom(cwd)) })) })),
    changeShow: ({ cwd, request, onlyLast }) => outcomeOf(async () => (
      { files: (await changesIn(cwd).show(request, onlyLast)).map((file) => ({ ...file, filePath: placesFrom(cwd)(file.filePath) })) }
    )),
    changeTurnBack: ({ cwd, request }) => outcomeOf(async () => {
      const turned = await changesIn(cwd).turnBack(request);
      await whenShown(workingFolder(registry, cwd));
      const shown = placesFrom(cwd);
      return { change: { ...turned.change, files: turned.change.files.map(shown) }, files: turned.files.map(shown), left: turned.left.map(shown) };
    }),

    checkpointDiff: ({ cwd, tag }) => outcomeOf(async () => ({ files: await storeOf(cwd).diff(tag) })),

    checkpointRewind: ({ cwd, targetTag, isUndo }) => outcomeOf(async () => {
      const store = storeOf(cwd);
      const rewound = await store.rewind(targetTag, { isUndo }, new Date());
      return { ...rewound, currentBranch: await store.currentBranch() };
    }),

    checkpointRestoreFile: ({ cwd, targetTag, filePath }) => outcomeOf(async () => {
      const { undoRef } = await storeOf(cwd).rewind(targetTag, { filePath }, new Date());
      return { undoRef };
    }),

    checkpointRestore: ({ cwd, checkpointId }) => outcomeOf(async () => {
      const store = storeOf(cwd);
      const tag = checkpointId ?? (await store.list()).checkpoints[0]?.tag;
      if (!tag) throw new Error("No checkpoint of this folder has been saved yet.");
      return store.rewind(tag, {}, new Date());
    }),
  };
  return (window) => {
    /** With the folder of each. */
    const begun = new Map<string, string>();
    let isClosed = false;
    const endAbandoned = async (name: string, cwd: string) => {
      letGoOfChange(name);
      await pause(stoppingMs, undefined, { ref: false });
      // What the owner writes later is his own.
      await operations.changeEnd({ cwd, begun: name });
    };
    window?.onClosed(() => {
      isClosed = true;
      for (const [name, cwd] of begun) void endAbandoned(name, cwd);
    });
    return {
      ...operations,
      changeBegin: async (change) => {
        const answer = await operations.changeBegin(change);
        if (answer.ok && isClosed) void endAbandoned(answer.begun, change.cwd);
        else if (answer.ok) begun.set(answer.begun, change.cwd);
        return answer;
      },
      changeEnd: (change) => {
        begun.delete(change.begun);
        return operations.changeEnd(change);
      },
    };
  };
}
