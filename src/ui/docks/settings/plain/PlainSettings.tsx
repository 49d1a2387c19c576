/*
 * Draws the rows of plainSettings that belong to a tab, each with the control that its kind calls
 * for. PlainSettings filters the table against the current settings, and PlainRow reads the stored
 * value of its field and writes a change back through one save function. Changing one row can
 * therefore make another appear or go.
 */
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { NumberInput } from "../../../kit/fields/NumberInput.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { Switch } from "../../../kit/fields/Switch.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { SavedText } from "../SavedText.tsx";
import type { SettingsTabId } from "../settings-index.ts";
import { plainSettings, type PlainSetting } from "./plain-settings.ts";

/** The rows of a tab that need no screen of their own. */
export function PlainSettings({ tab, isFirst = false }: { tab: SettingsTabId; isFirst?: boolean }) {
  const settings = useServiceState(currentSettings);
  // A row without the mark counts as not first, so a tab can place its two groups apart without
  // any row in both. A row without `isOfUse` is shown regardless of the other settings.
  const rows = plainSettings.filter((setting) => setting.tab === tab && (setting.isFirst ?? false) === isFirst && (setting.isOfUse?.(settings) ?? true));
  if (rows.length === 0) return null;
  return (
    <div className="flex flex-col gap-4 border-b border-line py-5 first:pt-1 last:border-none">
      {rows.map((setting) => (
        <PlainRow key={setting.label} setting={setting} />
      ))}
    </div>
  );
}

function PlainRow({ setting }: { setting: PlainSetting }) {
  const settings = useServiceState(currentSettings);
  const { label, hint } = setting;
  // A choice with `resets` empties that other field in the same update, so no state is stored in
  // which the new provider stands beside the old one's model. Spreading false or undefined adds
  // nothing for the other rows.
  const save = (value: boolean | string | number) =>
    void updateSettings((current) => ({ ...current, [setting.field]: value, ...(setting.kind === "choice" && setting.resets && { [setting.resets]: "" }) }));

  if (setting.kind === "switch") {
    // A switch that was never touched counts as off.
    return <Switch label={label} hint={hint} isOn={settings[setting.field] ?? false} onChange={save} />;
  }
  // Text goes through `complete` only if something was typed, and stays as typed where that gives
  // nothing. A choice falls back with `||`, so an empty string shows the usual option too; a
  // number uses `??`, so a stored 0 would stay 0.
  return (
    <Field label={label} hint={hint}>
      {setting.kind === "text" ? (
        <SavedText value={settings[setting.field] ?? ""} placeholder={setting.placeholder} onSave={(typed) => save((typed && setting.complete?.(typed)) || typed)} />
      ) : setting.kind === "secret" ? (
        <SecretInput value={settings[setting.field] ?? ""} onChange={save} />
      ) : setting.kind === "choice" ? (
        <Select options={setting.options} value={settings[setting.field] || setting.usual} onChange={save} />
      ) : (
        <NumberInput
          min={setting.min}
          max={setting.max}
          step={setting.step}
          usual={setting.usual}
          value={settings[setting.field] ?? setting.usual}
          onChange={save}
        />
      )}
    </Field>
  );
}
