/*
 * Lists the models that are on this computer or offered by its model server, marks the one that
 * answers chats, and lets the owner switch to another or delete one. Only models in Ollama's own
 * list get a delete button; those known from the server alone can just be used. Deleting goes
 * through a question, which warns if the model is the one in use.
 */
import { Trash2 } from "lucide-react";
import { useState } from "react";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { ConfirmDialog } from "../../../kit/overlays/ConfirmDialog.tsx";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { SettingsSection } from "../SettingsSection.tsx";
import { diskSizeOf, inGb } from "./disk-size.ts";
import { deleteLocalModel, setActiveLocalBrain } from "./local-brain-actions.ts";
import { isSameModel, useLocalBrain } from "./use-local-brain.ts";

export function InstalledModels() {
  const { profile, serverModels, chatModel } = useLocalBrain();
  // The model that the question is about; null keeps the dialog closed.
  const [doomed, setDoomed] = useState<string | null>(null);
  const { installedOllamaModels: installed, installedModelBytes } = profile;
  // A model can stand in both lists, and the name serves as React's key, so it may come only once.
  // Installed a, b and server b, c give a, b, c.
  const models = [...new Set([...installed, ...serverModels])];
  // Leaves out the whole section, heading included, but only after the hooks have run.
  if (models.length === 0) return null;
  // A size can be missing; the default 0 keeps the sum from turning into `NaN`. A sum of 0 hides
  // the figure in the heading.
  const bytes = Object.values(installedModelBytes).reduce<number>((sum, size = 0) => sum + size, 0);

  return (
    <SettingsSection title="Installed models" aside={bytes > 0 && <span className="text-soft">{inGb(bytes)} on disk</span>}>
      <ul className="flex max-h-80 flex-col divide-y divide-line overflow-y-auto">
        {models.map((model) => {
          // Compared with `isSameModel`, as in the warning before deleting, so that the mark and
          // the warning agree.
          const isInUse = isSameModel(model, chatModel);
          return (
            <li key={model} className="flex min-h-10 items-center gap-2 py-1">
              <span title={model} className="min-w-0 flex-1 truncate font-mono text-code">
                {model}
              </span>
              <span className="text-soft tabular-nums">{diskSizeOf(model, profile)}</span>
              {isInUse ? (
                <Pill tone="done">✓ Active</Pill>
              ) : (
                <Button size="small" aria-label={`Use ${model}`} onClick={() => void setActiveLocalBrain(model)}>
                  Use
                </Button>
              )}
              {installed.includes(model) && (
                <IconButton size="small" icon={Trash2} label={`Delete ${model}`} onClick={() => setDoomed(model)} />
              )}
            </li>
          );
        })}
      </ul>
      <ConfirmDialog
        isOpen={doomed !== null}
        onClose={() => setDoomed(null)}
        title="Delete this model?"
        text={`Delete "${doomed}" from your SSD to free disk space?${
          doomed && isSameModel(doomed, chatModel) ? " It answers your chats: choose another model for them afterwards." : ""
        }`}
        confirmLabel="Delete"
        isDangerous
        onConfirm={() => doomed && void deleteLocalModel(doomed)}
      />
    </SettingsSection>
  );
}
