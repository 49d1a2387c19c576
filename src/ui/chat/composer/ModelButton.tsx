/*
 * Shows the active model's name as a button whose click calls the function from
 * ModelChoiceContext. The name follows the settings; without a model to name, nothing is drawn.
 */
import { useContext } from "react";
import { currentSettings } from "#settings/settings-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Tooltip } from "../../kit/overlays/Tooltip.tsx";
import { ModelChoiceContext } from "../start/model-choice-context.ts";
import { needsProviderKey } from "../start/needs-provider-key.ts";

/** Says which model answers, and lets the owner take another. */
export function ModelButton() {
  // While a provider key is needed, null stands in for the model, so the button stays away even if
  // the settings name one.
  const model = useServiceState(currentSettings, (settings) => (needsProviderKey(settings) ? null : settings.activeModel));
  const chooseModel = useContext(ModelChoiceContext);
  if (!model) return null;
  return (
    <Tooltip text="Choose model">
      <Button kind="quiet" className="min-w-0 shrink! text-label" onClick={chooseModel}>
        <span className="truncate">{model}</span>
      </Button>
    </Tooltip>
  );
}
