/*
 * Lets the owner sign in to the cloud with an e-mail and then make links by which further
 * computers join. The device fleet manager holds the account and the state of the connection. The
 * section asks it for a fresh status when it appears, and follows its signedIn flag to show either
 * the form or the account. What the forms keep themselves is short-lived: the typed address, the
 * last problem and the last link.
 */
import { useEffect, useState } from "react";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { getAccountEmail } from "#platform/account-identity.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { closedGatewayNote } from "#settings/ask-gateway.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { CopyButton } from "../../kit/controls/CopyButton.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** The owner's computers also reach each other by the maker's cloud, wherever they are. */
export function CloudSection() {
  const isSignedIn = useServiceState(deviceFleetManager, ({ masterAccount }) => masterAccount.signedIn);
  // Runs once when the section appears, also where nothing is shown in the end, since hooks have
  // to come before the early return. The void keeps the promise from being handed to React as a
  // cleanup.
  useEffect(() => void deviceFleetManager.refreshStatus(), []);
  // Without a host that offers the login, or without a connected gateway, there is nothing to sign
  // in to, so the whole section stays away.
  if (!getShellBridge()?.fleetGoogleLogin || !isCloudGatewayConnected()) return null;
  // A note takes the place of the usual hint and also hides the form and the account, whether or
  // not the owner is signed in.
  const note = closedGatewayNote();
  return (
    <SettingsSection title="Away from home" hint={note || "Sign in with the same e-mail on each computer, and they reach each other from anywhere."}>
      {!note && (isSignedIn ? <Account /> : <SignIn />)}
    </SettingsSection>
  );
}

function SignIn() {
  // Handed over as a function, so the known address is looked up for the first render only and
  // later typing isn't overwritten.
  const [email, setEmail] = useState(getAccountEmail);
  const [problem, setProblem] = useState("");

  async function signIn() {
    // What the manager answers is shown as the field's error, and each try replaces the last
    // answer. Success isn't handled here: the form gives way once signedIn changes.
    setProblem(await deviceFleetManager.signIn(email));
  }

  return (
    <Form onSubmit={signIn} className="flex items-end gap-2">
      <div className="min-w-0 flex-1">
        <Field label="Your e-mail" error={problem}>
          <TextInput type="email" value={email} onChange={setEmail} />
        </Field>
      </div>
      <Button type="submit" disabled={!email.includes("@")}>Sign in</Button>
    </Form>
  );
}

function Account() {
  const { masterAccount, cloudFleetTierStatus: status, cloudProblem } = useServiceState(deviceFleetManager);
  // Undefined until a link has been asked for. An answer may hold a message alone, and then there
  // is no button to copy.
  const [link, setLink] = useState<{ joinUrl?: string; message: string }>();

  async function makeLink() {
    setLink(await deviceFleetManager.createMagicDeviceJoinLink());
  }

  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <span className="min-w-0 flex-1 basis-48">
          <span className="block truncate">{masterAccount.email}</span>
          <span className="block text-label text-soft">{cloudProblem || (status === "synced" && "Connected with the cloud")}</span>
        </span>
        <span className="flex gap-2">
          <Button size="small" onClick={makeLink}>Make a join link</Button>
          <Button size="small" onClick={() => deviceFleetManager.signOutGoogle()}>Sign out</Button>
        </span>
      </div>
      {link && (
        <div className="flex items-center gap-2">
          <output className="min-w-0 wrap-anywhere">{link.message}</output>
          {link.joinUrl && <CopyButton getText={() => link.joinUrl ?? ""} label="Copy the link" size="small" />}
        </div>
      )}
    </>
  );
}
