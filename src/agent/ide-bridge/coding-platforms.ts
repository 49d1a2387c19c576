import { findCodingProgram } from "#projects/coder/coding-programs.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { currentSettings } from "#settings/settings-store.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { followParts } from "./follow-parts.ts";

/**
 * Each project names the program that gets its tasks: the connected one, else the one that the owner said he writes code in.
 * `isKnown`: the host has told which are connected. Gives back what ends that.
 */
export function followCodingPlatforms(agent: DockedBrowserAgent, isKnown: () => boolean): () => void {
  const partsNow = () => (isKnown() ? [agent.bridgePrograms, projectHub.getState().projects, currentSettings.getState().preferredIde] as const : null);
  return followParts([agent, projectHub, currentSettings], partsNow, ([programs, projects, preferredIde]) => {
    for (const { id, path, workspaceState } of projects) {
      const codingPlatform = findCodingProgram(programs, path)?.platform ?? (preferredIde || workspaceState.codingPlatform);
      if (codingPlatform !== workspaceState.codingPlatform) void projectHub.setCodingWay(id, { codingPlatform });
    }
  });
}
