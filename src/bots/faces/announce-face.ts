import type { FaceBundle } from "#common/bots/face-bundle.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";

/** Every face of the bot, in whichever window, takes the new pictures. */
export function broadcastCustomFramesUpdate(botId: string, portrait = "", frames?: FaceBundle): void {
  const changed = { botId, neutralUrl: portrait || frames?.neutral || "", frames };
  sendWindowEvent("daravor-custom-frames-updated", changed);
  sendBroadcast("daravor_companion_sync", { type: "COMPANION_AVATAR_RELOAD", ...changed, ts: Date.now() });
}
