import type { ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { SavedText } from "../SavedText.tsx";
import { changeProvider } from "./provider-changes.ts";

interface AddressFieldProps {
  provider: ProviderCatalogEntry;
  label: string;
  hint?: string;
}

/** Where the provider is called. Emptied, it goes back to the usual address. */
export function AddressField({ provider: { id, defaultBaseUrl }, label, hint }: AddressFieldProps) {
  const address = useServiceState(currentSettings, ({ providers }) => providers[id].baseUrl);
  return (
    <Field label={label} hint={hint}>
      <SavedText
        value={address}
        placeholder={defaultBaseUrl}
        inputMode="url"
        onSave={(typed) => void changeProvider(id, { baseUrl: withProtocol(typed) || defaultBaseUrl })}
      />
    </Field>
  );
}

/** What people copy from a model server's window often lacks the beginning. */
function withProtocol(address: string): string {
  return !address || /^https?:/i.test(address) ? address : `http://${address}`;
}
