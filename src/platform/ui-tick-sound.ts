/*
 * Plays one short falling tone per call, unless the stored setting turns it off or the platform
 * has no `AudioContext`.
 */
import { z } from "zod";
import { storedRecord } from "./storage/stored-record.ts";

/** Whether the studio's own controls may be heard. */
export const uiSounds = storedRecord<boolean>({ key: "daravor_ui_sounds_v1", schema: z.boolean(), initial: true });

/** A short tick that confirms a switch. */
export function playUiTickSound(): void {
  if (!uiSounds.getState() || typeof AudioContext === "undefined") return;
  try {
    const audio = new AudioContext();
    const now = audio.currentTime;
    const tone = new OscillatorNode(audio, { type: "triangle", frequency: 1480 });
    const volume = new GainNode(audio, { gain: 0.025 });
    tone.frequency.setValueAtTime(1480, now);
    tone.frequency.exponentialRampToValueAtTime(520, now + 0.018);
    volume.gain.setValueAtTime(0.025, now);
    // An exponential ramp can't reach zero, so it ends just above.
    volume.gain.exponentialRampToValueAtTime(0.0001, now + 0.02);
    tone.connect(volume).connect(audio.destination);
    tone.start(now);
    tone.stop(now + 0.022);
    // Each call opens its own context, so each must be closed; 80 ms is well past the tone's 22.
    setTimeout(() => void audio.close().catch(() => {}), 80);
  } catch {
    // Nobody misses a sound.
  }
}
