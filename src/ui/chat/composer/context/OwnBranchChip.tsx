import { GitBranch } from "lucide-react";
import { projectHub } from "#projects/hub/project-hub.ts";
import { cardAtHand } from "#workbench/card-context/card-at-hand.ts";
import { cardContext, setActiveVisualCard } from "#workbench/card-context/card-context-store.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { ComposerChip } from "../ComposerChip.tsx";
import { focusComposer } from "../focus-composer.ts";

/**
 * The part of his app that the owner chose last has a folder of its own. All that he asks for here is done there, though he may have
 * chosen it days ago: he would look for the change in vain.
 */
export function OwnBranchChip() {
  useServiceState(projectHub);
  const part = useServiceState(cardContext, () => cardAtHand());
  if (!part?.activeWorktreePath) return null;

  function leave() {
    // Without a name, it is the app as a whole.
    setActiveVisualCard({ scopeLockEnabled: false });
    focusComposer();
  }

  return (
    <div className="px-2 pt-2">
      <ComposerChip
        tone="running"
        icon={GitBranch}
        description={`What you ask for is done in the branch ${part.activeWorktreeBranch ?? ""}. Your app gets it once you merge that.`}
        removeLabel="Work in the whole app"
        onRemove={leave}
      >
        {`${part.title}, in its own branch`}
      </ComposerChip>
    </div>
  );
}
