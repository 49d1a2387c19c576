/*
 * Collects what is known about an app that the catalogue lacks and has a connector made from it.
 * Only the name is required; the other fields go along as they are, empty ones included, and the
 * called function decides what can be built from them. Success reports the summary and closes the
 * dialog, while failure shows the summary as an error and keeps it open.
 */
import { useState } from "react";
import { generateCustomConnector } from "#connectors/catalogue/add-custom-connector.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { TextArea } from "../../../kit/fields/TextArea.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { Dialog } from "../../../kit/overlays/Dialog.tsx";

/** For an app that isn't in the list. */
export function CustomConnectorDialog({ onMade, onClose }: { onMade: (status: string) => void; onClose: () => void }) {
  const [appName, setAppName] = useState("");
  const [docsUrlOrSpec, setDocs] = useState("");
  const [ownAddress, setOwnAddress] = useState("");
  const [apiKeyOrToken, setKey] = useState("");
  // Shown under the field for the API document or website, whatever the reason of the failure.
  const [error, setError] = useState("");

  // Nothing is cleared on failure, so the owner can correct one field and try again. After success
  // the dialog closes, and the typed key goes with its state.
  async function make() {
    const { ok, summary } = await generateCustomConnector({ appName, docsUrlOrSpec, ownAddress, apiKeyOrToken });
    if (!ok) return setError(summary);
    // The summary carries Markdown marks, while the status is shown as plain text. Double
    // asterisks and backticks are taken out wherever they stand: "**Notes** uses `GET`" becomes
    // "Notes uses GET". A single asterisk stays.
    onMade(summary.replaceAll(/\*\*|`/g, ""));
    onClose();
  }

  return (
    <Dialog
      isOpen
      onClose={onClose}
      title="Add another app"
      buttons={(
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="primary" disabled={!appName.trim()} onClick={make}>Add</Button>
        </>
      )}
    >
      <div className="flex flex-col gap-4">
        <Field label="Its name"><TextInput value={appName} onChange={setAppName} /></Field>
        <Field label="Its API document, or its website" hint="With an OpenAPI or Swagger file, its address or its text, the agent asks the app directly. Else it works on the website." error={error}>
          <TextArea value={docsUrlOrSpec} onChange={setDocs} placeholder="https://…/openapi.json" />
        </Field>
        <Field label="Address of your account" hint="Only if the API document has a placeholder there, such as “your-domain”."><TextInput value={ownAddress} onChange={setOwnAddress} placeholder="https://…" /></Field>
        <Field label="Key or token" hint="For the API, if it wants one. It stays in the vault of this computer."><SecretInput value={apiKeyOrToken} onChange={setKey} /></Field>
      </div>
    </Dialog>
  );
}
