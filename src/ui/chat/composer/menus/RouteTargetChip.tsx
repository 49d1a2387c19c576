import { Send } from "lucide-react";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { ComposerChip } from "../ComposerChip.tsx";
import { focusComposer } from "../focus-composer.ts";
import { composerRouteTarget, routeTargets } from "../sending/route-target.ts";

/** Says to whom the messages go, as long as the owner wants it so. */
export function RouteTargetChip() {
  const chosen = useServiceState(composerRouteTarget);
  const name = routeTargets.find(({ target }) => target === chosen)?.label.toLowerCase();
  if (!chosen || !name) return null;

  function remove() {
    composerRouteTarget.update(null);
    focusComposer();
  }

  return (
    <div className="px-2 pt-2">
      <ComposerChip tone="neutral" icon={Send} removeLabel="Send to whoever fits best" onRemove={remove}>
        {`To the ${name}`}
      </ComposerChip>
    </div>
  );
}
