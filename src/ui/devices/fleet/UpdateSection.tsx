/*
 * Tells which version runs here and whether a newer one is known, and brings that to this device
 * or to the others. What is known comes from the fleet manager, which is asked to check as soon as
 * the section appears, if looking is possible here. While a check or a push runs, the line at the
 * bottom follows the manager's status message; after that it shows the answer kept here, which the
 * buttons' steps fill in when they end.
 */
import { useEffect, useState } from "react";
import { resolveAppVersion } from "#devices/fleet/app-version.ts";
import { deviceFleetManager, fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import { canLookForUpdates } from "#devices/fleet/updates/update-check.ts";
import { takesUpdates } from "#devices/fleet/updates/update-push.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** Which version runs here, whether there is another one, and what brings that to the owner's devices. */
export function UpdateSection() {
  const canLook = canLookForUpdates();
  const { centralUpdateStatus: status, isPushingUpdate, isCheckingUpdates, masterAccount, activeDaraVorDevices: devices, lastStatusMessage } = useServiceState(deviceFleetManager);
  /** The status line may tell of something else before and afterwards. */
  const [answer, setAnswer] = useState("");
  // The outcome of this first check isn't copied into the answer, so the line at the bottom is
  // empty again once it is over.
  useEffect(() => {
    if (canLook) void deviceFleetManager.checkCentralUpdates(true);
  }, [canLook]);
  // One device that takes updates is enough for the button that pushes to all.
  const hasOthers = devices.some((device) => takesUpdates(fleetCore, device));
  const shell = getShellBridge();
  // While no status is known, this counts as no newer version.
  const isNewer = status?.githubUpdateAvailable ?? false;
  // A shell without fleetSelfUpdate can't replace itself, so the button opens the downloads there.
  // Where there is no shell at all, this is false and the manager's own update is called.
  const isOwnWork = shell !== null && !shell.fleetSelfUpdate;

  // The message is read from the state after the check, since the one from the render is older
  // than the check.
  async function look() {
    await deviceFleetManager.checkCentralUpdates();
    setAnswer(deviceFleetManager.getState().lastStatusMessage ?? "");
  }

  // Gets the manager's method itself and calls it without the manager in front, so a method passed
  // here must not rely on "this".
  async function update(work: () => Promise<{ message: string }>) {
    setAnswer((await work()).message);
  }

  // Windows has a download page of its own; every other system gets the site's front page. With
  // noopener the new page has no handle on this window.
  const openDownloads = () => void window.open(BrandConfig.downloadSiteUrl + (masterAccount.os === "windows" ? "/download/windows" : ""), "_blank", "noopener");
  // A problem in the status takes the place of the button for this device, and its text is shown
  // instead. The button for the others doesn't depend on it.
  return (
    <SettingsSection title="Version" hint={`This is version ${resolveAppVersion()}.${isNewer ? ` Version ${status?.githubLatestVersion} is there.` : ""}`}>
      {isNewer && status?.githubNotes && <p className="wrap-anywhere whitespace-pre-wrap">{status.githubNotes}</p>}
      {isNewer && status?.problem && <p className="wrap-anywhere">{status.problem}</p>}
      <div className="flex flex-wrap gap-2">
        {isNewer && !status?.problem && (
          <Button kind="primary" disabled={isPushingUpdate} onClick={() => (isOwnWork ? openDownloads() : update(deviceFleetManager.selfUpdateThisDevice))}>Update This Device</Button>
        )}
        {hasOthers && <Button disabled={isPushingUpdate} onClick={() => update(deviceFleetManager.pushUpdateToAllDevices)}>Push Update to All Devices</Button>}
        {canLook && <Button onClick={look}>Look for a new version</Button>}
      </div>
      <output className="whitespace-pre-line wrap-anywhere text-soft">{isPushingUpdate || isCheckingUpdates ? lastStatusMessage : answer}</output>
    </SettingsSection>
  );
}
