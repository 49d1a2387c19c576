/*
 * Asks for an API key or a local model, and reports both through `onChange`. Detection runs on the
 * current key at each render and supplies the provider and the hint. Where the key's owner is in
 * doubt, a choice of provider appears. The wizard does the testing and tells the outcome through
 * `isKeyRefused` and the children.
 */
import type { ReactNode } from "react";
import { localModelHost } from "#models/local/local-model-host.ts";
import { localModelCatalogue } from "#models/local/local-model-catalogue.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { detectProviderFromApiKey, isUnknownKey, keyInPastedLine } from "../../../docks/settings/providers/detect-provider-key.ts";
import { KeyPages } from "../../../docks/settings/providers/KeyPages.tsx";
import { KeyProviderChoice } from "../../../docks/settings/providers/KeyProviderChoice.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import type { StepProps } from "./OwnerStep.tsx";

interface ModelStepProps extends StepProps {
  /** The owner went on without saying whose key it is. */
  isProviderMissing: boolean;
  /**
   * Offers the provider choice even for a recognised key, as the refusal may come from asking the
   * wrong provider.
   */
  isKeyRefused: boolean;
  children: ReactNode;
}

/** A key of the owner's, or a model on this computer. */
export function ModelStep({ answers, onChange, isProviderMissing, isKeyRefused, children }: ModelStepProps) {
  const { providerKey, keyProvider, localModel } = answers;
  const { ollamaOnline, installedOllamaModels, recommendedOllamaModel } = useServiceState(localModelHost);
  const { providerId, hint, validFormat } = detectProviderFromApiKey(providerKey, keyProvider);
  // Left out once installed, or the same model would be listed twice.
  const recommended = localModelCatalogue.find(({ id }) => id === recommendedOllamaModel && !installedOllamaModels.includes(id));
  // "none" exists only within the select: it is turned into "" on the way to the answers and back
  // again for display. If it is the sole entry, the whole field is hidden.
  const localModels = [
    { value: "none", label: isCloudGatewayConnected() || validFormat ? "Not now" : "None" },
    ...installedOllamaModels.map((model) => ({ value: model, label: model })),
    ...(recommended ? [{ value: recommended.id, label: `${recommended.name}, to be downloaded (${recommended.downloadSize})` }] : []),
  ];
  // An empty field is never in doubt, even after `isProviderMissing` was set. A recognised key
  // that was refused is in doubt, yet the field shows no error because `providerId` is known.
  const isInDoubt = providerKey.trim() !== "" && (isProviderMissing || isKeyRefused || isUnknownKey(providerKey));

  // After a refusal the hint gives way, which leaves the explanation to the test note among the
  // children.
  return (
    <>
      <div className="flex flex-col gap-2">
        <Field label="Paste an API key" hint={isKeyRefused ? undefined : hint} error={isInDoubt && !providerId ? hint : null}>
          <SecretInput value={providerKey} onChange={(key) => onChange({ providerKey: keyInPastedLine(key) })} />
        </Field>
        {isInDoubt && (
          <KeyProviderChoice
            value={providerId}
            onChange={(provider) => onChange({ keyProvider: provider })}
            error={isProviderMissing ? "Choose one, or empty the field above to start without the key." : null}
          />
        )}
        {children}
        <KeyPages />
      </div>
      {/* The studio can bring the server for them as well. */}
      {(ollamaOnline || getShellBridge()?.ollamaAutoSetup) && localModels.length > 1 && (
        <Field label="Or a model on this computer" hint="It needs no key and costs nothing. What you write stays here.">
          <Select
            options={localModels}
            value={localModel || "none"}
            onChange={(model) => onChange({ localModel: model === "none" ? "" : model })}
          />
        </Field>
      )}
    </>
  );
}
