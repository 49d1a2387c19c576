/*
 * Lets the owner choose, write, change and remove the personalities kept in the settings. The
 * section holds a single piece of state itself, the persona being written: null keeps the dialog
 * closed, an empty object starts a new one, and a stored persona opens it for changing. The form
 * in the dialog keeps its own draft and stores it through withCustomPersona, which also makes the
 * result the chosen personality. Changes are handed to updateSettings as functions of the
 * settings, so that they build on what is stored at that moment.
 */
import { useState } from "react";
import type { CustomPersona } from "#settings/app-settings.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { currentSettings, loadSettings, updateSettings } from "#settings/settings-store.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { TextArea } from "../../../kit/fields/TextArea.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { DialogForm, FormDialog } from "../../../kit/overlays/FormDialog.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { SettingsSection } from "../SettingsSection.tsx";
import { withCustomPersona, withoutCustomPersona, withPersonaBack } from "./custom-personas.ts";

const { assistantName } = BrandConfig;
/**
 * Stands for having no custom persona chosen. withoutCustomPersona falls back to the same default,
 * so after a removal the first option of the list matches what is stored.
 */
const own = defaultSettings.botPersonality;

/** How the assistant behaves, in the owner's words. */
export function PersonalitySection() {
  const { customPersonalities = [], botPersonality } = useServiceState(currentSettings);
  const [written, setWritten] = useState<Partial<CustomPersona> | null>(null);
  // Undefined while the stored id belongs to none of the custom ones. The list then shows the
  // assistant's own, and the buttons to change and remove stay away.
  const chosen = customPersonalities.find(({ id }) => id === botPersonality);

  function remove(persona: CustomPersona) {
    void updateSettings((settings) => withoutCustomPersona(settings, persona.id));
    // The undo keeps the whole persona, since the settings no longer hold it by then. It comes
    // back at the end of the list, not where it stood, and is chosen again.
    showToast(`“${persona.name}” is gone.`, { undo: () => void updateSettings((settings) => withPersonaBack(settings, persona)) });
  }

  return (
    <SettingsSection title="Personality">
      {customPersonalities.length > 0 && (
        <Select
          label="Personality"
          options={[
            { value: own, label: `${assistantName}'s own` },
            ...customPersonalities.map(({ id, name, shortDescription }) => ({ value: id, label: name, hint: shortDescription })),
          ]}
          value={chosen?.id ?? own}
          onChange={(id) => void updateSettings((settings) => ({ ...settings, botPersonality: id }))}
        />
      )}
      <div className="flex flex-wrap gap-2">
        <Button onClick={() => setWritten({})}>Write a personality…</Button>
        {chosen && <Button onClick={() => setWritten(chosen)}>Change “{chosen.name}”…</Button>}
        {chosen && <Button kind="quiet" onClick={() => remove(chosen)}>Remove “{chosen.name}”</Button>}
      </div>
      <FormDialog isOpen={written !== null} onClose={() => setWritten(null)} title={written?.id ? "Change the personality" : "Write a personality"} submitLabel="Use it">
        {written && <PersonaForm before={written} onDone={() => setWritten(null)} />}
      </FormDialog>
    </SettingsSection>
  );
}

/**
 * The fields take their first values from `before` on mounting only. That is enough, because the
 * dialog renders the form just while something is being written, so the next opening starts with a
 * new form.
 */
function PersonaForm({ before, onDone }: { before: Partial<CustomPersona>; onDone: () => void }) {
  const [name, setName] = useState(before.name ?? "");
  const [shortDescription, setShortDescription] = useState(before.shortDescription ?? "");
  const [promptInstructions, setPromptInstructions] = useState(before.promptInstructions ?? "");
  // Set by a refused submit and not taken back. The error of a field also asks whether that field
  // is blank, so it goes as soon as something is typed there.
  const [isIncomplete, setIsIncomplete] = useState(false);

  function createCustomPersona() {
    const draft = { name, shortDescription, promptInstructions };
    // A trial run whose result is thrown away: null means that the name or the instructions are
    // blank after trimming, and the dialog stays open with its errors. A new persona has no
    // `before.id`, so the default parameter makes an id from the clock; an existing id replaces
    // the persona that has it.
    if (!withCustomPersona(loadSettings(), draft, before.id)) return setIsIncomplete(true);
    // Applied once more to the settings that updateSettings hands over, since they may differ from
    // those of the trial. The same draft has just passed, so the fallback to `settings` mainly
    // satisfies the type.
    void updateSettings((settings) => withCustomPersona(settings, draft, before.id) ?? settings);
    onDone();
  }

  return (
    <DialogForm onSubmit={createCustomPersona}>
      <Field label="Name" error={isIncomplete && !name.trim() ? "Give it a name." : null}>
        <TextInput value={name} onChange={setName} />
      </Field>
      <Field label="In a few words" hint="Only for you, to tell it from others.">
        <TextInput value={shortDescription} onChange={setShortDescription} />
      </Field>
      <Field
        label={`How should ${assistantName} behave?`}
        hint="Such as “Dry and brief. Says it when a plan is bad.”"
        error={isIncomplete && !promptInstructions.trim() ? "Say how it behaves." : null}
      >
        <TextArea value={promptInstructions} onChange={setPromptInstructions} />
      </Field>
    </DialogForm>
  );
}
