import type { BotManagerCore } from "../manager/bot-manager-core.ts";

const pollMs = 1500;

/** Notices a game controller that comes or goes. Gives back what ends that. */
export function startDualSenseGamepadPolling(core: BotManagerCore): () => void {
  const look = () => {
    const pad = connectedPads()[0];
    const { dualSenseConnected } = core.getState();
    if (Boolean(pad) === dualSenseConnected) return;
    core.change(() => ({ dualSenseConnected: Boolean(pad), dualSenseName: pad ? pad.id || "PS5 DualSense Wireless Controller" : null }));
    core.emit();
  };
  const timer = setInterval(look, pollMs);
  return () => clearInterval(timer);
}

/** Only some controllers can. */
export function pulseDualSenseControllerRumble(duration = 280): void {
  const actuator = connectedPads().find((pad) => pad.vibrationActuator)?.vibrationActuator;
  void actuator?.playEffect("dual-rumble", { startDelay: 0, duration, weakMagnitude: 0.75, strongMagnitude: 0.95 }).catch(() => {});
}

/** Some pages may not ask for them. */
function connectedPads(): Gamepad[] {
  try {
    return navigator.getGamepads().filter((pad) => pad !== null);
  } catch {
    return [];
  }
}
