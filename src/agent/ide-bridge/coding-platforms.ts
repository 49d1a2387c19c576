import { findCodingProgram } from "#projects/coder/coding-programs.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { currentSettings } from "#settings/settings-store.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";

/**
 * Each project names the program that gets its tasks: the connected one, else the one that the owner said he writes code in.
 * `isKnown`: the host has told which are connected. Gives back what ends that.
 */
export function followCodingPlatforms(agent: DockedBrowserAgent, isKnown: () => boolean): () => void {
  let seen: unknown[] = [];
  const follow = () => {
    const { projects } = projectHub.getState();
    const { preferredIde } = currentSettings.getState();
    const now = [agent.bridgePrograms, projects, preferredIde];
    if (!isKnown() || now.every((part, index) => part === seen[index])) return;
    seen = now;
    for (const { id, path, workspaceState } of projects) {
      const codingPlatform = findCodingProgram(agent.bridgePrograms, path)?.platform ?? (preferredIde || workspaceState.codingPlatform);
      if (codingPlatform !== workspaceState.codingPlatform) void projectHub.setCodingWay(id, { codingPlatform });
    }
  };
  const stops = [agent.subscribe(follow), projectHub.subscribe(follow), currentSettings.subscribe(follow)];
  follow();
  return () => stops.forEach((stop) => stop());
}
