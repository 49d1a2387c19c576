import { Check } from "lucide-react";
import { localModelHost } from "#models/local/local-model-host.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { answerWith } from "../../docks/settings/providers/provider-changes.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { modelChoices } from "../composer/menus/model-choices.ts";

/** Every model that could answer at this moment; one click takes it. */
export function ReadyModels({ onChosen }: { onChosen: () => void }) {
  const settings = useServiceState(currentSettings);
  const installed = useServiceState(localModelHost, (host) => (host.ollamaOnline ? host.installedOllamaModels : []));
  const { cloud, local } = modelChoices(settings, installed);
  const choices = [...cloud, ...local];
  if (choices.length === 0) return null;
  return (
    <ul aria-label="Models that are ready" className="-mx-2 flex max-h-64 flex-col overflow-y-auto">
      {choices.map(({ provider, model, isActive }) => (
        <li key={`${provider} ${model}`}>
          <button
            type="button"
            aria-pressed={isActive}
            className="flex min-h-row w-full items-center gap-2 rounded-control px-2 text-left -outline-offset-2 hover:bg-strong/8"
            onClick={() => {
              void answerWith(provider, model);
              onChosen();
            }}
          >
            <span className="shrink-0 font-medium">{ProviderCatalog[provider].name}</span>
            <span className="min-w-0 flex-1 truncate text-soft">{model}</span>
            {isActive && <Check aria-hidden className="text-accent" />}
          </button>
        </li>
      ))}
    </ul>
  );
}
