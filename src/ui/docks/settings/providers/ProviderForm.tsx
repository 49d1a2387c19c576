import { Ellipsis } from "lucide-react";
import { useState } from "react";
import type { ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { needsProviderKey } from "../../../chat/start/needs-provider-key.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../../kit/layout/StatusLine.tsx";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { ConnectionTestNote } from "./ConnectionTestNote.tsx";
import { KeyField } from "./KeyField.tsx";
import { ModelField } from "./ModelField.tsx";
import { OpenRouterCredit } from "./OpenRouterCredit.tsx";
import { offerKeyBack } from "./offer-key-back.ts";
import { answerWith, changeProvider } from "./provider-changes.ts";
import { ProviderDetails } from "./ProviderDetails.tsx";
import { useConnectionTest } from "./use-connection-test.ts";

/** Key, model, address and prices of one provider. */
export function ProviderForm({ provider }: { provider: ProviderCatalogEntry }) {
  const { id, name } = provider;
  const { apiKey, isActive, needsKey } = useServiceState(currentSettings, (settings) => ({
    apiKey: settings.providers[id].apiKey,
    isActive: settings.activeProvider === id,
    needsKey: needsProviderKey(settings),
  }));
  const [typedKey, setTypedKey] = useState<string | null>(null);
  const { state, test, reset } = useConnectionTest();
  const hasKey = apiKey.trim() !== "";

  async function saveKey() {
    const key = typedKey?.trim();
    if (!key) return;
    setTypedKey(null);
    await changeProvider(id, { apiKey: key, enabled: true });
    if (needsKey) await answerWith(id);
    await test(id);
    offerKeyBack(id, apiKey);
  }

  function removeKey() {
    reset();
    void changeProvider(id, { apiKey: "" });
    offerKeyBack(id, apiKey);
  }

  return (
    <div className="flex flex-col gap-4 rounded-control border border-line bg-raised p-4">
      {hasKey && typedKey === null ? (
        <div className="flex items-center gap-2">
          <div className="min-w-0 flex-1">
            <StatusLine tone={state.success === false ? "waiting" : "done"}>{isActive ? `${name} is chosen for your chats.` : "The key is stored."}</StatusLine>
          </div>
          <Button isBusy={state.loading} onClick={() => void test(id)}>
            Test
          </Button>
          {!isActive && (
            <Button kind="primary" onClick={() => void answerWith(id)}>
              Use for chats
            </Button>
          )}
          <Menu
            align="end"
            trigger={<IconButton icon={Ellipsis} label={`More about the key for ${name}`} />}
            entries={[
              { label: "Replace the key", onSelect: () => setTypedKey("") },
              { label: "Remove the key", onSelect: removeKey, isDangerous: true },
            ]}
          />
        </div>
      ) : (
        <Form className="flex flex-col gap-2" onSubmit={saveKey}>
          <KeyField
            label={`API key for ${name}`}
            hint="It stays on this computer and goes to this provider only."
            value={typedKey ?? ""}
            onChange={setTypedKey}
            submitLabel="Save and test"
            canSubmit={Boolean(typedKey?.trim())}
          />
          {hasKey && (
            <Button className="self-end" onClick={() => setTypedKey(null)}>
              Keep the old one
            </Button>
          )}
        </Form>
      )}
      <ConnectionTestNote state={state} />
      {id === "openrouter" && hasKey && <OpenRouterCredit key={apiKey} apiKey={apiKey} />}
      <ModelField provider={provider} />
      <ProviderDetails provider={provider} />
    </div>
  );
}
