/*
 * Lists the models from useModelChoices, cloud ones before local ones, and takes the one that is
 * clicked. The active one is marked both by aria-pressed and by a check.
 */
import { Check } from "lucide-react";
import type { ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { takeModel, useModelChoices } from "../composer/menus/model-choices.ts";

interface ReadyModelsProps {
  /** The provider whose key is on trial. */
  except: ProviderId | null;
  onChosen: () => void;
}

/** Every model that could answer at this moment; one click takes it. */
export function ReadyModels({ except, onChosen }: ReadyModelsProps) {
  const { cloud, local } = useModelChoices();
  // Leaves out all models of the provider on trial; with null, none is dropped.
  const choices = [...cloud, ...local].filter(({ provider }) => provider !== except);
  // Without choices there is no list at all, so the dialog starts with the key form.
  if (choices.length === 0) return null;
  return (
    <ul aria-label="Models that are ready" className="-mx-2 flex max-h-64 flex-col overflow-y-auto">
      {choices.map((choice) => (
        <li key={`${choice.provider} ${choice.model}`}>
          <button
            type="button"
            aria-pressed={choice.isActive}
            className="flex min-h-row w-full items-center gap-2 rounded-control px-2 text-left -outline-offset-2 hover:bg-strong/8"
            onClick={() => {
              // Not awaited: onChosen runs right after the call, so the dialog can close before
              // the change is complete.
              void takeModel(choice);
              onChosen();
            }}
          >
            <span className="shrink-0 font-medium">{ProviderCatalog[choice.provider].name}</span>
            <span className="min-w-0 flex-1 truncate text-soft">{choice.model}</span>
            {choice.isActive && <Check aria-hidden className="text-accent" />}
          </button>
        </li>
      ))}
    </ul>
  );
}
