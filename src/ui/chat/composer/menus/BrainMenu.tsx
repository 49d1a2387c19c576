import { ChevronDown } from "lucide-react";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { openSettings } from "../../../docks/settings/settings-view.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import type { MenuEntry } from "../../../kit/overlays/menu-entries.tsx";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { needsProviderKey } from "../../start/needs-provider-key.ts";
import { focusComposer } from "../focus-composer.ts";
import { takeModel, useModelChoices, type ModelChoice } from "./model-choices.ts";

/** Says which model answers, and lets the owner take another. */
export function BrainMenu() {
  const model = useServiceState(currentSettings, (settings) => (needsProviderKey(settings) ? null : settings.activeModel));
  const { cloud, local } = useModelChoices();
  const isPhone = isPairedPhone();
  return (
    <Menu
      trigger={
        <Button kind="quiet" aria-label={model ? `Model: ${model}` : undefined} className="min-w-0 shrink! text-label">
          {/* Without the maker that some names begin with. */}
          <span className="truncate">{model?.split("/").at(-1) ?? "No model"}</span>
          <ChevronDown aria-hidden className="-mr-1 size-3.5!" />
        </Button>
      }
      entries={[
        ...listOf("Models", cloud),
        ...listOf(isPhone ? "On your computer" : "On this computer", local),
        // A phone's settings have no place for them.
        ...(isPhone ? [] : [{ label: "More models and keys…", onSelect: () => openSettings("models") }]),
      ]}
    />
  );
}

function listOf(heading: string, choices: readonly ModelChoice[]): MenuEntry[] {
  if (choices.length === 0) return [];
  const entries = choices.map((choice) => {
    return { label: choice.label, isChecked: choice.isActive, onSelect: () => take(choice) };
  });
  return [{ heading }, ...entries];
}

function take(choice: ModelChoice): void {
  void takeModel(choice);
  focusComposer();
}
