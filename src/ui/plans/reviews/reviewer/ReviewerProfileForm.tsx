/*
 * Edits one reviewer profile or creates a new one, with a model id, a name and, where needed, its
 * own key and address. The fields start from the settings as they were when the form opened and
 * live in local state until they are saved. Saving and removing both run through closeAfter, which
 * closes the form on success and otherwise keeps it open with the error.
 */
import { useState } from "react";
import type { Outcome } from "#common/operations/operation-types.ts";
import { chosenProfileId, chosenReviewer } from "#plans/reviews/reviewer/chosen-reviewer.ts";
import type { ReviewerModelProfile } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { keyInPastedLine } from "../../../docks/settings/providers/detect-provider-key.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { deleteReviewerProfile, providerOfProfile, restoreReviewerProfile, saveReviewerProfile } from "./reviewer-profiles.ts";

interface ReviewerProfileFormProps {
  /** "" for a new one. */
  profileId: string;
  /**
   * Called after a successful save or removal, and by Cancel, which drops whatever was typed.
   */
  onClose: () => void;
}

/** A reviewer's model that the studio doesn't list, or one with a key or address of its own. */
export function ReviewerProfileForm({ profileId, onClose }: ReviewerProfileFormProps) {
  // Passed as a function, so React reads the settings once, on the first render. Later changes to
  // them neither overwrite what is being typed nor switch the provider that the form is for.
  const [settings] = useState(loadSettings);
  // Undefined for a new profile, which then gets the defaults below and no Remove button.
  const saved = settings.planReviewerProfiles?.[profileId];
  const { name } = ProviderCatalog[providerOfProfile(chosenReviewer(settings).source)];
  const [label, setLabel] = useState(saved?.label ?? `${name} Custom Model`);
  const { planReviewModel = "" } = settings;
  // A new profile starts with the listed model that is chosen now, so that it only has to be
  // adapted. If a profile is chosen instead, the field starts empty.
  const [modelId, setModelId] = useState(saved?.modelId ?? (chosenProfileId(settings) === null ? planReviewModel : ""));
  const [apiKey, setApiKey] = useState(saved?.dedicatedApiKey ?? "");
  const [baseUrl, setBaseUrl] = useState(saved?.customBaseUrl ?? "");
  const [error, setError] = useState<string | null>(null);

  // Takes a change that is already running. The result tells the caller whether it went through,
  // which remove needs before it offers an undo.
  async function closeAfter(change: Promise<Outcome>): Promise<boolean> {
    const outcome = await change;
    if (outcome.ok) onClose();
    else setError(outcome.error);
    return outcome.ok;
  }

  async function remove(profile: ReviewerModelProfile) {
    if (!(await closeAfter(deleteReviewerProfile(profileId)))) return;
    // These settings are still those from the opening of the form, so this is the source from
    // before the removal. The undo hands it back together with the profile, under the same id.
    const { source } = chosenReviewer(settings);
    showToast(`“${profile.label}” is removed.`, { undo: () => void restoreReviewerProfile(profileId, profile, source) });
  }

  return (
    <Form className="flex flex-col gap-3" onSubmit={() => closeAfter(saveReviewerProfile(profileId, { label, modelId, apiKey, baseUrl }))}>
      <Field label="Model" hint={`As ${name} calls it.`} error={error}>
        <TextInput value={modelId} onChange={setModelId} spellCheck={false} autoComplete="off" />
      </Field>
      <Field label="Name">
        <TextInput value={label} onChange={setLabel} />
      </Field>
      <Field label="API key" hint={`Only where it isn't the one that your settings have for ${name}.`}>
        <SecretInput value={apiKey} onChange={(text) => setApiKey(keyInPastedLine(text))} />
      </Field>
      <Field label="Address" hint="Only where it isn't the usual one.">
        <TextInput value={baseUrl} onChange={setBaseUrl} inputMode="url" spellCheck={false} autoComplete="off" />
      </Field>
      <div className="flex justify-end gap-2">
        {saved && <Button kind="quiet" className="mr-auto -ml-2" onClick={() => remove(saved)}>Remove</Button>}
        <Button onClick={onClose}>Cancel</Button>
        <Button kind="primary" type="submit">Save</Button>
      </div>
    </Form>
  );
}
