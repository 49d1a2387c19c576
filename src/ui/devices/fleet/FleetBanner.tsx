import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Banner } from "../../kit/layout/Banner.tsx";

/** Who works on whose computer at the moment. */
export function FleetBanner() {
  const { incomingRemoteSession: incoming, remoteControlTarget: target, remoteViewMode: mode, remoteSessionRejectedNotice: notice } =
    useServiceState(deviceFleetManager);
  return (
    <>
      {incoming && (
        <Banner tone="waiting" action={<Button size="small" onClick={() => void deviceFleetManager.rejectIncomingRemoteControl()}>Take back</Button>}>
          {`${incoming.controllerDeviceName} works on this computer.`}
        </Banner>
      )}
      {notice && <Banner tone="failed" onDismiss={deviceFleetManager.dismissRejectedNotice}>{notice.message}</Banner>}
      {target && (
        <Banner
          tone="running"
          action={
            <Button size="small" onClick={() => deviceFleetManager.setRemoteViewMode(mode === "remote" ? "local" : "remote")}>
              {mode === "remote" ? "💻 My UI" : "📡 Remote UI"}
            </Button>
          }
          onDismiss={deviceFleetManager.stopRemoteControl}
        >
          {mode === "remote" ? `What you write here, ${nameOf(target)} does.` : `This device answers itself. ${nameOf(target)} is still connected.`}
        </Banner>
      )}
    </>
  );
}
