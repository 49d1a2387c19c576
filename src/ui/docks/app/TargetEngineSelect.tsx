import { shownProject } from "#projects/chats/project-on-screen.ts";
import { canTakeTasks, visualTargetEngines } from "#workbench/visual-task/target-engines.ts";
import { visualTaskDispatcher } from "#workbench/visual-task/visual-task-dispatcher.ts";
import { Select } from "../../kit/fields/Select.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** Who builds what the owner picks out on the workbench: the chat, or a coding program, where one is there. */
export function TargetEngineSelect() {
  const programs = useBrowserAgent(({ bridgePrograms }) => bridgePrograms);
  const folder = useServiceState(shownProject, (project) => project?.path);
  const chosen = useServiceState(visualTaskDispatcher, ({ activeEngine }) => activeEngine);
  const engines = visualTargetEngines.filter(({ id, mode }) => mode === "native_chat" || canTakeTasks({ id }, programs, folder));
  if (engines.length < 2) return null;
  return (
    <Select
      label="Who builds it"
      options={engines.map(({ id, label }) => ({ value: id, label }))}
      // What has gone meanwhile, the chat stands in for.
      value={engines.find(({ id }) => id === chosen)?.id ?? engines[0]?.id ?? null}
      onChange={(id) => visualTaskDispatcher.setActiveEngine(id)}
    />
  );
}
