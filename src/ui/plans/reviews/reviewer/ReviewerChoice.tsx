/*
 * Lets the user choose the reviewer, his model and the depth of his thinking, and give him a key
 * where he needs one. The settings are the only source of what is shown: each choice is written
 * there and comes back through the subscription. The one thing kept locally is which profile is
 * being edited; while it is set, the profile form takes the place of all the choices. What is
 * offered depends on the source, since one without models gets only a button to set one up.
 */
import { Pencil, Plus } from "lucide-react";
import { useState } from "react";
import { chosenProfileId, chosenReviewer } from "#plans/reviews/reviewer/chosen-reviewer.ts";
import { resolveReviewerTarget } from "#plans/reviews/reviewer/reviewer-target.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { changeProvider, ownKeyProviders } from "../../../docks/settings/providers/provider-changes.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { SegmentedControl } from "../../../kit/fields/SegmentedControl.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { levelOptions } from "../../council/council-words.ts";
import { hasModels, reviewerModels, reviewerSources } from "./reviewer-options.ts";
import { ReviewerKey } from "./ReviewerKey.tsx";
import { ReviewerProfileForm } from "./ReviewerProfileForm.tsx";

/**
 * The control wants its text under "label", and the short wording fits its segments. The values
 * remain those that the settings store.
 */
const levels = levelOptions.map(({ value, short }) => ({ value, label: short }));

/** Who reviews plans and answers questions about them. Each choice is saved at once. */
export function ReviewerChoice() {
  const settings = useServiceState(currentSettings);
  const { source } = chosenReviewer(settings);
  // Set only while the chosen model is a profile of the user's own; it decides whether the pencil
  // button appears.
  const profileId = chosenProfileId(settings);
  /** "" for a new one. */
  const [edited, setEdited] = useState<string | null>(null);
  // Compared with null, because "" is falsy and yet has to open the form for a new profile. This
  // return must stay below the hooks above, as React needs the same hooks on every render.
  if (edited !== null) return <ReviewerProfileForm profileId={edited} onClose={() => setEdited(null)} />;

  // Needs || and not ??, since a change of reviewer stores "" as the model. The resolver then
  // names the model for the current source, so that the select has something to show.
  const model = settings.planReviewModel || resolveReviewerTarget(settings, { providerOverride: source }).model;
  // The key field is for providers that take a key of the user's own. With a profile chosen it is
  // left out, as a profile can carry its own key, which is changed in its form.
  const keyed = profileId ? undefined : ownKeyProviders.find(({ id }) => id === source);
  return (
    <div className="flex flex-col gap-3">
      <Field label="Reviewer">
        <Select
          options={reviewerSources(settings)}
          value={source}
          // A model that was chosen for one provider is unknown to another.
          onChange={(planReviewSource) => void updateSettings((current) => ({ ...current, planReviewSource, planReviewModel: "" }))}
        />
      </Field>
      {keyed && (
        <ReviewerKey
          key={keyed.id}
          label={`API key for ${keyed.name}`}
          hint="It stays on this computer and goes to this provider only."
          isStored={settings.providers[keyed.id].apiKey.trim() !== ""}
          onSave={(apiKey) => changeProvider(keyed.id, { apiKey, enabled: true })}
        />
      )}
      {!hasModels(source) && (
        <Button kind="quiet" icon={Plus} className="-ml-2 self-start" onClick={() => setEdited("")}>Set up a model of your own</Button>
      )}
      {hasModels(source) && (
        <>
          <div className="flex items-end gap-1">
            <div className="min-w-0 flex-1">
              <Field label="Model">
                <Select
                  options={reviewerModels(settings)}
                  value={model}
                  onChange={(planReviewModel) => void updateSettings((current) => ({ ...current, planReviewModel }))}
                />
              </Field>
            </div>
            {profileId && <IconButton icon={Pencil} label="Change this model" onClick={() => setEdited(profileId)} />}
            <IconButton icon={Plus} label="Add another model" onClick={() => setEdited("")} />
          </div>
          <Field label="Depth">
            <SegmentedControl
              label="Depth"
              options={levels}
              value={levels.find(({ value }) => value === settings.planReviewThinkingLevel)?.value ?? "medium"}
              onChange={(planReviewThinkingLevel) => void updateSettings((current) => ({ ...current, planReviewThinkingLevel }))}
            />
          </Field>
        </>
      )}
    </div>
  );
}
