/*
 * Shows which computer is tied to this device and what it does at the moment, with a button that
 * starts or stops the remote control. All of it is derived from deviceFleetManager's state at each
 * render, so a click only calls the manager and the new text follows from there.
 */
import { Monitor } from "lucide-react";
import { pairPagePath } from "#common/fleet/door-protocol.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

const notEncrypted =
  "This connection isn't encrypted. Others in your network could read along, and the microphone stays off.";

/** What a phone shows of the computer that works for it. */
export function HomeComputerSection() {
  const { activeDaraVorDevices, remoteControlTarget: target, remoteViewMode: mode, remoteProblem: problem } = useServiceState(deviceFleetManager);
  // The computer under control comes first; otherwise it is the first active device that isn't
  // this one. With neither, the section is left out.
  const computer = target ?? activeDaraVorDevices.find(({ isThisDevice }) => !isThisDevice);
  if (!computer) return null;
  const task = mode === "remote" ? "Does what you write here." : "Is connected, but this device answers itself.";
  // A problem hides everything else. Without one, a target in "remote" mode gives "Does what you
  // write here.", a target in another mode says that this device answers itself, and no target
  // gives the last text.
  const state = problem?.message ?? (target ? task : "Doesn't work for this device at the moment.");
  return (
    <SettingsSection title="Your computer" hint={isSecureContext ? undefined : notEncrypted}>
      <div className="flex items-center gap-2">
        <Monitor aria-hidden className="size-4 text-soft" />
        <span className="min-w-0 flex-1">
          <span className="block truncate">{nameOf(computer)}</span>
          <span className="block text-label text-soft">{state}</span>
        </span>
        <Button size="small" onClick={() => (target ? deviceFleetManager.stopRemoteControl() : deviceFleetManager.startRemoteControl(computer))}>
          {target ? "Stop working on it" : "Work on it"}
        </Button>
      </div>
      <Button className="self-start" onClick={() => location.assign(pairPagePath)}>Connect with a new code</Button>
    </SettingsSection>
  );
}
