import { shownProject } from "#projects/chats/project-on-screen.ts";
import { codingProgramsFor } from "#projects/coder/coding-programs.ts";
import { listPlatforms, platformOf, type DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { dockState } from "./dock-state.ts";

/** The coding program that the dock was asked for, else one that is there for the project on screen, else any that is there. */
export function useShownProgram(): DirectPlatform | undefined {
  const wanted = useServiceState(dockState, ({ platformId }) => platformId.replace(/^platform:/, ""));
  const folder = useServiceState(shownProject)?.path ?? "";
  const programs = useBrowserAgent(({ bridgePrograms }) => bridgePrograms);
  const asked = programs.find(({ platform }) => platform === wanted);
  return asked ? platformOf(asked) : listPlatforms([...codingProgramsFor(programs, folder), ...programs])[0];
}
