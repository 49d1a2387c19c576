/*
 * Takes an API key for one provider, to be tested, saved or both. Testing falls back to the stored
 * key when nothing is typed, while saving needs typed text. Input goes through `keyInPastedLine`
 * on each change, so `typed` holds what that returns and not the raw paste. Errors about the key
 * itself show at the field, and the outcome of a test shows beside the buttons.
 */
import { useState } from "react";
import type { ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { ConnectionTestNote } from "../../../docks/settings/providers/ConnectionTestNote.tsx";
import { keyInPastedLine } from "../../../docks/settings/providers/detect-provider-key.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { saveReviewerKey, seatOf } from "./save-reviewer-key.ts";
import { levelOf } from "./seat-choices.ts";
import { useReviewerTest } from "./use-reviewer-test.ts";

interface ReviewerKeyFormProps {
  provider: ProviderCatalogEntry;
  onSaved: () => void;
}

/**
 * Applies to testing only. Saving has a higher minimum in `saveReviewerKey`, so a key of 12
 * characters can be tested but not saved.
 */
const shortestTriedKey = 10;

/** For a new key, or a try of the one that is stored. */
export function ReviewerKeyForm({ provider: { id, name, defaultModel }, onSaved }: ReviewerKeyFormProps) {
  const [typed, setTyped] = useState("");
  const [error, setError] = useState<string | null>(null);
  const { state, test } = useReviewerTest();

  function tryKey() {
    // Read at the click, so the test uses the settings of that moment. The model chosen there is
    // renamed because the catalogue entry has a `defaultModel` too, which steps in when none is
    // chosen.
    const { apiKey, baseUrl, defaultModel: chosenModel } = loadSettings().providers[id];
    const key = typed.trim() || apiKey.trim();
    const isTooShort = key.length < shortestTriedKey;
    // A key that is long enough also clears an error left by an earlier try or save.
    setError(isTooShort ? "Paste an API key first to test." : null);
    if (!isTooShort) void test({ provider: id, apiKey: key, modelId: chosenModel || defaultModel, baseUrl, thinkingLevel: levelOf(seatOf(id)?.id) });
  }

  async function save() {
    const saved = await saveReviewerKey(id, typed);
    setError(saved.ok ? null : saved.error);
    // A refused key leaves the form open with its text, so that it can be corrected.
    if (saved.ok) onSaved();
  }

  return (
    <Form className="flex flex-col gap-2 rounded-control border border-line bg-window p-2.5" onSubmit={save}>
      <Field label={`API key for ${name}`} hint="It stays on this computer and goes to this provider only." error={error}>
        <SecretInput value={typed} onChange={(text) => setTyped(keyInPastedLine(text))} />
      </Field>
      <div className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <ConnectionTestNote state={state} />
        </div>
        <Button isBusy={state.loading} onClick={tryKey}>
          Test
        </Button>
        <Button type="submit" kind={typed.trim() ? "primary" : "secondary"} disabled={!typed.trim()}>
          Save
        </Button>
      </div>
    </Form>
  );
}
