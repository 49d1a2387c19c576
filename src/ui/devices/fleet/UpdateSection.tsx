import { useEffect, useState } from "react";
import { resolveAppVersion } from "#devices/fleet/app-version.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { canLookForUpdates } from "#devices/fleet/updates/update-check.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** Whether the maker has published another version. Nothing where the build knows no place for them. */
export function UpdateSection() {
  const canLook = canLookForUpdates();
  const status = useServiceState(deviceFleetManager, ({ centralUpdateStatus }) => centralUpdateStatus);
  const isWindows = useServiceState(deviceFleetManager, ({ masterAccount }) => masterAccount.os === "windows");
  const [answer, setAnswer] = useState("");
  useEffect(() => {
    if (canLook) void deviceFleetManager.checkCentralUpdates(true);
  }, [canLook]);
  if (!canLook) return null;

  async function look() {
    const isAnswered = await deviceFleetManager.checkCentralUpdates();
    setAnswer((isAnswered && deviceFleetManager.getState().lastStatusMessage) || "The maker's site doesn't answer at the moment.");
  }

  async function update() {
    // The program on a computer is installed by its owner.
    if (getShellBridge()) return void window.open(BrandConfig.downloadSiteUrl + (isWindows ? "/download/windows" : ""), "_blank", "noopener");
    showToast((await deviceFleetManager.selfUpdateThisDevice()).message);
  }

  const isNewer = status?.githubUpdateAvailable ?? false;
  return (
    <SettingsSection title="Version" hint={`This is version ${resolveAppVersion()}.${isNewer ? ` Version ${status?.githubLatestVersion} is there.` : ""}`}>
      {isNewer && status?.githubNotes && <p className="wrap-anywhere whitespace-pre-wrap">{status.githubNotes}</p>}
      <div className="flex flex-wrap gap-2">
        {isNewer && <Button kind="primary" onClick={update}>Update This Device</Button>}
        <Button onClick={look}>Look for a new version</Button>
      </div>
      {answer && <output className="text-soft">{answer}</output>}
    </SettingsSection>
  );
}
