/*
 * Draws a removable chip while a program or a chosen helper gets the messages, and nothing
 * otherwise. It reads both services, and the program's name wins when both are set. Removing goes
 * through sendTo(null), which clears the program and the target together, so one click ends
 * either.
 */
import { Send } from "lucide-react";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { ComposerChip } from "../ComposerChip.tsx";
import { focusComposer } from "../focus-composer.ts";
import { composerRouteTarget, routeTargets, sendTo } from "../sending/route-target.ts";

/** Says to whom the messages go, as long as the owner wants it so. */
export function RouteTargetChip() {
  const chosen = useServiceState(composerRouteTarget);
  const program = useServiceState(directPlatformRelay)?.name;
  // The row for null is left out, so without a choice this is undefined; "coder" gives "To the
  // coder".
  const helper = routeTargets.find(({ target }) => target !== null && target === chosen)?.label.toLowerCase();
  if (!program && !helper) return null;

  function remove() {
    sendTo(null);
    focusComposer();
  }

  return (
    <div className="px-2 pt-2">
      <ComposerChip tone="neutral" icon={Send} removeLabel="Send to whoever fits best" onRemove={remove}>
        {program ? `To ${program}` : `To the ${helper}`}
      </ComposerChip>
    </div>
  );
}
