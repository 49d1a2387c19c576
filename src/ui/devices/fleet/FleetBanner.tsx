/*
 * Shows banners for remote work in both directions: devices connected to this computer, a notice
 * that a session was rejected, and the computer this device works on. The fleet manager holds all
 * three, and the buttons act on it, so a banner comes and goes with its state. The chat store adds
 * whether a connected device is at work right now. For the target, the banner depends on whether
 * it can be reached, by which way, and which view is chosen.
 */
import { Bot, Ellipsis, Eye, Monitor, Unplug } from "lucide-react";
import { useState } from "react";
import { pairPagePath } from "#common/fleet/door-protocol.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { goesByCloud } from "#devices/fleet/cloud/goes-by-cloud.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import type { IncomingRemoteSession } from "#devices/fleet/fleet-types.ts";
import { chatOfDevice } from "#devices/fleet/remote/chat-names.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { WaitingBanner } from "../../phone/WaitingBanner.tsx";
import { openSettings } from "../../docks/settings/settings-view.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Banner } from "../../kit/layout/Banner.tsx";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { OtherComputerDialog } from "./OtherComputerDialog.tsx";
import { openRemoteScreenWindow, pushActiveBotToRemote } from "./remote-view-controls.ts";

/** Who works on whose computer at the moment. */
export function FleetBanner() {
  const { incomingRemoteSessions: incoming, remoteControlTarget: target, remoteSessionRejectedNotice: notice } = useServiceState(deviceFleetManager);
  // An empty text stands for no busy chat, so the comparison below needs no check of its own.
  const busyChat = useServiceState(chatStore, ({ busySessionId }) => busySessionId ?? "");
  // Chats begun from another device carry a name that starts with that device's, so a matching
  // start of the busy chat's id means that this device is the one at work. The peer id goes first,
  // and the controller's id steps in where there is none.
  const isAtWork = ({ peerId, controllerDeviceId }: IncomingRemoteSession) => busyChat.startsWith(chatOfDevice(peerId ?? controllerDeviceId));
  return (
    <>
      {incoming.map((session) => (
        <Banner
          key={session.sessionId}
          tone={isAtWork(session) ? "waiting" : "neutral"}
          action={<Button size="small" onClick={() => deviceFleetManager.rejectIncomingRemoteControl(session)}>Take back</Button>}
        >
          {`${session.controllerDeviceName} ${isAtWork(session) ? "works on" : "is connected to"} this computer.`}
        </Banner>
      ))}
      {notice && (
        <Banner tone="failed" action={<AskAgain deviceId={notice.rejectedByDeviceId} />} onDismiss={deviceFleetManager.dismissRejectedNotice}>
          {notice.message}
        </Banner>
      )}
      {target && <TargetBanner />}
    </>
  );
}

/** The owner may have taken it back by mistake, or needs it again. */
function AskAgain({ deviceId }: { deviceId: string }) {
  // The notice knows only an id, while starting again takes the whole device. If it is no longer
  // among the active ones, no button appears.
  const device = useServiceState(deviceFleetManager, ({ activeDaraVorDevices }) => activeDaraVorDevices.find(({ id }) => id === deviceId));
  return device && <Button size="small" onClick={() => deviceFleetManager.startRemoteControl(device)}>Work on it again</Button>;
}

function TargetBanner() {
  const { remoteControlTarget: target, remoteViewMode: mode, remoteProblem: problem } = useServiceState(deviceFleetManager);
  // Read apart from the fields above, since the way by cloud is worked out from the manager's
  // state by goesByCloud.
  const isByCloud = useServiceState(deviceFleetManager, goesByCloud);
  const [isLookedAt, setLookedAt] = useState(false);
  // Comes after the hooks, which have to run in the same order on each render. It also lets the
  // code below rely on a target.
  if (!target) return null;
  const name = nameOf(target);
  // A problem alone doesn't cut the computer off as long as the cloud still reaches it. With a
  // problem and the cloud, the running banner stays and the menu keeps the screen and the bot;
  // with a problem and no cloud, only stopping is left.
  const isOutOfReach = problem !== undefined && !isByCloud;
  // With a host, pairing is done in the settings. A browser without one has to leave for the
  // pairing page.
  const connectAgain = () => (getShellBridge() ? openSettings("devices") : location.assign(pairPagePath));
  // Built once for both banners below, so that stopping is possible in either state. Seeing what
  // the computer does asks for more than the other entries: no problem at all, and a way that
  // isn't the cloud.
  const menu = (
    <>
      <Menu
        align="end"
        trigger={<IconButton icon={Ellipsis} label={`More for ${name}`} size="small" />}
        entries={[
          ...(problem || isByCloud ? [] : [{ label: `See what ${name} does`, icon: Eye, onSelect: () => setLookedAt(true) }]),
          ...(isOutOfReach ? [] : [{ label: `Show the screen of ${name}`, icon: Monitor, onSelect: openRemoteScreenWindow }]),
          // A phone's bots are those of its computer.
          ...(isOutOfReach || isPairedPhone() ? [] : [{ label: "Let my bot work there", icon: Bot, onSelect: () => void pushActiveBotToRemote() }]),
          ...(isOutOfReach ? [] : ["line" as const]),
          { label: `Stop working on ${name}`, icon: Unplug, onSelect: deviceFleetManager.stopRemoteControl },
        ]}
      />
      <OtherComputerDialog computer={target} isOpen={isLookedAt} onClose={() => setLookedAt(false)} />
    </>
  );
  // Stands before the phone's case below, so a phone, too, learns that its computer can't be
  // reached. The name goes in front only if the message doesn't begin with it, or it would be read
  // twice.
  if (problem && isOutOfReach) {
    return (
      <Banner tone="failed" action={<>{problem.mustPair && <Button size="small" onClick={connectAgain}>Connect again</Button>}{menu}</>}>
        {problem.message.startsWith(name) ? problem.message : `${name}: ${problem.message}`}
      </Banner>
    );
  }
  // There, working on it is the usual, and has no room to be said all the time.
  if (isPairedPhone() && mode === "remote") return <WaitingBanner />;
  // The button names the view it leads to, not the present one: in "remote" it offers the own
  // view, and otherwise the way back. A paired phone gets here only outside "remote". Changing the
  // view doesn't end the connection, which is what the menu's last entry is for.
  return (
    <Banner
      tone="running"
      action={
        <>
          <Button size="small" onClick={() => deviceFleetManager.setRemoteViewMode(mode === "remote" ? "local" : "remote")}>
            {mode === "remote" ? "💻 My UI" : "📡 Remote UI"}
          </Button>
          {menu}
        </>
      }
    >
      {mode === "remote" ? `What you write here, ${target.activeBotName ? `${target.activeBotName} on ${name}` : name} does.${isByCloud ? " It is reached by the cloud." : ""}` : `This device answers itself. ${name} is still connected.`}
    </Banner>
  );
}
