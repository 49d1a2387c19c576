import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { AskedThere } from "#common/fleet/door-protocol.ts";
import { fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { homeComputer } from "#devices/fleet/home-computer.ts";
import { followQuestionsAt } from "#devices/fleet/remote/questions-at-home.ts";
import { loadHomeBasePairing } from "#models/home-base/home-base-pairing.ts";

/** Asks the owner here what another of his devices wants to know. */
export function askForDevice(name: string, text: string, over: AbortSignal, asked?: AskedThere): Promise<boolean> {
  // Beside its card, the text is for the details, and the card has said why he is asked.
  const reasons = asked?.card.why.split("\n") ?? [];
  const description = asked ? text.split("\n").filter((line) => !line || !reasons.includes(line)).join("\n").trim() : `${name} asks:\n${text}`;
  return dockedBrowserAgent.requestMandatoryApproval({ tool: "remote_control_device" }, description, over, {
    isAboutPage: false, card: asked?.card, site: asked?.site || name, chat: asked?.chat,
  });
}

/** Whatever a phone's computer asks the owner, until the signal ends, or the computer doesn't know this phone any more. */
export async function askForHomeComputer(signal: AbortSignal): Promise<void> {
  const pairing = loadHomeBasePairing();
  if (!pairing?.studio) return;
  const computer = homeComputer(pairing);
  await followQuestionsAt(fleetCore, computer, (text, over, asked) => askForDevice(nameOf(computer), text, over, asked), signal);
}
