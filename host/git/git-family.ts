import type { GitOperations } from "#common/operations/git-operations.ts";
import { isOwnReport } from "#common/projects/own-reports.ts";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { makeNewFolder } from "../projects/project-folder.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { commitFiles } from "./commit-work.ts";
import { findOthersFiles, findOthersWork, readSource } from "./others-work.ts";
import { lookForRest } from "./quiet-repository.ts";
import { cloneRepository, createBranch, findPushTarget, pushBranch, readCloneAddress } from "./remote-work.ts";
import { headOf, listOpenWork, listVersions } from "./repository-state.ts";

export function gitFamily({ path, database }: Pick<DataFolder, "path" | "database">): () => GitOperations {
  const registry = new ProjectRegistry(database, path);

  const operations: GitOperations = {
    coderCheckRepoQuiescence: async ({ cwd, waitIfBusy }) => lookForRest(registry.folderWithin(cwd), { waitIfBusy }),

    coderSmartGitSync: ({ cwd, message, sinceTag, tagGreenCheckpoint }) => outcomeOf(async () => {
      const folder = registry.folderWithin(cwd);
      const store = new CheckpointStore(folder);
      // Without a checkpoint nobody can tell whose work it is.
      const changed = sinceTag ? await store.changedSince(sinceTag) : [];
      // The studio's own notes on the work aren't part of it.
      const works = changed.filter((file) => !isOwnReport(file));
      const { committed, left } = await commitFiles(folder, works, message.trim() || "Work of a coding program");
      const greenTag = tagGreenCheckpoint ? (await store.create("green", new Date())).tag : undefined;
      return { headHash: await headOf(folder), committedFiles: committed, leftFiles: left, greenTag };
    }),

    coderGitRollback: ({ cwd, targetTag }) => outcomeOf(async () => {
      const folder = registry.folderWithin(cwd);
      const { quiescent, gitLockPresent, headHash } = await lookForRest(folder, { waitIfBusy: true });
      if (!quiescent) throw new Error(gitLockPresent ? "A git command is under way in the folder." : "A program is still writing to the folder.");
      const { restoredFrom, undoRef } = await new CheckpointStore(folder).rewind(targetTag, {}, new Date());
      return { targetRef: restoredFrom, headHash, undoRef };
    }),

    gitListVersions: ({ cwd, files }) => outcomeOf(async () => {
      const folder = registry.folderWithin(cwd);
      const [{ versions, newestOther }, checkpoints] = await Promise.all([
        listVersions(folder, files),
        // Without a repository there are none.
        new CheckpointStore(folder).listHolding(files).catch(() => []),
      ]);
      const saved = checkpoints.map(({ tag: checkpoint, label: subject, commitShort, createdAt: at }) => ({ checkpoint, subject, commitShort, at }));
      return { versions: [...versions, ...saved].toSorted((one, other) => other.at - one.at), newestOther };
    }),

    gitListOpenWork: ({ cwd, ...push }) => outcomeOf(() => listOpenWork(registry.folderWithin(cwd), push)),

    gitReadSource: ({ cwd }) => outcomeOf(() => readSource(registry.folderWithin(cwd))),

    gitFindOthersWork: ({ cwd, names, known }) => outcomeOf(() => findOthersWork(registry.folderWithin(cwd), names, known)),

    gitFindOthersFiles: ({ cwd, since }) => outcomeOf(() => findOthersFiles(registry.folderWithin(cwd), since)),

    gitCloneRepo: ({ url: written, name: wanted }) => outcomeOf(async () => {
      const { url, name } = readCloneAddress(written);
      const folder = makeNewFolder(path, wanted?.trim() || name, registry.folders());
      await cloneRepository(url, folder);
      return { path: folder, name: wanted?.trim() || name };
    }),

    gitCreateBranch: ({ cwd, name }) => outcomeOf(async () => ({ branch: await createBranch(registry.folderWithin(cwd), name) })),

    gitFindPushTarget: ({ cwd }) => outcomeOf(async () => {
      const { branch, remoteUrl } = await findPushTarget(registry.folderWithin(cwd));
      return { branch, remoteUrl };
    }),

    gitOpenPullRequest: ({ cwd, branch, remoteUrl }) => outcomeOf(async () => {
      const folder = registry.folderWithin(cwd);
      const target = await findPushTarget(folder);
      if (target.branch !== branch || target.remoteUrl !== remoteUrl) throw new Error("Another branch or server was chosen meanwhile. Nothing was pushed.");
      return { branch, url: await pushBranch(folder, target) };
    }),
  };
  return () => operations;
}
