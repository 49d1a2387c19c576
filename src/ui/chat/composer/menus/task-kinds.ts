/*
 * Builds the rows of a task menu for one chat: first the automatic one, then one for each key of
 * taskKindLabels. The owner's choice and the recognised kind are read separately; picking a row
 * writes the choice, which comes back through useServiceState as the new check mark.
 */
import { intentOverrides, sessionIntents, setIntentOverride, taskKindLabels } from "#conversation/intent/session-intent.ts";
import type { TaskIntentKind } from "#conversation/intent/task-intent.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { focusComposer } from "../focus-composer.ts";

const kinds = Object.keys(taskKindLabels) as TaskIntentKind[];

/** For a menu: what the studio takes the chat's task for, and what else it can be. */
export function useTaskKinds(sessionId: string): { label: string; isChecked: boolean; onSelect: () => void }[] {
  const chosen = useServiceState(intentOverrides, (all) => all.get(sessionId));
  const seen = useServiceState(sessionIntents, (all) => all.get(sessionId)?.kind);
  // Without a kind it is the automatic row: checked while nothing is chosen, and picking it sets
  // the override to undefined.
  const entryOf = (label: string, kind?: TaskIntentKind) => ({
    label,
    isChecked: chosen === kind,
    onSelect: () => {
      setIntentOverride(kind, sessionId);
      focusComposer();
    },
  });
  const automatic = seen && !chosen ? `As it looks: ${taskKindLabels[seen]}` : "As it looks";
  return [entryOf(automatic), ...kinds.map((kind) => entryOf(taskKindLabels[kind], kind))];
}
