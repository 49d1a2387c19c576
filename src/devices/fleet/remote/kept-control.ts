import { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { pause } from "#common/pause.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { windowStore } from "#platform/storage/window-store.ts";
import { isMainWindow } from "#platform/windows/main-window.ts";
import type { FleetCore } from "../fleet-types.ts";

/** This device's own bot, while the one of another device stands in its place. */
const waitingBot = storedRecord<{ own: string; shown: string } | null>({
  key: "daravor_bot_before_remote_v1", schema: z.object({ own: z.string(), shown: z.string() }).nullable(), initial: null,
});
/** Lasts as long as the window: a studio that is opened anew begins at home. */
const targetKey = "daravor_remote_target_v1";
/** After that the page wasn't loaded anew, but has become the main window. */
const longestStartMs = 2 * 60_000;
const longestWaitMs = 15_000;

let tellThatItStands = () => {};
const stands = new Promise<void>((resolve) => (tellThatItStands = resolve));

/** What is sent while the studio still loads goes to where the owner works. */
export async function whenControlStands(): Promise<void> {
  if (!isPairedPhone() && !(isMainWindow() && windowStore.read(targetKey))) return;
  await Promise.race([stands, pause(longestWaitMs)]);
}

/** After a reload the owner goes on where he was, and finds his own bot when he comes back from there. Gives back what ends it. */
export function keepControl(core: FleetCore, devicesAreThere: Promise<unknown>): () => void {
  const waiting = waitingBot.getState();
  const targetId = performance.now() < longestStartMs ? windowStore.read(targetKey) : "";
  /** Until he is back there, a further reload has to find it, too. */
  let isBack = targetId === "";
  const isAtHome = () => core.getState().remoteControlTarget === undefined;
  if (waiting && isAtHome() && botManager.getState().activeBotId === waiting.shown) void botManager.selectBot(waiting.own, undefined, true);
  void devicesAreThere.then(() => {
    const target = core.getState().activeDaraVorDevices.find(({ id }) => id === targetId);
    if (target && isAtHome()) core.manager.startRemoteControl(target);
    isBack = true;
    tellThatItStands();
  });

  return core.subscribe(({ remoteControlTarget, remoteViewMode, localBeforeRemoteBotId: own }) => {
    const target = remoteViewMode === "remote" ? remoteControlTarget : undefined;
    if (target || isBack) windowStore.write(targetKey, target?.id ?? "");
    const shown = botManager.getState().activeBotId;
    const next = target && own && own !== shown ? { own, shown } : null;
    const known = waitingBot.getState();
    if (next?.own !== known?.own || next?.shown !== known?.shown) waitingBot.update(() => next);
  });
}
