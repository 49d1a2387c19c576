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

interface ProgramInWords {
  name: string;
  isThere: boolean;
  platform: string;
}

/** Who gets a task for the project at work, and whether it is there to begin at once. */
export function programForTask(agent: Bridge): ProgramInWords {
  if (agent.remoteBridgeUrl) return { name: "the other studio's coding program", isThere: true, platform: "" };
  return inWords(findProgram(agent.bridgePrograms, projectForTask(agent)?.path ?? ""));
}

/** Who has the turn to write in the project; null while the studio has. */
export function programAtWork(agent: Bridge & Pick<DockedBrowserAgent, "bridgeMessages">): ProgramInWords | null {
  const { activeTurnOwner, activeDirectiveId, ownersWords } = projectForTask(agent)?.workspaceState.turnBaton ?? {};
  if (activeTurnOwner !== "CODING_AGENT") return null;
  // The owner may write to any of his programs.
  const writtenTo = ownersWords === undefined ? undefined : agent.bridgeMessages.find(({ id }) => id === activeDirectiveId)?.targetPlatform;
  const program = writtenTo && findProgram(agent.bridgePrograms.filter(({ platform }) => platform === writtenTo), projectForTask(agent)?.path ?? "");
  return program ? inWords(program) : programForTask(agent);
}

function inWords(program: BridgeProgram | undefined): ProgramInWords {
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
