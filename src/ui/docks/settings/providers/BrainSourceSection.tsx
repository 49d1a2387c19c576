/*
 * Switches the chats between the owner's own keys, a model on this computer and, where the gateway
 * is connected, the managed models. Which source is in force follows from the active provider in
 * the settings; the component itself remembers only one that is still being set up. Choosing a
 * source makes it answer at once if it has what it needs. Otherwise only its form appears, and the
 * provider in force stays.
 */
import { Cloud, Cpu, KeyRound } from "lucide-react";
import { useState } from "react";
import type { LlmMode } from "#models/local/host-profile.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { ollamaAddressOf } from "#models/local/ollama-server.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { needsProviderKey } from "../../../chat/start/needs-provider-key.ts";
import { SegmentedControl } from "../../../kit/fields/SegmentedControl.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { SettingsSection } from "../SettingsSection.tsx";
import { LocalServerForm } from "./LocalServerForm.tsx";
import { ModelField } from "./ModelField.tsx";
import { OwnKeyProviders } from "./OwnKeyProviders.tsx";
import { PasteKeyForm } from "./PasteKeyForm.tsx";
import { answerWith, brainSourceOf, ownKeyProviders } from "./provider-changes.ts";

const sources: { value: LlmMode; label: string; icon: typeof Cloud }[] = [
  { value: "byok", label: "My own key", icon: KeyRound },
  { value: "local_llm", label: "This computer", icon: Cpu },
];
// Runs once, when the module is loaded, and puts the managed models in front of the other two.
if (isCloudGatewayConnected()) sources.unshift({ value: "managed_cloud", label: "Managed", icon: Cloud });

/** Which model answers the chats. */
export function BrainSourceSection() {
  const settings = useServiceState(currentSettings);
  const { activeProvider, providers } = settings;
  const inForce = brainSourceOf(activeProvider);
  // A source that has no model yet can be set up while the other one goes on answering.
  const [beingSetUp, setBeingSetUp] = useState<LlmMode | null>(null);
  const source = beingSetUp ?? inForce;
  // Setting state during rendering makes React render again at once. With the mark gone, the
  // control follows the active provider again, also when that is changed elsewhere.
  if (beingSetUp === inForce) setBeingSetUp(null);

  function choose(next: LlmMode) {
    const { ollamaOnline, ollamaEndpoint, installedOllamaModels: installed, activeOllamaModel } = localModelHost.getProfile();
    // On the way back from another source, the one that answered last.
    const { records } = tokenUsageMeter.getState();
    // The position of the provider's last record, or -1 if it has none.
    const lastUse = (id: string) => records.findLastIndex(({ provider }) => provider === id);
    // Highest position first: with last uses at 12, 7 and -1, the provider at 12 is taken. Those
    // with a key but no use come last, and without any key `withKey` is undefined.
    const [withKey] = ownKeyProviders.filter(({ id }) => providers[id].apiKey.trim()).toSorted((one, other) => lastUse(other.id) - lastUse(one.id));
    const { baseUrl, defaultModel } = providers.local;
    // The addresses must match too, since the list of installed models was taken from
    // `ollamaEndpoint` and says nothing about a server elsewhere.
    const isLocalReady = ollamaOnline && installed.length > 0 && ollamaAddressOf(baseUrl) === ollamaEndpoint;
    // Comes before the return below, so that going back to the source in force also ends a set-up:
    // the check during rendering then clears it.
    setBeingSetUp(next);
    if (next === inForce) return;
    if (next === "managed_cloud") void answerWith("gemini");
    if (next === "byok" && withKey) void answerWith(withKey.id);
    if (next === "local_llm" && isLocalReady) {
      // The default model is kept only while it is still installed; otherwise the one active on
      // the host answers.
      void answerWith("local", installed.includes(defaultModel) ? defaultModel : activeOllamaModel);
    }
  }

  return (
    <SettingsSection
      title="Who answers"
      hint={source === inForce || needsProviderKey(settings) ? undefined : `${ProviderCatalog[activeProvider].name} goes on answering until this is set up.`}
      aside={<SegmentedControl label="Who answers" options={sources} value={source} onChange={choose} />}
    >
      {source === "byok" && (
        <>
          <PasteKeyForm />
          <OwnKeyProviders />
        </>
      )}
      {source === "local_llm" && <LocalServerForm />}
      {source === "managed_cloud" && (
        <>
          <p className="text-soft">The models that come with the studio. They need no key.</p>
          <ModelField provider={ProviderCatalog.gemini} />
        </>
      )}
    </SettingsSection>
  );
}
