import { openBotDatabase } from "./open-bot-database.ts";

/**
 * Does what the phone app and the studio's own pages ask of the bots' database. A bot's app has an origin of its own: only the
 * frame that shows it knows whose it is. Gives back what ends that.
 */
export function takeDatabaseMessages(): () => void {
  const take = ({ origin, data }: MessageEvent<{ type?: unknown } | null>) => {
    if (origin !== location.origin || !String(data?.type).startsWith("DARAVOR_")) return;
    void openBotDatabase().then((database) => database.handleIncomingBridgeMessage(data));
  };
  addEventListener("message", take);
  return () => removeEventListener("message", take);
}
