import { Target } from "lucide-react";
import { intentOverrides, setIntentOverride, taskKindLabels } from "#conversation/intent/session-intent.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { ComposerChip } from "../ComposerChip.tsx";
import { focusComposer } from "../focus-composer.ts";

/** What the owner has said that the chat is about. It holds until he takes it back. */
export function TaskKindChip({ sessionId }: { sessionId: string }) {
  const chosen = useServiceState(intentOverrides, (all) => all.get(sessionId));
  if (!chosen) return null;

  function remove() {
    setIntentOverride(undefined, sessionId);
    focusComposer();
  }

  return (
    <div className="px-2 pt-2">
      <ComposerChip tone="neutral" icon={Target} removeLabel="Take it for what it looks like" onRemove={remove}>
        {`Task: ${taskKindLabels[chosen]}`}
      </ComposerChip>
    </div>
  );
}
