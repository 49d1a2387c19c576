import { useState } from "react";
import type { Outcome } from "#common/operations/operation-types.ts";
import { KeyField } from "../../../docks/settings/providers/KeyField.tsx";
import { Form } from "../../../kit/fields/Form.tsx";

interface ReviewerKeyProps {
  label: string;
  /** While none is stored. */
  hint: string;
  isStored: boolean;
  onSave: (key: string) => Promise<Outcome>;
}

/** A reviewer may be chosen before he has a key, or refuse the one that is stored. */
export function ReviewerKey({ label, hint, isStored, onSave }: ReviewerKeyProps) {
  const [typed, setTyped] = useState("");
  const [error, setError] = useState<string | null>(null);

  async function save() {
    const saved = await onSave(typed.trim());
    setError(saved.ok ? null : saved.error);
    if (saved.ok) setTyped("");
  }

  return (
    <Form onSubmit={save}>
      <KeyField
        label={label}
        hint={isStored ? "One is stored. A new one takes its place." : hint}
        error={error}
        value={typed}
        onChange={setTyped}
        submitLabel="Save"
        canSubmit={typed.trim() !== ""}
      />
    </Form>
  );
}
