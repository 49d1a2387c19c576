import { ChevronsUpDown } from "lucide-react";
import { localModelHost } from "#models/local/local-model-host.ts";
import { ollamaAddressOf } from "#models/local/ollama-server.ts";
import type { ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { SavedText } from "../SavedText.tsx";
import { chooseModel } from "./provider-changes.ts";

/** A list where it is known what the provider serves, else a field with the names that the studio knows. */
export function ModelField({ provider: { id, name, defaultModel, models, knownModels = [] } }: { provider: ProviderCatalogEntry }) {
  const { model, address } = useServiceState(currentSettings, ({ activeProvider, activeModel, providers }) => ({
    model: (activeProvider === id && activeModel) || providers[id].defaultModel || defaultModel,
    address: providers[id].baseUrl,
  }));
  const installed = useServiceState(localModelHost, ({ ollamaEndpoint, installedOllamaModels }) =>
    id === "local" && ollamaAddressOf(address) === ollamaEndpoint ? installedOllamaModels : []);
  const served = models ?? installed;

  return (
    <Field label="Model" hint={served.length > 0 ? undefined : id === "local" ? "Its name on the server." : `Choose one, or type any other name that ${name} gives.`}>
      {served.length > 0 ? (
        <Select
          options={[...new Set([...served, model])].map((value) => ({ value, label: value }))}
          value={model}
          onChange={(next) => void chooseModel(id, next)}
        />
      ) : (
        <div className="flex gap-1">
          <div className="min-w-0 flex-1">
            <SavedText value={model} onSave={(next) => void chooseModel(id, next)} placeholder={defaultModel} />
          </div>
          {knownModels.length > 0 && (
            <Menu
              align="end"
              trigger={<IconButton icon={ChevronsUpDown} label={`Models of ${name}`} />}
              entries={knownModels.map((known) => ({ label: known, isChecked: known === model, onSelect: () => void chooseModel(id, known) }))}
            />
          )}
        </div>
      )}
    </Field>
  );
}
