import { Suspense, useState } from "react";
import type { ProviderId } from "#settings/app-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { Form } from "../../../kit/fields/Form.tsx";
import { lazyPart } from "../../../kit/lazy-part.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { ConnectionTestNote } from "./ConnectionTestNote.tsx";
import { detectProviderFromApiKey, isUnknownKey } from "./detect-provider-key.ts";
import { KeyField } from "./KeyField.tsx";
import { KeyPages } from "./KeyPages.tsx";
import { offerKeyBack } from "./offer-key-back.ts";
import { changeProvider, goOnAsBefore, saveDetectedProviderKey } from "./provider-changes.ts";
import { useConnectionTest } from "./use-connection-test.ts";

const KeyProviderChoice = lazyPart(() => import("./KeyProviderChoice.tsx").then((module) => module.KeyProviderChoice));

interface PasteKeyFormProps {
  /** A key is about to be saved and tested. */
  onTry?: (provider: ProviderId) => void;
  onConnected?: () => void;
}

/** A pasted key tells by itself whose it is: one click saves and tests it, and its provider answers. */
export function PasteKeyForm({ onTry, onConnected }: PasteKeyFormProps) {
  const [key, setKey] = useState("");
  const [chosen, setChosen] = useState<ProviderId | null>(null);
  const { state, test, reset } = useConnectionTest();
  /** The provider that didn't take it, and what that had before. */
  const [refused, setRefused] = useState<{ key: string; id: ProviderId; before: string } | null>(null);
  const { providerId, providerLabel, validFormat, hint } = detectProviderFromApiKey(key, chosen);

  async function connect() {
    if (!providerId) return;
    onTry?.(providerId);
    const settings = loadSettings();
    const { apiKey: before } = settings.providers[providerId];
    const done = await saveDetectedProviderKey(key, chosen);
    if (!done) return;
    const { detection, saved } = done;
    if (!saved.ok) showToast(saved.error, { tone: "failed" });
    const result = await test(providerId);
    offerKeyBack(providerId, before);
    const answering = result?.success === false && (await goOnAsBefore(settings, providerId));
    if (answering) showToast(`${answering} goes on answering your chats.`);
    // It stays for a correction, or another try: DeepSeek's keys look like OpenAI's.
    if (!result?.success) return setRefused(refused?.key === key ? refused : { key, id: providerId, before });
    if (refused?.key === key && refused.id !== providerId) await changeProvider(refused.id, { apiKey: refused.before });
    setKey("");
    if (saved.ok) showToast(`✅ Detected & saved ${detection.providerLabel} key (${detection.defaultModel}).`, { tone: "done" });
    onConnected?.();
  }

  return (
    <Form className="flex flex-col gap-2" onSubmit={() => !state.loading && void connect()}>
      <KeyField
        label="Paste an API key"
        hint={hint}
        error={isUnknownKey(key) && !chosen ? hint : null}
        value={key}
        onChange={(text) => {
          setKey(text);
          setChosen(null);
          if (text) reset();
        }}
        submitLabel={validFormat ? `Use ${providerLabel}` : "Save and test"}
        canSubmit={validFormat}
        isBusy={state.loading}
      />
      {(isUnknownKey(key) || state.success === false) && (
        <Suspense>
          <KeyProviderChoice value={chosen} onChange={setChosen} />
        </Suspense>
      )}
      <ConnectionTestNote state={state} />
      <KeyPages />
    </Form>
  );
}
