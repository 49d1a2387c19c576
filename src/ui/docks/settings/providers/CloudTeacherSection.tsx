/*
 * Sets whether and how a cloud model helps the local one. The controls open in steps: the first
 * switch reveals the second, and provider, model and number of steps appear only with the first on
 * and the second off. The pill beside the title shows what resolveCloudTeacherProvider makes of
 * the stored keys and choices. Each control writes to the settings at once.
 */
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { resolveCloudTeacherProvider } from "#turn/replies/cloud-teacher.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { NumberInput } from "../../../kit/fields/NumberInput.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { Switch } from "../../../kit/fields/Switch.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Tooltip } from "../../../kit/overlays/Tooltip.tsx";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { SavedText } from "../SavedText.tsx";
import { SettingsSection } from "../SettingsSection.tsx";
import { ownKeyProviders } from "./provider-changes.ts";

/** The outside model that helps the local one out. */
export function CloudTeacherSection() {
  const settings = useServiceState(currentSettings);
  // These defaults hold only where nothing is stored; a stored false or number stays. They are not
  // written back, so both switches look off and the steps show 8 until the owner changes them.
  const { providers, cloudTeacherProvider, cloudTeacherModel, cloudTeacherOnHiveMiss = false, preferHumanTeachBeforeCloud = false, maxCloudTeacherSteps = 8 } = settings;
  // Worked out anew on each render, so a key saved elsewhere in the settings shows up here. The
  // switches are not passed in, which is why the pill can say “Ready” while the help is turned
  // off.
  const teacher = resolveCloudTeacherProvider({ providers, cloudTeacherProvider, cloudTeacherModel });
  // Providers without a key stay in the list and are marked so; a key of nothing but spaces counts
  // as none. The ids are widened to string to share the array with “auto”.
  const options = [
    { value: "auto", label: "Automatic: any saved key of yours" },
    ...ownKeyProviders.map(({ id, name }) => ({
      value: id as string,
      label: `${name} (${providers[id].apiKey.trim() ? "Key Saved" : "No Key"})`,
    })),
  ];

  // Another provider also sets the model back to “auto” in the same update, because a model's name
  // belongs to the provider chosen before. Emptying the model field stores “auto” as well. The
  // switches change only their own field, so what was set in the hidden controls is there again
  // when they return. Without a key, the pill waits for one only while the help is on, and is
  // neutral otherwise.
  return (
    <SettingsSection
      title="Cloud teacher"
      hint="Does the first steps of a task that the studio knows no way for yet, and helps where the model on this computer gets stuck."
      aside={
        teacher.available ? (
          <Pill tone="done">{`🟢 Ready: ${teacher.providerId} / ${teacher.modelId} (BYOK Key)`}</Pill>
        ) : (
          <Pill tone={cloudTeacherOnHiveMiss ? "waiting" : "neutral"}>No cloud key saved: the local model stays on its own</Pill>
        )
      }
    >
      <Switch
        label="Let a cloud model help"
        isOn={cloudTeacherOnHiveMiss}
        onChange={(isOn) => void updateSettings((current) => ({ ...current, cloudTeacherOnHiveMiss: isOn }))}
      />
      {cloudTeacherOnHiveMiss && (
        <Switch
          label="I'd rather help it myself"
          hint="Where the local model gets stuck, it says so, and you tell it in the chat how to go on. No cloud model steps in."
          isOn={preferHumanTeachBeforeCloud}
          onChange={(isOn) => void updateSettings((current) => ({ ...current, preferHumanTeachBeforeCloud: isOn }))}
        />
      )}
      {cloudTeacherOnHiveMiss && !preferHumanTeachBeforeCloud && (
        <div className="grid grid-cols-[repeat(auto-fit,minmax(200px,1fr))] gap-4">
          <Field label="Teacher Provider:">
            <Select
              options={options}
              value={cloudTeacherProvider}
              onChange={(next) =>
                void updateSettings((current) => ({ ...current, cloudTeacherProvider: next, cloudTeacherModel: "auto" }))}
            />
          </Field>
          <Field label="Teacher Model:">
            <Tooltip text="Leave as 'auto' to use the resolved provider's configured default model">
              <span>
                <SavedText
                  value={cloudTeacherModel}
                  placeholder="auto"
                  onSave={(next) => void updateSettings((current) => ({ ...current, cloudTeacherModel: next || "auto" }))}
                />
              </span>
            </Tooltip>
          </Field>
          <Field label="Steps it may take in one task">
            <NumberInput
              min={1}
              max={30}
              value={maxCloudTeacherSteps}
              onChange={(next) => void updateSettings((current) => ({ ...current, maxCloudTeacherSteps: next }))}
            />
          </Field>
        </div>
      )}
    </SettingsSection>
  );
}
