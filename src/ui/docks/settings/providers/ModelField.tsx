import { localModelHost } from "#models/local/local-model-host.ts";
import { ollamaAddressOf } from "#models/local/ollama-server.ts";
import type { ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { SavedText } from "../SavedText.tsx";
import { chooseModel } from "./provider-changes.ts";

/** A list where it is known what the provider serves, else a field. */
export function ModelField({ provider: { id, name, defaultModel, models } }: { provider: ProviderCatalogEntry }) {
  const { model, address } = useServiceState(currentSettings, ({ activeProvider, activeModel, providers }) => ({
    model: (activeProvider === id && activeModel) || providers[id].defaultModel || defaultModel,
    address: providers[id].baseUrl,
  }));
  const installed = useServiceState(localModelHost, ({ ollamaEndpoint, installedOllamaModels }) =>
    id === "local" && ollamaAddressOf(address) === ollamaEndpoint ? installedOllamaModels : []);
  const served = models ?? installed;

  return (
    <Field label="Model" hint={served.length > 0 ? undefined : id === "local" ? "Its name on the server." : `Its name at ${name}.`}>
      {served.length > 0 ? (
        <Select
          options={[...new Set([...served, model])].map((value) => ({ value, label: value }))}
          value={model}
          onChange={(next) => void chooseModel(id, next)}
        />
      ) : (
        <SavedText value={model} onSave={(next) => void chooseModel(id, next)} placeholder={defaultModel} />
      )}
    </Field>
  );
}
