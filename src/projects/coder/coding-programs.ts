import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import { isSameFolder } from "../hub/project-names.ts";

/** It reads this bridge, and does no tasks. */
const anotherStudio = "daravor";

export function isCodingProgram({ platform }: Pick<BridgeProgram, "platform">): boolean {
  return platform !== anotherStudio;
}

export function hasOpen({ projectPath, openFolders = [] }: Pick<BridgeProgram, "projectPath" | "openFolders">, folder: string): boolean {
  return [projectPath, ...openFolders].some((open) => isSameFolder(open, folder));
}

/** Who may get what is for a project: those that have it open, then those that may still open it, and of both those that are there first. */
export function codingProgramsFor(programs: readonly BridgeProgram[], folder: string): BridgeProgram[] {
  const isFor = (program: BridgeProgram) => hasOpen(program, folder);
  const isFree = (program: BridgeProgram) => program.projectPath === "" && !isFor(program);
  const byPresence = programs.filter(isCodingProgram).sort((one, other) => Number(other.isConnected) - Number(one.isConnected));
  return [...byPresence.filter(isFor), ...byPresence.filter(isFree)];
}

export function findCodingProgram(programs: readonly BridgeProgram[], folder: string): BridgeProgram | undefined {
  return codingProgramsFor(programs, folder)[0];
}
