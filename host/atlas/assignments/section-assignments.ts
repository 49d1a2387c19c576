import type { Database } from "node-sqlite3-wasm";
import { createId } from "#common/ids.ts";
import type { AtlasIndex, AtlasOperations, AtlasSectionAssignment } from "#common/operations/atlas-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { findPlace } from "../../worktrees/app-places.ts";
import type { SectionWorktrees } from "../../worktrees/section-worktrees.ts";
import type { AppMaps } from "../app-maps.ts";

type Drop = Pick<Parameters<AtlasOperations["atlasDropAssign"]>[0], "botId" | "botName" | "section">;
type Assigned = Omit<Extract<Awaited<ReturnType<AtlasOperations["atlasDropAssign"]>>, { ok: true }>, "ok">;

interface AssignmentParts {
  database: Database;
  maps: AppMaps;
  worktrees: SectionWorktrees;
}

/** Which bot works on which place of an app. `project` is the real path of its folder. */
export class SectionAssignments {
  readonly #parts: AssignmentParts;
  #tell = (_project: string) => {};

  constructor(parts: AssignmentParts) {
    this.#parts = parts;
  }

  onChange(tell: (project: string) => void): void {
    this.#tell = tell;
  }

  /** The newest first. */
  list(project: string): AtlasSectionAssignment[] {
    const rows = this.#parts.database.all("SELECT record FROM section_assignments WHERE project = ? ORDER BY created_at DESC", [project]);
    const worktrees = this.#parts.worktrees.list(project);
    return (rows as { record: string }[]).map(({ record }) => {
      const { worktreeBranch: _, ...assignment } = JSON.parse(record) as AtlasSectionAssignment;
      // It may have been merged since, or made.
      const own = worktrees.find(({ status, sectionId }) => status === "active" && sectionId === assignment.sectionId);
      return { ...assignment, worktreeEnabled: own !== undefined, ...(own && { worktreeBranch: own.branchName }) };
    });
  }

  /** A section has one bot: it goes from the one that had it to the new one. */
  async assign(project: string, { botId, botName, section }: Drop): Promise<Assigned> {
    const { index } = await this.#parts.maps.read(project);
    // A drop may come from any page: what it says of the section beside its id plays no part.
    const { id: sectionId, title: sectionTitle, route } = findPlace(index, section.sectionId);
    const others = this.list(project).filter((assignment) => assignment.sectionId !== sectionId);
    const known = this.#parts.worktrees.list(project).find((worktree) => worktree.status === "active" && worktree.sectionId === sectionId);
    const needsOwn = !known && others.some((other) => other.botId !== botId && !isFinished(index, other.sectionId));
    const made = needsOwn ? await this.#provideWorktree(project, { botId, botName, sectionId, sectionRoute: route }) : null;
    const worktreeBranch = made?.branchName ?? known?.branchName;

    const assignment: AtlasSectionAssignment = {
      id: createId("assign"), botId, botName, sectionId, sectionTitle, route, worktreeEnabled: Boolean(worktreeBranch), ...(worktreeBranch && { worktreeBranch }),
    };
    this.#parts.database.run("DELETE FROM section_assignments WHERE project = ? AND section_id = ?", [project, sectionId]);
    this.#parts.database.run(
      "INSERT INTO section_assignments (id, project, bot_id, section_id, record, created_at) VALUES (?, ?, ?, ?, ?, ?)",
      [assignment.id, project, botId, sectionId, JSON.stringify(assignment), Date.now()],
    );
    this.#tell(project);
    return { parallelWorktreeTriggered: Boolean(made?.branchName), assignment, ...(made?.problem && { worktreeProblem: made.problem }) };
  }

  remove(project: string, id: string): void {
    this.#parts.database.run("DELETE FROM section_assignments WHERE project = ? AND id = ?", [project, id]);
    this.#tell(project);
  }

  /** A bot that is gone works on nothing any more. */
  removeBot(botId: string): void {
    const rows = this.#parts.database.all("SELECT DISTINCT project FROM section_assignments WHERE bot_id = ?", [botId]);
    this.#parts.database.run("DELETE FROM section_assignments WHERE bot_id = ?", [botId]);
    for (const { project } of rows) this.#tell(String(project));
  }

  /** Without one the bot works in the project's own folder, as it would alone. */
  async #provideWorktree(project: string, place: { botId: string; botName: string; sectionId: string; sectionRoute: string }) {
    try {
      const { branchName } = await this.#parts.worktrees.provide(project, { ...place, gpuTarget: "" });
      return { branchName, problem: "" };
    } catch (error) {
      return { branchName: "", problem: reasonOf(error) };
    }
  }
}

/** Also one that the map doesn't have any more. */
function isFinished({ sections }: AtlasIndex, id: string): boolean {
  const section = sections.find((some) => some.id === id || some.subsections.some((part) => part.id === id));
  return !section || (section.status === "built" && section.progressPct >= 100);
}
