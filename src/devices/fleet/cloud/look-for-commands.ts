import { onAccountChange } from "#platform/account-identity.ts";
import { isGatewayOpen } from "#settings/ask-gateway.ts";
import { currentSettings } from "#settings/settings-store.ts";
import type { FleetCore } from "../fleet-types.ts";
import { idleHeartbeatMs } from "./cloud-operations.ts";
import { accountOf } from "./gateway-calls.ts";
import { goesByCloud } from "./goes-by-cloud.ts";

const busyMs = 4000;
/** The other device may have gone without a word. */
const longestSessionMs = 30 * 60_000;

/**
 * Looks at the gateway for what the owner's other devices want of this one: every few seconds while they work together by the cloud, else now and
 * then. Not at all while nobody is signed in. Gives back what ends it.
 */
export function lookForCommands(core: FleetCore): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  let current = 0;
  const setPace = () => {
    const pace = paceFor(core);
    if (pace === current) return;
    clearInterval(timer);
    current = pace;
    if (pace > 0) timer = setInterval(look, pace);
  };
  const look = () => {
    void core.manager.syncCloudFleetHeartbeat(current === busyMs ? "event" : "idle_5min");
    setPace();
  };
  const lookAfresh = () => {
    if (isGatewayOpen()) void core.manager.refreshStatus().then(() => core.manager.syncCloudFleetHeartbeat());
  };

  const stops = [core.subscribe(setPace), currentSettings.subscribe(setPace), onAccountChange(lookAfresh)];
  const lookWhenShown = () => {
    if (document.visibilityState === "visible") lookAfresh();
  };
  document.addEventListener("visibilitychange", lookWhenShown);
  setPace();
  return () => {
    clearInterval(timer);
    document.removeEventListener("visibilitychange", lookWhenShown);
    for (const stop of stops) stop();
  };
}

/** In milliseconds; 0 for never. */
function paceFor(core: FleetCore): number {
  if (!isGatewayOpen() || !accountOf(core)) return 0;
  const { cloudPrompts, incomingRemoteSessions } = core.getState();
  const isWorkedOn = incomingRemoteSessions.some(({ peerId, startedAt }) => !peerId && Date.now() - startedAt < longestSessionMs);
  return cloudPrompts.length > 0 || isWorkedOn || goesByCloud(core.getState()) ? busyMs : idleHeartbeatMs;
}
