import type { AppSettings } from "#settings/app-settings.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { Checkbox } from "../../../kit/fields/Checkbox.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { SettingsSection } from "../SettingsSection.tsx";

type FieldService = NonNullable<AppSettings["fieldServiceConfig"]>;

const usualRateUsd = 185;
const providers = [
  { value: "jobber", label: "Jobber Field Service" },
  { value: "housecall_pro", label: "Housecall Pro" },
  { value: "servicetitan", label: "ServiceTitan" },
  { value: "custom_webhook", label: "Custom Webhook / Built-In Browser Session" },
] as const;

/** For owners who send crews to customers. */
export function FieldServiceSection() {
  const config = useServiceState(currentSettings, (settings) => settings.fieldServiceConfig);
  const change = (fields: Partial<FieldService>) => void updateSettings((settings) => {
    const { enabled = true, ...others } = settings.fieldServiceConfig ?? {};
    return { ...settings, fieldServiceConfig: { enabled, ...others, ...fields } };
  });
  const provider = providers.find(({ value }) => value === config?.crmProvider)?.value ?? "jobber";

  return (
    <SettingsSection
      title="🚚 6. Field-Service CRM Connectors & Mandatory Payroll Approval Gate"
      hint="Connect Jobber, Housecall Pro, ServiceTitan & QuickBooks Online. Enforces a mandatory Owner Approval Gate before any payroll or invoice payout executes."
      aside={<Pill tone="done">🔒 Payroll Approval Gate Enforced</Pill>}
    >
      <Field label="Primary Field CRM">
        <Select options={providers} value={provider} onChange={(crmProvider) => change({ crmProvider })} />
      </Field>
      <Field label="Default Crew Rate ($/hr)">
        <TextInput
          type="number"
          min={0}
          value={String(config?.defaultHourlyRateUsd ?? usualRateUsd)}
          onChange={(text) => change({ defaultHourlyRateUsd: Number(text) || usualRateUsd })}
        />
      </Field>
      <Checkbox
        label="Require Owner PIN on Payroll"
        isChecked={config?.requireHumanPayrollGate !== false}
        onChange={(requireHumanPayrollGate) => change({ requireHumanPayrollGate })}
      />
    </SettingsSection>
  );
}
