import { useState } from "react";
import type { ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { SecretInput } from "../../kit/fields/SecretInput.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { Dialog } from "../../kit/overlays/Dialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** All but the managed models, which take no key. */
const choices = Object.values(ProviderCatalog).filter(({ id }) => id !== "gemini");
const formId = "provider-key";

interface ProviderKeyDialogProps {
  isOpen: boolean;
  onClose: () => void;
}

/** Where the owner says which model answers, and with which key. */
export function ProviderKeyDialog({ isOpen, onClose }: ProviderKeyDialogProps) {
  return (
    <Dialog
      isOpen={isOpen}
      onClose={onClose}
      title="Choose a model"
      buttons={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="primary" type="submit" form={formId}>
            Use this model
          </Button>
        </>
      }
    >
      <ProviderForm onDone={onClose} />
    </Dialog>
  );
}

function ProviderForm({ onDone }: { onDone: () => void }) {
  const [{ activeProvider, activeModel, providers }] = useState(loadSettings);
  const [provider, setProvider] = useState<ProviderId>(activeProvider === "gemini" ? "gemini_byok" : activeProvider);
  const [model, setModel] = useState(activeProvider === provider ? activeModel : modelOf(provider));
  const [key, setKey] = useState("");
  const [isKeyMissing, setIsKeyMissing] = useState(false);
  const isLocal = provider === "local";
  const hasKey = providers[provider].apiKey !== "";

  function modelOf(id: ProviderId): string {
    return providers[id].model || providers[id].defaultModel;
  }

  function choose(id: ProviderId) {
    setProvider(id);
    setModel(modelOf(id));
    setKey("");
    setIsKeyMissing(false);
  }

  async function save() {
    if (!isLocal && !hasKey && !key.trim()) return setIsKeyMissing(true);
    const chosenModel = model.trim() || modelOf(provider);
    onDone();
    const saved = await updateSettings((current) => {
      const { apiKey, ...entry } = current.providers[provider];
      const changed = { ...entry, apiKey: key.trim() || apiKey, model: chosenModel };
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
    <form
      id={formId}
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        event.preventDefault();
        void save();
      }}
    >
      <Field label="Provider">
        <Select options={choices.map(({ id, name }) => ({ value: id, label: name }))} value={provider} onChange={choose} />
      </Field>
      {!isLocal && (
        <Field
          label="API key"
          hint={hasKey ? "A key is stored. Leave this empty to keep it." : "It stays on this computer, in the vault."}
          error={isKeyMissing && !key.trim() ? "Paste the key that the provider gave you." : null}
        >
          <SecretInput value={key} onChange={setKey} />
        </Field>
      )}
      <Field label="Model" hint={isLocal ? "It runs on this computer, with Ollama." : undefined}>
        <TextInput value={model} onChange={setModel} spellCheck={false} />
      </Field>
    </form>
  );
}
