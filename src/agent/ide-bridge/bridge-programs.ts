import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { isSameFolder, projectForTask } from "./bridge-state.ts";

/** It reads this bridge, and does no tasks. */
const anotherStudio = "daravor";

type Bridge = Pick<DockedBrowserAgent, "bridgePrograms" | "remoteBridgeUrl" | "projectInfo">;

/** Whether anybody would get a task. */
export function hasCodingProgram({ bridgePrograms, remoteBridgeUrl }: Pick<Bridge, "bridgePrograms" | "remoteBridgeUrl">): boolean {
  return bridgePrograms.some(isCodingProgram) || remoteBridgeUrl !== "";
}

/** Who gets a task for the project at work, and whether it is there to begin at once. */
export function programForTask(agent: Bridge): { name: string; isThere: boolean; platform: string } {
  if (agent.remoteBridgeUrl) return { name: "the other studio's coding program", isThere: true, platform: "" };
  const program = findProgram(agent.bridgePrograms, projectForTask(agent)?.path ?? "");
  return { name: program?.label ?? "a coding program", isThere: program?.isConnected ?? false, platform: program?.platform ?? "" };
}

function isCodingProgram({ platform }: BridgeProgram): boolean {
  return platform !== anotherStudio;
}

/** One that has the project open, else one that may still open it; those that are there first. */
function findProgram(programs: readonly BridgeProgram[], folder: string): BridgeProgram | undefined {
  const isFor = ({ projectPath }: BridgeProgram) => isSameFolder(projectPath, folder);
  const isFree = ({ projectPath }: BridgeProgram) => projectPath === "";
  const byPresence = programs.filter(isCodingProgram).sort((one, other) => Number(other.isConnected) - Number(one.isConnected));
  return byPresence.find(isFor) ?? byPresence.find(isFree);
}
