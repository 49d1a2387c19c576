import type { ProviderId } from "#settings/app-settings.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { ownKeyProviders } from "./provider-changes.ts";

interface KeyProviderChoiceProps {
  value: ProviderId | null;
  onChange: (provider: ProviderId) => void;
  error?: string | null;
}

/** For a key that doesn't tell by itself whose it is. */
export function KeyProviderChoice({ value, onChange, error }: KeyProviderChoiceProps) {
  return (
    <Field label="Which provider gave you this key?" error={error}>
      <Select options={ownKeyProviders.map(({ id, name }) => ({ value: id, label: name }))} value={value} onChange={onChange} />
    </Field>
  );
}
