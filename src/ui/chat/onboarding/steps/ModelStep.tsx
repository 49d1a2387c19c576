import type { ReactNode } from "react";
import { localModelHost } from "#models/local/local-model-host.ts";
import { localModelCatalogue } from "#models/local/local-model-catalogue.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { detectProviderFromApiKey, isUnknownKey } from "../../../docks/settings/providers/detect-provider-key.ts";
import { KeyPages } from "../../../docks/settings/providers/KeyPages.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import type { StepProps } from "./OwnerStep.tsx";

/** A key of the owner's, or a model on this computer where a server for them runs. */
export function ModelStep({ answers: { providerKey, localModel }, onChange, children }: StepProps & { children: ReactNode }) {
  const { ollamaOnline, installedOllamaModels, recommendedOllamaModel } = useServiceState(localModelHost);
  const { hint, validFormat } = detectProviderFromApiKey(providerKey);
  const recommended = localModelCatalogue.find(({ id }) => id === recommendedOllamaModel && !installedOllamaModels.includes(id));
  const localModels = [
    { value: "none", label: isCloudGatewayConnected() || validFormat ? "Not now" : "None" },
    ...installedOllamaModels.map((model) => ({ value: model, label: model })),
    ...(recommended ? [{ value: recommended.id, label: `${recommended.name}, to be downloaded (${recommended.downloadSize})` }] : []),
  ];

  return (
    <>
      <div className="flex flex-col gap-2">
        <Field
          label="Paste an API key"
          hint={hint}
          error={isUnknownKey(providerKey) ? `${hint} Other providers can be set up in the settings.` : null}
        >
          <SecretInput value={providerKey} onChange={(key) => onChange({ providerKey: key })} />
        </Field>
        {children}
        <KeyPages />
      </div>
      {ollamaOnline && (
        <Field label="Model on this computer">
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
