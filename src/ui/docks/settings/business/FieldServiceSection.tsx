/*
 * Lets an owner with crews set the CRM, the hourly rate and whether payroll waits for his
 * approval. What is shown comes from fieldServiceConfig, with a usual value wherever nothing is
 * stored. Every control writes through change, which merges its one field into the stored config.
 */
import { fieldServiceCrms, usualCrewRateUsd, usualCrm } from "#bots/vertical/field-service.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { Checkbox } from "../../../kit/fields/Checkbox.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { NumberInput } from "../../../kit/fields/NumberInput.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { SettingsSection } from "../SettingsSection.tsx";

/**
 * The config is optional in AppSettings; this is its shape once it exists.
 */
type FieldService = NonNullable<AppSettings["fieldServiceConfig"]>;

/** For owners who send crews to customers. */
export function FieldServiceSection() {
  const config = useServiceState(currentSettings, (settings) => settings.fieldServiceConfig);
  // Works from the settings handed to the updater, not from those last drawn, so other fields
  // aren't overwritten with old values. The passed fields come last and win. Where nothing is
  // stored, a rate of 95 gives { enabled: true, defaultHourlyRateUsd: 95 }.
  const change = (fields: Partial<FieldService>) => void updateSettings((settings) => {
    const { enabled = true, ...others } = settings.fieldServiceConfig ?? {};
    return { ...settings, fieldServiceConfig: { enabled, ...others, ...fields } };
  });
  // Approval is the default: a missing config or field counts as yes, and just a stored false
  // lifts it.
  const waitsOnPayroll = config?.requireHumanPayrollGate !== false;
  // A stored provider that isn't in the list shows as the usual one, so the Select has a valid
  // value. The stored one stays until the owner picks another.
  const provider = fieldServiceCrms.find(({ value }) => value === config?.crmProvider)?.value ?? usualCrm;

  // The rate falls back with || and not ??, so a stored 0, which is below the minimum, also shows
  // as the usual rate.
  return (
    <SettingsSection
      title="🚚 6. Field-Service CRM Connectors & Mandatory Payroll Approval Gate"
      hint={`The agent works out quotes for jobsites at your crew rate${provider === usualCrm ? "" : ", and knows where you keep them"}.${waitsOnPayroll ? " Nothing that it sends to a payroll service or a page of payouts leaves without your approval." : ""}`}
      aside={waitsOnPayroll && <Pill tone="done">🔒 Payroll Approval Gate Enforced</Pill>}
    >
      <Checkbox label="You send crews to customers" isChecked={config?.enabled === true} onChange={(enabled) => change({ enabled })} />
      <Field label="Primary Field CRM">
        <Select options={fieldServiceCrms} value={provider} onChange={(crmProvider) => change({ crmProvider })} />
      </Field>
      <Field label="Default Crew Rate ($/hr)">
        <NumberInput
          value={config?.defaultHourlyRateUsd || usualCrewRateUsd}
          usual={usualCrewRateUsd}
          onChange={(defaultHourlyRateUsd) => change({ defaultHourlyRateUsd })}
          min={1}
          max={10_000}
        />
      </Field>
      <Checkbox
        label="Require your approval on payroll"
        isChecked={waitsOnPayroll}
        onChange={(requireHumanPayrollGate) => change({ requireHumanPayrollGate })}
      />
    </SettingsSection>
  );
}
