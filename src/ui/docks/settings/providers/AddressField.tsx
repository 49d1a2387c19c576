/*
 * Shows the address stored for one provider and saves an edited one through changeProvider.
 */
import { providerAddress } from "#settings/provider-address.ts";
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
  // Picks this provider's address alone out of the settings, as the field needs nothing else of
  // them.
  const address = useServiceState(currentSettings, ({ providers }) => providers[id].baseUrl);
  // Text of nothing but spaces counts as emptied. It stores `defaultBaseUrl` itself, not an empty
  // string; other text is passed through providerAddress together with the id.
  return (
    <Field label={label} hint={hint}>
      <SavedText
        value={address}
        placeholder={defaultBaseUrl}
        inputMode="url"
        onSave={(typed) => void changeProvider(id, { baseUrl: typed.trim() ? providerAddress(id, typed) : defaultBaseUrl })}
      />
    </Field>
  );
}
