/*
 * Shows one connector in one dialog for its whole life: connecting, replacing its key, setting
 * what the agent may do, and ending the connection. Connections and permissions are read for the
 * workspace on screen, so the same app can be connected in one project and not in another. Success
 * in connecting or ending reports through onChange and then closes; failure leaves the dialog open
 * with an error. Tier, key use and direct calls decide which of these parts are offered.
 */
import { useState } from "react";
import { reasonOf } from "#common/text/reason-of.ts";
import { connectAppConnector, disconnectAppConnector } from "#connectors/catalogue/connect-app.ts";
import { getConnectorScopes, isConnectorConnected, setConnectorScope } from "#connectors/catalogue/connections.ts";
import { hasCalls } from "#connectors/catalogue/connector-catalog.ts";
import type { ConnectorHubEntry } from "#connectors/catalogue/connector-types.ts";
import { removeCustomConnector } from "#connectors/catalogue/add-custom-connector.ts";
import { scopeLabels } from "#connectors/catalogue/default-scopes.ts";
import { workspaceOnScreen } from "#connectors/official-api/workspace.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { connectedElsewhere } from "#connectors/catalogue/connected-elsewhere.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { Switch } from "../../../kit/fields/Switch.tsx";
import { useOneRun } from "../../../kit/hooks/use-one-run.ts";
import { ConfirmDialog } from "../../../kit/overlays/ConfirmDialog.tsx";
import { Dialog } from "../../../kit/overlays/Dialog.tsx";

interface ConnectorDialogProps {
  connector: ConnectorHubEntry;
  /**
   * Called after a connection was made or ended, before onClose. A changed permission or a failure
   * doesn't call it.
   */
  onChange: (status: string) => void;
  onClose: () => void;
}

/** An app that the owner has added himself can go for good; any can leave one project. */
type Ending = "Remove" | "Disconnect";

/** Connects one app, or ends that, and says what the agent may do there. */
export function ConnectorDialog({ connector, onChange, onClose }: ConnectorDialogProps) {
  const { name, icon, shortDescription, docsUrl, secretLabel, placeholder, keyUse, tier, scopes } = connector;
  const [key, setKey] = useState("");
  const [error, setError] = useState("");
  // Read once when the dialog mounts. Later values come from what setConnectorScope returns, so
  // the switches show the stored result and not merely the click.
  const [allowed, setAllowed] = useState(() => getConnectorScopes(connector, workspaceOnScreen()));
  const isConnected = isConnectorConnected(connector, workspaceOnScreen());
  const project = projectOnScreen();
  // Asked only when the app isn't connected here, to explain why one that works in another project
  // still has to be connected.
  const elsewhere = isConnected ? "" : connectedElsewhere(connector);
  const isDirect = hasCalls(connector);
  // An app without direct calls can still take a key if it says what the key is for. Without
  // either, the key field and the permissions are left out and the agent works on the website.
  const takesKey = isDirect || keyUse !== undefined;
  const isOpenToAll = tier === "zero_config";
  const isOwn = tier === "custom_generated";
  // Kept apart from isAsking, so the question doesn't change its wording while it closes.
  const [ending, setEnding] = useState<Ending>("Disconnect");
  const [isAsking, setIsAsking] = useState(false);

  const { isRunning, start: connect } = useOneRun(async () => {
    // Where the result brings no text in found, message takes its place, so onChange gets one in
    // both cases.
    const { ok, message, found = message } = await connectAppConnector(connector, key);
    // The typed key stays in the field after a failure, ready to be corrected.
    if (!ok) return setError(message);
    onChange(found);
    onClose();
  });

  // The kind of ending is set along with the opening, because title, text and confirm button are
  // all built from it.
  function ask(wanted: Ending) {
    setEnding(wanted);
    setIsAsking(true);
  }

  // The kind comes as an argument and not from state, since an app that takes no key is
  // disconnected straight away, without the question that would set it. There is no key to lose in
  // that case.
  async function end(how: Ending) {
    try {
      // Removing passes no workspace, as it concerns the app as a whole; disconnecting names the
      // one on screen. The await sits inside the try, so a rejected promise is caught too.
      await (how === "Remove" ? removeCustomConnector(connector) : disconnectAppConnector(connector, workspaceOnScreen()));
    } catch (reason) {
      // Returning here keeps the dialog open and spares the owner a message that the app is gone.
      return setError(`The key could not be deleted: ${reasonOf(reason)}`);
    }
    onChange(`${name} is no longer connected.`);
    onClose();
  }

  // For a connected app the last button depends on the key field: "Save key" once something is
  // typed, "Close" while it is blank. An app that needs no set-up has no Disconnect, and no key
  // field while it is connected. The error shows under the key field, or as a line of its own for
  // an app that takes no key.
  return (
    <Dialog
      isOpen
      onClose={onClose}
      title={`${icon} ${name}`}
      buttons={(
        <>
          {isOwn && <Button kind="danger" onClick={() => ask("Remove")}>Remove</Button>}
          {isConnected && !isOpenToAll && <Button kind="danger" onClick={takesKey ? () => ask("Disconnect") : () => end("Disconnect")}>Disconnect</Button>}
          {!isConnected && <Button kind="primary" isBusy={isRunning} onClick={() => connect()}>{isDirect ? "Connect" : "Add"}</Button>}
          {isConnected && key.trim() && <Button kind="primary" isBusy={isRunning} onClick={() => connect()}>Save key</Button>}
          {isConnected && !key.trim() && <Button onClick={onClose}>Close</Button>}
        </>
      )}
    >
      <div className="flex flex-col gap-4">
        <p>{shortDescription}</p>
        {elsewhere && <p>{`${name} is connected for ${elsewhere}, and not for ${project?.name ?? "chats without a project"} yet.`}</p>}
        {project && !isOpenToAll && <p className="text-soft">{`This counts for ${project.name} only. Each of your projects has its own connection.`}</p>}
        {!isDirect && <p className="text-soft">The agent works on its website, with the sign-in that you have saved in the vault.</p>}
        {keyUse && <p className="text-soft">{keyUse}</p>}
        {takesKey && (
          <>
            {!isOwn && <a href={docsUrl} target="_blank" rel="noreferrer" className="w-fit text-accent hover:underline">Where to get a key</a>}
            {!(isConnected && isOpenToAll) && (
              <Form onSubmit={() => connect()}>
                <Field label={secretLabel} error={error} hint={isConnected ? "A new one takes the place of one that is saved." : "It stays in the vault of this computer."}>
                  <SecretInput value={key} onChange={setKey} placeholder={placeholder} />
                </Field>
              </Form>
            )}
            <fieldset>
              <legend className="font-medium">What the agent may do there</legend>
              {scopes.map(({ id, lockedHumanApproval }) => (
                <Switch
                  key={id}
                  label={scopeLabels[id] ?? id}
                  isOn={allowed[id] === true}
                  isDisabled={lockedHumanApproval}
                  onChange={(isOn) => setAllowed(setConnectorScope(connector, id, isOn, workspaceOnScreen()))}
                />
              ))}
            </fieldset>
          </>
        )}
        {!takesKey && error && <p role="alert" className="text-failed">{error}</p>}
        <ConfirmDialog
          isOpen={isAsking}
          title={`${ending} ${name}?`}
          text={ending === "Remove" ? "It is removed from all your projects, and its keys are deleted for good." : "A key that is saved for it is deleted for good, and has to be pasted anew to connect it again."}
          confirmLabel={ending}
          isDangerous
          onConfirm={() => void end(ending)}
          onClose={() => setIsAsking(false)}
        />
      </div>
    </Dialog>
  );
}
