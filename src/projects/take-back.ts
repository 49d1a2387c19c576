import type { StudioChange, TurnedChange } from "#common/operations/checkpoint-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { describeFilesThatStay } from "#common/projects/files-that-stay.ts";
import { someNames } from "#common/text/some-names.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "./hub/project-hub.ts";
import type { ProjectRecord } from "./hub/project-records.ts";

const mostNamed = 5;

/** With the folder that it belongs to: sections of an app may have one of their own. */
export interface ProjectChange extends StudioChange {
  cwd: string;
}

/** What was changed for the owner in a project, and in the folders of its sections, the newest first. */
export async function listChanges({ id = "", path: ownPath }: Partial<Pick<ProjectRecord, "id">> & Pick<ProjectRecord, "path">): Promise<ProjectChange[]> {
  const { changeList: list, listSectionWorktrees } = getShellBridge() ?? {};
  const path = (id && projectHub.findProject(id)?.path) || ownPath;
  if (!list || !path) return [];
  const listed = await listSectionWorktrees?.({ cwd: path }).catch(asFailure);
  const sections = listed?.ok ? listed.worktrees.filter(({ status }) => status === "active") : [];
  const found = await Promise.all([path, ...sections.map((section) => section.path)].map(async (cwd) => {
    const answer = await list({ cwd }).catch(asFailure);
    return answer.ok ? answer.changes.map((change) => ({ ...change, cwd })) : [];
  }));
  return found.flat().toSorted((one, other) => other.at - one.at);
}

/** The one that "take that back" means in a chat, or "bring it back". What no chat has asked for, such as a merge, may be meant in any. */
export function lastChangeFor(chat: string, changes: readonly ProjectChange[], isTakenBack = false): ProjectChange | undefined {
  return changes.find((change) => change.isTakenBack === isTakenBack && (!change.chat || change.chat === chat));
}

/** Takes a change back, or brings it back. */
export async function turnBackChange({ cwd, request }: Pick<ProjectChange, "cwd" | "request">): Promise<Outcome<TurnedChange>> {
  const turned = await getShellBridge()?.changeTurnBack?.({ cwd, request }).catch(asFailure);
  return turned ?? { ok: false, error: "That needs the studio's program on this computer." };
}

/** All files of a project's folder were put back, its master plan too. */
export async function followRewind(cwd: string): Promise<void> {
  const project = projectHub.getState().projects.find(({ path }) => path === cwd);
  if (project) await projectHub.followMasterPlan(project.id, { isPutBack: true });
}

export interface TurnedWork extends TurnedChange {
  /** Those of the project that are open again, or done again. */
  milestones: readonly string[];
}

/** One line for the owner. `name` is what he calls the change, where that doesn't stand beside it. */
export function describeTurn({ change: { isTakenBack }, files, left, milestones }: TurnedWork, name = ""): string {
  const what = `${name && `“${name}”: `}${someNames(files, mostNamed)}`;
  const turned = files.length === 0 ? "All files stood there like that already." : `${isTakenBack ? "Took back" : "Brought back"} ${what}.`;
  const moved = milestones.map((milestone) => `“${milestone}”`);
  const steps = moved.length > 0 ? `${isTakenBack ? "Open" : "Done"} again: ${someNames(moved, mostNamed)}.` : "";
  return [turned, steps, describeFilesThatStay(left)].filter(Boolean).join(" ");
}
