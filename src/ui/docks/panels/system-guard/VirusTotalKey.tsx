/*
 * A folded form that saves, replaces or forgets the VirusTotal key. The typed text lives here,
 * while the saved key belongs to the parent, which hears of a change only after saving has
 * succeeded. Submitting an empty field is how a key is forgotten.
 */
import { useState } from "react";
import { reasonOf } from "#common/text/reason-of.ts";
import { saveVirusTotalKey } from "#workbench/system-guard/virus-total.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { Fold } from "../../../kit/layout/Fold.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";

export function VirusTotalKey({ saved, onSaved }: { saved: string; onSaved: (key: string) => void }) {
  const [key, setKey] = useState("");

  async function save() {
    try {
      // Comes first, because a failure jumps to the catch: the parent then keeps the old key and
      // the typed text stays for another try.
      await saveVirusTotalKey(key);
      // Trimmed, so a field of blanks reaches the parent as "", its sign for no key.
      onSaved(key.trim());
      setKey("");
      // Still reads the submitted text, as setKey changes the value only for the next render.
      showToast(key.trim() ? "The key is in the vault." : "The key is forgotten.");
    } catch (error) {
      showToast(reasonOf(error), { tone: "failed" });
    }
  }

  return (
    <Fold label="VirusTotal">
      <Form onSubmit={save} className="flex flex-col gap-2">
        <Field label={saved ? "Replace the API key" : "API key"} hint="With it, you can ask what virus scanners say of a flagged program. Only its hash leaves this computer.">
          <SecretInput value={key} onChange={setKey} placeholder={saved ? "Saved. Leave it empty to forget it." : ""} />
        </Field>
        <div><Button type="submit">{saved && !key.trim() ? "Forget the key" : "Save"}</Button></div>
      </Form>
    </Fold>
  );
}
