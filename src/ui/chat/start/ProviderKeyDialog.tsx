import { useState } from "react";
import { localModelHost } from "#models/local/local-model-host.ts";
import type { ProviderId } from "#settings/app-settings.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { Field } from "../../kit/fields/Field.tsx";
import { SecretInput } from "../../kit/fields/SecretInput.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { DialogForm, FormDialog } from "../../kit/overlays/FormDialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";

const choices = Object.values(ProviderCatalog).filter(({ id }) => id !== "gemini" || isCloudGatewayConnected());

interface ProviderKeyDialogProps {
  isOpen: boolean;
  onClose: () => void;
}

/** Where the owner says which model answers, and with which key. */
export function ProviderKeyDialog({ isOpen, onClose }: ProviderKeyDialogProps) {
  return (
    <FormDialog isOpen={isOpen} onClose={onClose} title="Choose a model" submitLabel="Use this model">
      <ProviderForm onDone={onClose} />
    </FormDialog>
  );
}

function ProviderForm({ onDone }: { onDone: () => void }) {
  const [{ activeProvider, activeModel, providers }] = useState(loadSettings);
  const [{ installedOllamaModels, activeOllamaModel }] = useState(localModelHost.getProfile());
  const isOffered = choices.some(({ id }) => id === activeProvider);
  const [provider, setProvider] = useState<ProviderId>(isOffered ? activeProvider : "gemini_byok");
  const [model, setModel] = useState(activeProvider === provider ? activeModel : modelOf(provider));
  const [key, setKey] = useState("");
  const [address, setAddress] = useState(providers.local.baseUrl);
  const [isKeyMissing, setIsKeyMissing] = useState(false);
  const isLocal = provider === "local";
  const takesKey = !isLocal && provider !== "gemini";
  const hasKey = providers[provider].apiKey !== "";

  function modelOf(id: ProviderId): string {
    const { model: chosen, defaultModel } = providers[id];
    return chosen || (id === "local" && installedOllamaModels.length > 0 ? activeOllamaModel : defaultModel);
  }

  function choose(id: ProviderId) {
    setProvider(id);
    setModel(modelOf(id));
    setKey("");
    setIsKeyMissing(false);
  }

  async function save() {
    if (takesKey && !hasKey && !key.trim()) return setIsKeyMissing(true);
    const chosenModel = model.trim() || modelOf(provider);
    onDone();
    const saved = await updateSettings((current) => {
      const { apiKey, ...entry } = current.providers[provider];
      const changed = { ...entry, apiKey: key.trim() || apiKey, model: chosenModel, ...(isLocal && { baseUrl: webAddress(address) }) };
      return {
        ...current,
        activeProvider: provider,
        activeModel: chosenModel,
        providers: { ...current.providers, [provider]: changed },
      };
    });
    if (!saved.ok) showToast(saved.error, { tone: "failed" });
  }

  return (
    <DialogForm onSubmit={() => void save()}>
      <Field label="Provider">
        <Select options={choices.map(({ id, name }) => ({ value: id, label: name }))} value={provider} onChange={choose} />
      </Field>
      {takesKey && (
        <Field
          label="API key"
          hint={hasKey ? "A key is stored. Leave this empty to keep it." : "It stays on this computer, in the vault."}
          error={isKeyMissing && !key.trim() ? "Paste the key that the provider gave you." : null}
        >
          <SecretInput value={key} onChange={setKey} />
        </Field>
      )}
      {isLocal && (
        <Field label="Address" hint="Of Ollama, or of any model server that speaks OpenAI's protocol.">
          <TextInput value={address} onChange={setAddress} spellCheck={false} />
        </Field>
      )}
      <Field label="Model" hint={isLocal && installedOllamaModels.length > 0 ? `Ollama has ${installedOllamaModels.join(", ")}.` : undefined}>
        <TextInput value={model} onChange={setModel} spellCheck={false} />
      </Field>
    </DialogForm>
  );
}

/** What people copy from a model server's window often lacks the beginning. */
function webAddress(typed: string): string {
  const address = typed.trim();
  return !address || /^https?:/i.test(address) ? address : `http://${address}`;
}
