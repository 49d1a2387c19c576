import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, readdir, rm, writeFile } from "node:fs/promises";
import { basename, join, resolve } from "node:path";
import { createId } from "#common/ids.ts";
import type { SectionOperations, SectionWorktree } from "#common/operations/section-operations.ts";
import { projectSlug } from "#common/projects/new-project-record.ts";
import type { AppMaps } from "../atlas/app-maps.ts";
import { ChangeStore } from "../checkpoints/change-store.ts";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";
import { askRepository } from "../checkpoints/exact-git.ts";
import type { WholeChanges } from "../checkpoints/whole-changes.ts";
import type { CompilerChecks } from "../coder/checks/compiler-gate.ts";
import { namesIn, runGit } from "../coder/run-git.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { headOf } from "../git/repository-state.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { filesOfOthers, findPlace } from "./app-places.ts";
import { isHeldBeside, makeWorktree, refuseWithoutCommit, removeWorktree } from "./make-worktree.ts";
import { commitAll, mergeWorktree } from "./merge-worktree.ts";
import { toldWorktree, WorktreeRecords, type WorktreeRecord } from "./worktree-records.ts";

/** Ends the name of a file that stands beside a folder until that is whole. */
const beingMade = ".unfinished";
/** No worktree is called so, whatever its project's name: those end with six signs of their own. */
const spare = /^trial-[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$|-gone$/;

type NewWorktree = Omit<Parameters<SectionOperations["provisionSectionWorktree"]>[0], "cwd">;
type Merged = Awaited<ReturnType<SectionOperations["verifyAndMergeWorktree"]>>;

interface WorktreeTools {
  data: Pick<DataFolder, "path" | "database">;
  changes: WholeChanges;
  checks: CompilerChecks;
  programs: RunningPrograms;
  maps: AppMaps;
}

/** Folders and branches in which single places of a project's app are worked on. `project` is always the real path of its folder. */
export class SectionWorktrees {
  readonly #tools: WorktreeTools;
  readonly #records: WorktreeRecords;
  readonly #place: string;
  /** The last work on each project's worktrees: two merges at a time would each miss what the other brings. */
  readonly #lastWork = new Map<string, Promise<unknown>>();

  constructor(tools: WorktreeTools) {
    this.#tools = tools;
    this.#records = new WorktreeRecords(tools.data.database);
    this.#place = join(tools.data.path, "worktrees");
  }

  list(project: string): SectionWorktree[] {
    return this.#records.ofProject(project).map(toldWorktree);
  }

  /** Those of a folder that has been moved: git still tells there which are its own, and they find back to it. */
  async takeAlong(project: string): Promise<void> {
    const lost = this.#records.all().filter((worktree) => !existsSync(worktree.project));
    if (lost.length === 0) return;
    const known = (await runGit(project, ["worktree", "list", "--porcelain", "-z"]).then(namesIn, () => [])).map((line) => line.replace(/^worktree /, ""));
    for (const worktree of lost.filter(({ root }) => known.includes(root))) {
      await runGit(project, ["worktree", "repair", worktree.root]);
      this.#records.save({ ...worktree, project });
    }
  }

  /** The same bot gets the folder that it has there already. */
  provide(project: string, { botId, botName, sectionId, subsectionId }: NewWorktree): Promise<SectionWorktree> {
    return this.#inTurn(project, async () => {
      const place = findPlace((await this.#tools.maps.read(project)).index, subsectionId ?? sectionId);
      const known = this.#records.ofProject(project).find((worktree) => worktree.status === "active" && worktree.sectionId === place.id && worktree.botId === botId);
      if (known && existsSync(known.path)) return toldWorktree(known);
      // Its folder was removed by hand, or by a removal that a kill has cut off.
      if (known) await this.#forget(known, known.startedFrom);
      await refuseWithoutCommit(project, place);
      const folderName = `${projectSlug(`${basename(project)}-${place.slug}`).slice(0, 60)}-${randomUUID().slice(0, 6)}`;
      const unfinished = join(this.#place, `${folderName}${beingMade}`);
      await mkdir(this.#place, { recursive: true });
      await writeFile(unfinished, "");
      const worktree: WorktreeRecord = {
        ...(await makeWorktree(project, join(this.#place, folderName), place.slug).catch(async (error: unknown) => {
          await rm(unfinished);
          throw error;
        })),
        id: createId("tree"), project, botId, botName, sectionId: place.id, sectionTitle: place.title, sectionRoute: place.route,
        status: "active", createdAt: Date.now(),
      };
      this.#records.save(worktree);
      await rm(unfinished);
      return toldWorktree(worktree);
    });
  }

  merge(project: string, id: string, humanConfirmed: boolean): Promise<Merged> {
    return this.#inTurn(project, async () => {
      const worktree = this.#records.find(project, id);
      if (worktree.status === "merged") throw new Error("The worktree is merged already.");
      const { changes, checks, maps } = this.#tools;
      const findShared = async () => {
        const { index } = await maps.read(project);
        return filesOfOthers(index, findPlace(index, worktree.sectionId));
      };
      const { sectionTitle } = worktree;
      const keepChange = (change: () => Promise<void>) =>
        new ChangeStore(project).during({ request: `merge_${worktree.id}`, chat: "", title: `Merged work on “${sectionTitle}”` }, change);
      const merged = await mergeWorktree({ changes, checks, trials: this.#place, findShared, keepChange }, worktree, humanConfirmed);
      if (merged.ok) this.#records.save({ ...worktree, status: "merged" });
      return merged;
    });
  }

  remove(project: string, id: string): Promise<void> {
    return this.#inTurn(project, async () => {
      const worktree = this.#records.find(project, id);
      await this.#tools.programs.endWithin(worktree.root);
      await this.#forget(worktree, await this.#keepUnmerged(worktree));
    });
  }

  async #forget(worktree: WorktreeRecord, kept: string): Promise<void> {
    await removeWorktree(worktree.project, worktree, kept);
    this.#records.remove(worktree.id);
  }

  /** As a checkpoint of the project: the branch goes with the folder. Gives the last commit that is safe now. */
  async #keepUnmerged(worktree: WorktreeRecord): Promise<string> {
    const { project, root, path, branchName, sectionTitle, startedFrom } = worktree;
    // Somebody may have removed the folder by hand.
    if (!(await readdir(root).catch(() => null))) return startedFrom;
    await commitAll(worktree);
    const head = await headOf(root);
    if (head !== startedFrom && !(await isHeldBeside(project, branchName, head))) {
      await new CheckpointStore(project).keepOther(path, `Unmerged work on ${sectionTitle}`, new Date());
    }
    return head;
  }

  /** What a killed host has left half made. */
  async tidyUp(): Promise<void> {
    const known = this.#records.all();
    await Promise.all(known.map(async ({ root }) => {
      const [lock = ""] = await askRepository(root, "--git-path", "index.lock").catch(() => []);
      if (lock) await rm(resolve(root, lock), { force: true });
    }));
    const names = await readdir(this.#place).catch(() => []);
    const unfinished = names.filter((name) => name.endsWith(beingMade));
    const roots = new Set(known.map(({ root }) => basename(root)));
    const halfMade = unfinished.map((name) => name.slice(0, -beingMade.length)).filter((name) => !roots.has(name));
    // Any other folder may hold work, even if nothing is known of it any more.
    for (const name of [...halfMade, ...unfinished, ...names.filter((some) => spare.test(some))]) {
      // Nobody waits for it.
      void rm(join(this.#place, name), { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
    }
  }

  async #inTurn<Result>(project: string, work: () => Promise<Result>): Promise<Result> {
    const result = (this.#lastWork.get(project) ?? Promise.resolve()).then(work);
    const end = result.catch(() => {});
    this.#lastWork.set(project, end);
    await end;
    if (this.#lastWork.get(project) === end) this.#lastWork.delete(project);
    return result;
  }
}
