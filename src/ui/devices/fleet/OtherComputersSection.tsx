/*
 * Lists the owner's other computers and lets him look for them, connect one, work on it, forget it
 * or update it. The devices, the target and the running scan come from the fleet manager; the
 * section itself holds only what is typed and the last answer. A row whose computer still needs a
 * code calls back with its endpoint, and that opens the same form as the button for an address
 * does, only filled in. Looking and connecting both end by copying the manager's status message
 * into the answer.
 */
import { Laptop, Monitor, Trash2 } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { deviceFleetManager, fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import type { UnifiedDeviceEntry } from "#devices/fleet/fleet-types.ts";
import { isStranger as isStrange, readPeers } from "#devices/fleet/known-peers.ts";
import { takesUpdates } from "#devices/fleet/updates/update-push.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** The owner's other computers: this one can let them work. */
export function OtherComputersSection() {
  const { isScanning, masterAccount, remoteControlTarget } = useServiceState(deviceFleetManager);
  const [typedName, setName] = useState<string>();
  // Until something is typed, the field follows the name in the account. An emptied field is ""
  // and not undefined, so it stays empty and the old name doesn't jump back in.
  const name = typedName ?? masterAccount.deviceName;
  /** Null while he connects none. */
  const [address, setAddress] = useState<string | null>(null);
  const [code, setCode] = useState("");
  /** The status line may tell of something else before and afterwards. */
  const [answer, setAnswer] = useState("");
  // Asks for the state anew, because it is called after an await, when the values from the render
  // are those from before the step.
  const readAnswer = () => setAnswer(deviceFleetManager.getState().lastStatusMessage ?? "");
  // The service runs in one window, and this may be another.
  useEffect(() => void readPeers(fleetCore), []);
  // Worked out in each render and not subscribed to by itself; the subscription to the manager's
  // state above is what brings a new render.
  const devices = deviceFleetManager.getUnifiedGoogleProfileDevices().filter(({ isThisDevice }) => !isThisDevice);

  // The button that asked for them is gone, or far away.
  const codeField = useRef<HTMLInputElement>(null);
  const addressField = useRef<HTMLInputElement>(null);
  // Opens the form and puts the focus into it. The fields exist only once the address isn't null,
  // so flushSync has to draw them first; without it both refs would still be empty in the next
  // line. With an endpoint given only the code is lacking, so that field gets the focus; with ""
  // it is the address field.
  function ask(forAddress: string) {
    flushSync(() => setAddress(forAddress));
    (forAddress ? codeField : addressField).current?.focus();
  }

  // The answer is read only when the search is over, so it tells of this search and not of what
  // went before.
  async function look() {
    await deviceFleetManager.discoverDevices(true);
    readAnswer();
  }

  // Success closes the form and clears the code, so that the next computer starts with an empty
  // one. After a failure both entries stay and can be corrected. The answer is read in either
  // case.
  async function connect() {
    if (await deviceFleetManager.connectRemoteDeviceByUrl(address ?? "", undefined, code)) {
      setAddress(null);
      setCode("");
    }
    readAnswer();
  }

  // Connect waits until both fields hold more than spaces. Rename compares without the spaces
  // around the name: "Desk " counts as "Desk", and is no change if the computer has that name
  // already.
  return (
    <SettingsSection title="Your other computers" hint="What you write here, another computer does. The studio has to be open there, too.">
      {devices.length > 0 && (
        <ul aria-label="Other computers" className="flex flex-col gap-1">
          {devices.map((device) => (
            <OtherComputer key={device.id} device={device} isTarget={remoteControlTarget?.id === device.id} onConnect={ask} />
          ))}
        </ul>
      )}
      <div className="flex flex-wrap gap-2">
        <Button isBusy={isScanning} onClick={() => void look()}>Look for them</Button>
        {address === null && <Button onClick={() => ask("")}>Enter an address</Button>}
      </div>
      {address !== null && (
        <Form onSubmit={connect} className="flex flex-wrap items-end gap-2">
          <div className="min-w-48 flex-1">
            <Field label="Address of another computer">
              <TextInput ref={addressField} value={address} onChange={setAddress} placeholder="192.168.1.20" />
            </Field>
          </div>
          <div className="w-28">
            <Field label="Its code">
              <TextInput ref={codeField} value={code} onChange={setCode} inputMode="numeric" placeholder="000 000" />
            </Field>
          </div>
          <Button type="submit" disabled={!address.trim() || !code.trim()}>Connect</Button>
          <p className="basis-full text-soft">The code stands there under Settings, Devices, “Connect a device”.</p>
        </Form>
      )}
      {answer && <output className="text-soft">{answer}</output>}
      <Form onSubmit={() => deviceFleetManager.updateLocalDeviceName(name)} className="flex items-end gap-2">
        <div className="min-w-0 flex-1">
          <Field label="This computer's name">
            <TextInput value={name} onChange={setName} />
          </Field>
        </div>
        <Button type="submit" disabled={!name.trim() || name.trim() === masterAccount.deviceName}>Rename</Button>
      </Form>
    </SettingsSection>
  );
}

/**
 * A refusal is expected as an answer with ok false, whose message is shown just like that of a
 * success, only in another tone.
 */
async function update(device: FleetDevice) {
  const { ok, message } = await deviceFleetManager.pushUpdateToSingleDevice(device);
  showToast(message, ok ? {} : { tone: "failed" });
}

interface OtherComputerProps {
  device: UnifiedDeviceEntry;
  isTarget: boolean;
  /**
   * Gets the endpoint for the form, or "" where there is none, and then the form asks for the
   * address first.
   */
  onConnect: (address: string) => void;
}

/**
 * One row, whose buttons hang on vyraNode: without it there are none. A stranger is offered the
 * form for its code, any other node can be worked on. Whether Update is there is decided apart
 * from that.
 */
function OtherComputer({ device: { id, name, deviceCategory, status, ipOrStatusLabel, appVersion, updateAvailable, vyraNode }, isTarget, onConnect }: OtherComputerProps) {
  // One flag for the whole fleet: while a push to one computer runs, Update is disabled in every
  // row.
  const isPushing = useServiceState(deviceFleetManager, ({ isPushingUpdate }) => isPushingUpdate);
  const Sign = deviceCategory === "computer" ? Monitor : Laptop;
  // Without a node this is the missing node itself and not false. It draws nothing either way, but
  // the branch for known computers has to test vyraNode once more.
  const isStranger = vyraNode && isStrange(vyraNode);
  return (
    <li className="flex items-center gap-2">
      <Sign aria-hidden className="size-4 text-soft" />
      <span className="min-w-0 flex-1">
        <span className="block truncate">{name}</span>
        <span className="block truncate text-label text-soft">{`v${appVersion} • ${status === "offline" ? "Not in this network at the moment" : ipOrStatusLabel}`}</span>
      </span>
      {isStranger && <Button size="small" onClick={() => onConnect(vyraNode?.endpoint ?? "")}>Enter its code</Button>}
      {vyraNode && !isStranger && (
        <>
          <Button size="small" onClick={() => (isTarget ? deviceFleetManager.stopRemoteControl() : deviceFleetManager.startRemoteControl(vyraNode))}>
            {isTarget ? "Stop working on it" : "Work on it"}
          </Button>
          {/* The gateway would bring it back. */}
          {vyraNode.endpoint.startsWith("http") && <IconButton icon={Trash2} label={`Forget ${name}`} size="small" onClick={() => deviceFleetManager.forgetDevice(id)} />}
        </>
      )}
      {vyraNode && updateAvailable && takesUpdates(fleetCore, vyraNode) && (
        <Button size="small" disabled={isPushing} onClick={() => void update(vyraNode)}>Update</Button>
      )}
    </li>
  );
}
