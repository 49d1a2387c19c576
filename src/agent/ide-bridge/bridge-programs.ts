import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import { meantByName } from "#common/text/meant-by-name.ts";
import { codingProgramsFor, isCodingProgram } from "#projects/coder/coding-programs.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { lastOrder, lastToAnswer } from "./bridge-messages.ts";
import { projectForTask } from "./bridge-state.ts";

type Bridge = Pick<DockedBrowserAgent, "bridgePrograms" | "bridgeMessages" | "remoteBridgeUrl" | "projectInfo">;

export const noCodingProgram = "No coding program is connected. The owner connects one in the dock's tab “Coding”.";

/** Whether anybody would get a task. */
export function hasCodingProgram({ bridgePrograms, remoteBridgeUrl }: Pick<Bridge, "bridgePrograms" | "remoteBridgeUrl">): boolean {
  return bridgePrograms.some(isCodingProgram) || remoteBridgeUrl !== "";
}

interface ProgramInWords {
  name: string;
  isThere: boolean;
  platform: string;
  /** As the message names it, where nobody else may fetch it: "" for whoever comes first. */
  targetPlatform: string;
}

/** Who gets a task for a project, and whether it is there to begin at once. Of several that are there, it is the one that has answered last. */
export function programForTask(agent: Bridge, folder = projectForTask(agent)?.path ?? ""): ProgramInWords {
  if (agent.remoteBridgeUrl) return { name: "the other studio's coding program", isThere: true, platform: "", targetPlatform: "" };
  const programs = programsOfProject(agent, folder);
  const there = programs.filter(({ isConnected }) => isConnected);
  const last = there.length > 1 ? lastToAnswer(agent.bridgeMessages, folder) : "";
  const known = there.find(({ platform }) => platform === last);
  return inWords(known ?? programs[0], known !== undefined);
}

/** The one that the owner wants to do it; a text says that none is called so, or several. */
export function programNamed(agent: Bridge, named: string): ProgramInWords | string {
  const programs = programsOfProject(agent, projectForTask(agent)?.path ?? "").map((program) => ({ name: program.label, program }));
  const meant = meantByName(programs, named.replaceAll("_", " "));
  const [only] = meant;
  const listed = (some: typeof programs) => some.map(({ name }) => name).join(", ");
  if (meant.length > 1) return `⚠️ Nobody has got it: "${named}" can be any of ${listed(meant)}.`;
  if (only) return inWords(only.program, true);
  // Prompts call whichever it is so.
  if (/^zerudoravoz$/i.test(named) || agent.remoteBridgeUrl) return programForTask(agent);
  return `⚠️ Nobody has got it: "${named}" isn't connected for this project${programs.length > 0 ? `, only ${listed(programs)}` : ""}.`;
}

/** Who has the turn to write in the project; null while the studio has. */
export function programAtWork(agent: Bridge, project = projectForTask(agent)): ProgramInWords | null {
  const { activeTurnOwner, activeDirectiveId, ownersWords } = project?.workspaceState.turnBaton ?? {};
  if (activeTurnOwner !== "CODING_AGENT") return null;
  const folder = project?.path ?? "";
  // The owner may write to any of his programs.
  const task = ownersWords === undefined ? lastOrder(agent.bridgeMessages, folder) : agent.bridgeMessages.find(({ id }) => id === activeDirectiveId);
  const program = programsOfProject(agent, folder).find(({ platform }) => platform === task?.targetPlatform);
  return program ? inWords(program, true) : programForTask(agent, folder);
}

/** Several copies of one program count as one. */
export function programsOfProject({ bridgePrograms }: Pick<Bridge, "bridgePrograms">, folder: string): BridgeProgram[] {
  const programs = codingProgramsFor(bridgePrograms, folder);
  return programs.filter(({ platform }, index) => programs.findIndex((other) => other.platform === platform) === index);
}

function inWords(program: BridgeProgram | undefined, isOnlyOne: boolean): ProgramInWords {
  const platform = program?.platform ?? "";
  return { name: program?.label ?? "a coding program", isThere: program?.isConnected ?? false, platform, targetPlatform: isOnlyOne ? platform : "" };
}
