/*
 * Connects a watch by Bluetooth and then offers to put the app on it. What it shows depends on the
 * browser first and on the hub's connected watch second. Both actions go through run, which keeps
 * the button busy and reports the outcome.
 */
import { useState } from "react";
import { hasBluetooth } from "#devices/smart/ble-watch.ts";
import { askFromWatch } from "#devices/smart/ask-from-watch.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** A watch that takes programs, by Bluetooth. The browser lets only the owner's own click connect it. */
export function WatchRow() {
  const name = useServiceState(smartDeviceHub, ({ bleConnectedWatchName }) => bleConnectedWatchName);
  // Without a reading, or with 0, the row shows the name alone.
  const heartRate = useServiceState(smartDeviceHub, ({ biometricState }) => biometricState.heartRate);
  const [isBusy, setIsBusy] = useState(false);

  // Takes a promise that has already begun. The browser's device chooser needs the click itself,
  // so the hub must be called within it and not after an await.
  async function run(step: Promise<{ ok: boolean; message: string }>) {
    setIsBusy(true);
    const { ok, message } = await step;
    setIsBusy(false);
    showToast(message, ok ? { tone: "done" } : { tone: "failed" });
  }
  // Turns the hub's answer, with a name or an error, into the ok and message that run expects.
  const connect = async () => {
    const answer = await smartDeviceHub.pairBluetoothWatch(askFromWatch);
    return answer.ok ? { ok: true, message: `${answer.name} is connected.` } : { ok: false, message: answer.error };
  };

  // Plain HTTP allows no Bluetooth in any browser.
  if (!hasBluetooth() && !isSecureContext) return null;
  if (!hasBluetooth()) return <p className="text-soft">A watch needs a browser with Bluetooth: Chrome or Edge.</p>;
  // Once the hub reports a name, the row changes by itself; nothing is set here.
  if (!name) return <Button className="self-start" isBusy={isBusy} onClick={() => void run(connect())}>Connect a watch</Button>;
  return (
    <div className="flex flex-wrap items-center gap-2">
      <span className="min-w-40 flex-1">{heartRate ? `${name}, ${heartRate} beats a minute` : name}</span>
      <Button size="small" disabled={isBusy} onClick={() => void run(smartDeviceHub.flashWatchAppOverBluetooth())}>Put the app on it</Button>
    </div>
  );
}
