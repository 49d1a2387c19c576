/*
 * Holds two separate links to other computers in one fold: a public address for the app, and
 * joining a studio elsewhere. Both read their standing from the browser agent's state and change
 * it through the bridge actions, so the view follows what really holds and not what was clicked.
 */
import { useState } from "react";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { tunnelTarget } from "#agent/ide-bridge/bridge-methods.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { CopyButton } from "../../kit/controls/CopyButton.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { SecretInput } from "../../kit/fields/SecretInput.tsx";
import { Switch } from "../../kit/fields/Switch.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { Fold } from "../../kit/layout/Fold.tsx";
import { joinOtherStudio, leaveOtherStudio, showAppToOthers } from "./bridge-actions.ts";

/** Programs and people on other computers. */
export function OtherWays() {
  // The public address needs a shell that can open a tunnel, so its switch is left out without
  // that method. Joining another studio is offered either way.
  return (
    <Fold label="Other computers">
      {getShellBridge()?.bridgeStartAppTunnel && <PublicApp />}
      <OtherStudio />
    </Fold>
  );
}

function PublicApp() {
  const { appTunnelActive, appTunnelUrl } = useBrowserAgent((state) => ({ appTunnelActive: state.appTunnelActive, appTunnelUrl: state.appTunnelUrl }));
  // What is public may belong to another project than the one on screen.
  const target = useBrowserAgent(() => agent.appTunnelTarget || tunnelTarget(agent, "", projectOnScreen()));
  // Locks the switch from the click until the action has finished, so a second change can't start
  // in between. The switch itself turns with `appTunnelActive`, not with the click.
  const [isBusy, setIsBusy] = useState(false);

  async function change(isShown: boolean) {
    setIsBusy(true);
    await showAppToOthers(isShown);
    setIsBusy(false);
  }

  return (
    <div>
      <Switch
        label="Show the app to others"
        hint={`Gives ${target} an address that anybody can open.`}
        isOn={appTunnelActive}
        isDisabled={isBusy}
        onChange={(isOn) => void change(isOn)}
      />
      {appTunnelActive && (
        <p className="flex items-center gap-1">
          <a href={appTunnelUrl} target="_blank" rel="noreferrer" className="min-w-0 truncate underline">{appTunnelUrl}</a>
          <CopyButton size="small" label="Copy the address" getText={() => appTunnelUrl} />
        </p>
      )}
    </div>
  );
}

function OtherStudio() {
  // An address here means a studio is joined, and the form gives way to the leave button. The
  // early return comes after the state hooks, so their order holds in both views.
  const remote = useBrowserAgent(({ remoteBridgeUrl }) => remoteBridgeUrl);
  const [address, setAddress] = useState("");
  const [token, setToken] = useState("");
  const [error, setError] = useState("");
  if (remote) {
    return (
      <div className="flex items-center gap-2">
        <p className="min-w-0 flex-1 wrap-anywhere">{`Tasks go to the studio at ${remote}.`}</p>
        <Button onClick={leaveOtherStudio}>Leave it</Button>
      </div>
    );
  }

  // The action answers with the text of the problem, and "" means it worked. That text goes
  // straight into the field's error, so success also clears an earlier one. The key is wiped only
  // on success; after a failure it stays for another try. The address is trimmed before it is
  // sent, the key is passed on as typed.
  async function join() {
    const problem = await joinOtherStudio(address.trim(), token);
    setError(problem);
    if (!problem) setToken("");
  }

  return (
    <Form onSubmit={join} className="flex flex-col gap-3">
      <Field label="A studio on another computer" hint="Your tasks then go to the coding program there." error={error}>
        <TextInput value={address} onChange={setAddress} placeholder="https://" />
      </Field>
      <Field label="Its key" hint="You get it there, in the tab “Coding”.">
        <SecretInput value={token} onChange={setToken} />
      </Field>
      <Button type="submit" className="self-start">Join</Button>
    </Form>
  );
}
