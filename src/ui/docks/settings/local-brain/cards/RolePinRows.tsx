/*
 * Renders one row for each kind of work, with a choice of model and, where needed, a download
 * button. The models now pinned are worked out for all rows first, since a row must know what the
 * rows above it show. A choice is written with pinModelToRole, and the new value comes back
 * through the profile.
 */
import { localModelCatalogue } from "#models/local/local-model-catalogue.ts";
import { Button } from "../../../../kit/controls/Button.tsx";
import { Field } from "../../../../kit/fields/Field.tsx";
import { Select } from "../../../../kit/fields/Select.tsx";
import { Tooltip } from "../../../../kit/overlays/Tooltip.tsx";
import { pinModelToRole, runOneClickModelSetup } from "../local-brain-actions.ts";
import { isSameModel, useLocalBrain } from "../use-local-brain.ts";
import { rolePinEntries } from "./card-tables.ts";

/** Which local model does which kind of work. */
export function RolePinRows() {
  const { profile, serverModels, setup, isInstalled, isOfferedAbove } = useLocalBrain();
  const { installedOllamaModels, rolePins } = profile;
  // Names may occur in more than one of these lists. They are made unique further down, where the
  // first place counts, so installed models stay on top.
  const known = [...installedOllamaModels, ...serverModels, ...localModelCatalogue.map(({ id }) => id)];

  // An empty pin takes the fallback too. With no pins at all, the first two rows both show
  // "gemma4:e4b-it-qat". For the second, indexOf gives 0, which is below its row number 1, so only
  // the first row offers the download.
  const pinned = rolePinEntries.map(({ key, fallback }) => rolePins[key] || fallback);

  return rolePinEntries.map(({ key, label, hint }, row) => {
    const current = pinned[row] ?? "";
    // One model often does several kinds of work.
    const isOffered = isOfferedAbove(current) || pinned.indexOf(current) < row;
    // The current model is added last so that the select has an option for its value, even when
    // the pinned name is in none of the lists. The Set removes exact duplicates only; the mark for
    // installed models uses the looser isSameModel.
    const options = [...new Set([...known, current])].map((name) => ({
      value: name,
      label: installedOllamaModels.some((installed) => isSameModel(installed, name)) ? `✓ ${name} (Installed)` : name,
    }));
    return (
      <div key={key} className="flex items-end gap-2">
        <div className="min-w-0 flex-1">
          <Field label={label} hint={hint}>
            <Select options={options} value={current} onChange={(model) => pinModelToRole(key, label, model)} />
          </Field>
        </div>
        {!isInstalled(current) && !isOffered && (
          <Tooltip text={`Download ${current} via Ollama`}>
            <Button disabled={setup !== null} onClick={() => void runOneClickModelSetup(current, undefined, false)}>
              ⬇️ Pull
            </Button>
          </Tooltip>
        )}
      </div>
    );
  });
}
