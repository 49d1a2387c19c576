import { parseWebAddress } from "#common/net/address.ts";

/** What any television can be told. Not each of them knows every word. */
export type TelevisionCommand =
  | "power_on" | "power_off" | "volume_up" | "volume_down" | "mute" | "unmute" | "home" | "back" | "play" | "pause" | "stop" | "open" | "say";

export interface TelevisionOrder {
  ip: string;
  port: number | undefined;
  command: TelevisionCommand;
  /** For "open". */
  url: string;
  /** For "say". */
  text: string;
}

/** Rejects with a reason in words for the owner. What the device itself has to say never stands in them. */
export type WorkTelevision = (order: TelevisionOrder) => Promise<void>;

const otherWords: Readonly<Record<string, TelevisionCommand>> = {
  off: "power_off", turn_off: "power_off", on: "power_on", turn_on: "power_on", louder: "volume_up", quieter: "volume_down", softer: "volume_down",
  resume: "play", open_url: "open", launch_url: "open", toast: "say", notify: "say", message: "say",
};
const words: readonly TelevisionCommand[] = [
  "power_on", "power_off", "volume_up", "volume_down", "mute", "unmute", "home", "back", "play", "pause", "stop", "open", "say",
];

/** Models write "Volume up" and "volumeUp", too. */
export function televisionCommand(text: string): TelevisionCommand | null {
  const word = text.trim().replace(/([a-z])([A-Z])/g, "$1_$2").toLowerCase().replace(/[\s-]+/g, "_");
  return words.find((known) => known === word) ?? (Object.hasOwn(otherWords, word) ? (otherWords[word] ?? null) : null);
}

/** An address that a television may open: of the web, and whole. */
export function webAddress(text: string): string {
  const address = parseWebAddress(text);
  if (!address) throw new Error("Only an address of the web can be opened there.");
  return address.href;
}
