/*
 * Shows a seat card for each local target, or a way to the local model settings when there are
 * none. The words on a card depend on the target and on the model that the local host reports as
 * active, so they follow when that model changes.
 */
import { localModelHost } from "#models/local/local-model-host.ts";
import type { CouncilTarget } from "#plans/council/council-types.ts";
import { openSettings } from "../../../docks/settings/settings-view.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { SeatCard } from "./SeatCard.tsx";

/** The models that are installed on this computer. */
export function LocalSeats({ targets }: { targets: readonly CouncilTarget[] }) {
  const loadedModel = useServiceState(localModelHost, ({ activeOllamaModel }) => activeOllamaModel);

  if (targets.length === 0) {
    return (
      <div className="flex items-center gap-3">
        <p className="flex-1 text-soft">A model on this computer reviews for free, and nothing leaves it.</p>
        <Button size="small" onClick={() => openSettings("local_brain")}>
          Set up a local model
        </Button>
      </div>
    );
  }
  return (
    <ul aria-label="On this computer" className="flex flex-col gap-2">
      {targets.map((target) => (
        <SeatCard key={target.id} target={target} kind="Local Ollama" {...wordsFor(target, loadedModel)} />
      ))}
    </ul>
  );
}

/**
 * The order of the cases matters: a target that unloads after its review keeps those words even if
 * it is the loaded model.
 */
function wordsFor({ modelId, unloadAfterReview, contextWindowTokens = 16_384 }: CouncilTarget, loadedModel: string | null) {
  if (unloadAfterReview) {
    return { badge: "Sparse MoE · Wake On-Demand · $0", note: "0 MB Idle VRAM · Auto-Unloads Immediately After Review" };
  }
  if (modelId === loadedModel) return { badge: "Resident · $0", note: "Primary Resident Model · Fast Warm Start" };
  // Without a stated context window the default gives 16384 / 1024, shown as "16K"; 40,000 tokens
  // would show as "39K".
  return { badge: "Fast Local · $0", note: `Context Budget: ${Math.round(contextWindowTokens / 1024)}K · Fits PC` };
}
