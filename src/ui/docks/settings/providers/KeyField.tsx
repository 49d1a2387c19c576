/*
 * Draws the input for a key beside its submit button, while the parent holds the value and decides
 * when it can be sent.
 */
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { keyInPastedLine } from "./detect-provider-key.ts";

interface KeyFieldProps {
  label: string;
  hint: string;
  error?: string | null;
  value: string;
  /**
   * Gets what keyInPastedLine makes of the text, not the raw text, so a parent sees the same
   * `value` that it is given here.
   */
  onChange: (key: string) => void;
  submitLabel: string;
  canSubmit: boolean;
  isBusy?: boolean;
}

/** A key and the button that saves it, within a form. */
export function KeyField({ label, hint, error, value, onChange, submitLabel, canSubmit, isBusy = false }: KeyFieldProps) {
  // The button has no handler of its own: as a submit button, it leaves the saving to the form
  // around it.
  return (
    <Field label={label} hint={hint} error={error}>
      <span className="flex flex-wrap justify-end gap-2">
        <span className="min-w-48 flex-1">
          <SecretInput value={value} onChange={(text) => onChange(keyInPastedLine(text))} />
        </span>
        <Button kind={canSubmit ? "primary" : "secondary"} type="submit" disabled={!canSubmit} isBusy={isBusy}>
          {submitLabel}
        </Button>
      </span>
    </Field>
  );
}
