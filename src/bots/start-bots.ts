import { takeDatabaseMessages } from "./database/take-window-messages.ts";
import { botManager } from "./manager/bot-manager.ts";

/** Brings the owner's bots, and follows what other windows make of them. Gives back what ends that. */
export function startBots(): () => void {
  const stops = [botManager.start(), takeDatabaseMessages()];
  return () => stops.forEach((stop) => stop());
}
