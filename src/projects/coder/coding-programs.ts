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

/** Who gets what is for a project: one that has it open, else one that may still open it; those that are there first. */
export function findCodingProgram(programs: readonly BridgeProgram[], folder: string): BridgeProgram | undefined {
  const isFor = (program: BridgeProgram) => hasOpen(program, folder);
  const isFree = ({ projectPath }: BridgeProgram) => projectPath === "";
  const byPresence = programs.filter(isCodingProgram).sort((one, other) => Number(other.isConnected) - Number(one.isConnected));
  return byPresence.find(isFor) ?? byPresence.find(isFree);
}
