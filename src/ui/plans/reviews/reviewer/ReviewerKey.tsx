import { useState } from "react";
import type { ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import { KeyField } from "../../../docks/settings/providers/KeyField.tsx";
import { changeProvider } from "../../../docks/settings/providers/provider-changes.ts";
import { Form } from "../../../kit/fields/Form.tsx";

interface ReviewerKeyProps {
  provider: ProviderCatalogEntry;
  hasKey: boolean;
}

/** A reviewer may be chosen before he has a key, or refuse the one that is stored. */
export function ReviewerKey({ provider: { id, name }, hasKey }: ReviewerKeyProps) {
  const [typed, setTyped] = useState("");
  const [error, setError] = useState<string | null>(null);

  async function save() {
    const saved = await changeProvider(id, { apiKey: typed.trim(), enabled: true });
    setError(saved.ok ? null : saved.error);
    if (saved.ok) setTyped("");
  }

  return (
    <Form onSubmit={save}>
      <KeyField
        label={`API key for ${name}`}
        hint={hasKey ? "One is stored. A new one takes its place." : "It stays on this computer and goes to this provider only."}
        error={error}
        value={typed}
        onChange={setTyped}
        submitLabel="Save"
        canSubmit={typed.trim() !== ""}
      />
    </Form>
  );
}
