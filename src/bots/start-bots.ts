import { runInMainWindow } from "#platform/windows/main-window.ts";
import { takeDatabaseMessages } from "./database/take-window-messages.ts";
import { botManager } from "./manager/bot-manager.ts";
import { forgetLeftBots } from "./manager/forget-bots.ts";

/** Brings the owner's bots, and follows what other windows make of them. Gives back what ends that. */
export function startBots(): () => void {
  const stops = [
    botManager.start(),
    takeDatabaseMessages(),
    runInMainWindow(() => {
      forgetLeftBots((botId) => botManager.getState().bots.some(({ id }) => id === botId));
      return () => {};
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
