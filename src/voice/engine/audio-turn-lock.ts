/*
 * Keeps a record in shared storage of which bot speaks in which window. Taking the turn writes it
 * and repeats it every 3 seconds; giving it back removes it, and both are broadcast. Questions
 * about the speaker look at this window first and at the stored record only when it is silent
 * here.
 */
import { z } from "zod";
import { parseJson } from "#common/text/parse-json.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import type { ActiveGlobalSpeaker } from "../voice-types.ts";
import type { AudioTurnMethods, VoiceEngine } from "./engine-context.ts";

const lockKey = "vyra_global_audio_turn_mutex";
const heartbeatMs = 3_000;
/** A window that closed in mid-sentence counts no longer. */
const longestSilenceMs = 12_000;

const lockSchema = z.object({
  holderBotId: z.string().catch(""),
  windowId: z.string().catch(""),
  acquiredAt: z.number().catch(0),
  heartbeatAt: z.number().optional().catch(undefined),
});

/** Tells every window who is speaking. It holds nobody up: who has to give way asks first. */
export function createAudioTurnLock(engine: VoiceEngine): AudioTurnMethods {
  /** Who speaks in this window; null while nobody does. */
  let holderBotId: string | null = null;
  let beganAt = 0;
  let heartbeat: ReturnType<typeof setInterval> | undefined;

  return {
    getActiveGlobalSpeaker,
    acquireGlobalAudioTurnLock(botId = engine.activeBotId) {
      // A second turn without a release would otherwise leave two heartbeats running.
      clearInterval(heartbeat);
      holderBotId = botId || "main";
      beganAt = Date.now();
      writeLock(holderBotId);
      // Each beat rewrites acquiredAt as well, so the true start stands only in beganAt and in the
      // broadcast.
      heartbeat = setInterval(writeLock, heartbeatMs, holderBotId);
      signal("swarm:voice-speaking-start", holderBotId, beganAt);
    },
    releaseGlobalAudioTurnLock(isStopped) {
      clearInterval(heartbeat);
      const lock = readLock();
      // Another window may have written its own record since, and that one has to stay.
      if (lock && (!lock.windowId || lock.windowId === windowId)) keyValueStore.remove(lockKey);
      // A second release sends nothing.
      if (holderBotId !== null) signal("swarm:voice-speaking-end", holderBotId, Date.now(), isStopped);
      holderBotId = null;
    },
    isAnotherBotSpeaking(botId) {
      const speaker = getActiveGlobalSpeaker();
      // The same bot in another window counts as another speaker.
      return speaker !== null && (speaker.holderBotId !== (botId || "main") || speaker.windowId !== windowId);
    },
    isAnotherWindowSpeaking: () => (getActiveGlobalSpeaker()?.windowId ?? windowId) !== windowId,
    leaveFloorTo(othersBeganAt) {
      // The one who began first gives way: with 1000 here and 2000 there this window stops, with
      // 3000 here it goes on. Sound without a turn gives way to anyone.
      const isOlder = holderBotId === null ? engine.getStatus().isSpeaking : beganAt < othersBeganAt;
      // The owner can hear the rest later.
      if (isOlder && !engine.bookmarkCurrentSpeechQueue({ makesRoom: true })) engine.stopSpeaking({ makesRoom: true });
    },
  };

  function getActiveGlobalSpeaker(): ActiveGlobalSpeaker | null {
    // A recording sounds without taking the turn.
    if (holderBotId !== null || engine.getStatus().isSpeaking) return { holderBotId: holderBotId ?? (engine.activeBotId || "main"), windowId };
    const lock = readLock();
    // The computer's clock may have been set back since.
    const silenceMs = Math.abs(Date.now() - (lock?.heartbeatAt ?? lock?.acquiredAt ?? 0));
    // Four heartbeats may be missed before the record stops counting.
    if (!lock?.holderBotId || silenceMs >= longestSilenceMs) return null;
    return { holderBotId: lock.holderBotId, windowId: lock.windowId || "other" };
  }
}

function writeLock(holderBotId: string): void {
  const now = Date.now();
  keyValueStore.write(lockKey, JSON.stringify({ holderBotId, windowId, acquiredAt: now, heartbeatAt: now }));
}

function readLock(): z.infer<typeof lockSchema> | null {
  return lockSchema.safeParse(parseJson(keyValueStore.read(lockKey) ?? "")).data ?? null;
}

function signal(type: "swarm:voice-speaking-start" | "swarm:voice-speaking-end", botId: string, timestamp: number, isStopped = false): void {
  sendBroadcast("vyra_swarm_bus", { type, botId, windowId, timestamp, isStopped });
}
