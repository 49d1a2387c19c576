import { listPlatforms, platformOf, type DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { dockState } from "./dock-state.ts";

/** The coding program that the dock was asked for, else the first that is there. */
export function useShownProgram(): DirectPlatform | undefined {
  const wanted = useServiceState(dockState, ({ platformId }) => platformId.replace(/^platform:/, ""));
  const programs = useBrowserAgent(({ bridgePrograms }) => bridgePrograms);
  const asked = programs.find(({ platform }) => platform === wanted);
  return asked ? platformOf(asked) : listPlatforms(programs)[0];
}
