import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import { findCodingProgram, isCodingProgram } from "#projects/coder/coding-programs.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { projectForTask } from "./bridge-state.ts";

type Bridge = Pick<DockedBrowserAgent, "bridgePrograms" | "remoteBridgeUrl" | "projectInfo">;

export const noCodingProgram = "No coding program is connected. The owner connects one in the dock's tab “Coding”.";

/** Whether anybody would get a task. */
export function hasCodingProgram({ bridgePrograms, remoteBridgeUrl }: Pick<Bridge, "bridgePrograms" | "remoteBridgeUrl">): boolean {
  return bridgePrograms.some(isCodingProgram) || remoteBridgeUrl !== "";
}

interface ProgramInWords {
  name: string;
  isThere: boolean;
  platform: string;
}

/** Who gets a task for a project, and whether it is there to begin at once. */
export function programForTask(agent: Bridge, folder = projectForTask(agent)?.path ?? ""): ProgramInWords {
  if (agent.remoteBridgeUrl) return { name: "the other studio's coding program", isThere: true, platform: "" };
  return inWords(findCodingProgram(agent.bridgePrograms, folder));
}

/** Who has the turn to write in the project; null while the studio has. */
export function programAtWork(agent: Bridge & Pick<DockedBrowserAgent, "bridgeMessages">, project = projectForTask(agent)): ProgramInWords | null {
  const { activeTurnOwner, activeDirectiveId, ownersWords } = project?.workspaceState.turnBaton ?? {};
  if (activeTurnOwner !== "CODING_AGENT") return null;
  // The owner may write to any of his programs.
  const writtenTo = ownersWords === undefined ? undefined : agent.bridgeMessages.find(({ id }) => id === activeDirectiveId)?.targetPlatform;
  const program = writtenTo && findCodingProgram(agent.bridgePrograms.filter(({ platform }) => platform === writtenTo), project?.path ?? "");
  return program ? inWords(program) : programForTask(agent, project?.path);
}

function inWords(program: BridgeProgram | undefined): ProgramInWords {
  return { name: program?.label ?? "a coding program", isThere: program?.isConnected ?? false, platform: program?.platform ?? "" };
}
