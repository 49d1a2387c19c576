import type { AppSettings } from "#settings/app-settings.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { NumberInput } from "../../../kit/fields/NumberInput.tsx";
import { Switch } from "../../../kit/fields/Switch.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { SavedText } from "../SavedText.tsx";
import type { SettingsTabId } from "../settings-index.ts";
import { plainSettings, type PlainSetting } from "./plain-settings.ts";

/** The rows of a tab that need no screen of their own. */
export function PlainSettings({ tab }: { tab: SettingsTabId }) {
  const rows = plainSettings.filter((setting) => setting.tab === tab);
  if (rows.length === 0) return null;
  return (
    <div className="flex flex-col gap-4 py-5 first:pt-1">
      {rows.map((setting) => (
        <PlainRow key={setting.label} setting={setting} />
      ))}
    </div>
  );
}

function PlainRow({ setting: { label, hint, control } }: { setting: PlainSetting }) {
  const settings = useServiceState(currentSettings);
  const save = (change: Partial<AppSettings>) => void updateSettings((current) => ({ ...current, ...change }));

  if (control.kind === "switch") {
    return <Switch label={label} hint={hint} isOn={control.isOn(settings)} onChange={(isOn) => save(control.change(isOn))} />;
  }
  return (
    <Field label={label} hint={hint}>
      {control.kind === "text" ? (
        <SavedText value={control.text(settings)} placeholder={control.placeholder} onSave={(text) => save(control.change(text))} />
      ) : (
        <NumberInput
          min={control.min}
          max={control.max}
          step={control.step}
          value={control.number(settings)}
          onChange={(value) => save(control.change(value))}
        />
      )}
    </Field>
  );
}
