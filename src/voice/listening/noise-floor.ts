/*
 * Measures how loud the room is while nobody speaks, and stores a threshold a little above that.
 * The frames add to one running sum while the pause lasts; the average is taken only after the
 * microphone is closed. The microphone ear reads the stored value anew for each frame it judges,
 * so a new one counts at once.
 */
import { pause } from "#common/pause.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { ListeningMethods } from "../engine/engine-context.ts";
import { openMicrophone } from "./microphone.ts";
import { voiceFocus } from "./voice-focus.ts";

const measuringMs = 3000;
const aboveRoomDb = 10;
const [lowestFloor, highestFloor] = [-46, -18];

/** Sets the near-field gate just above what the room sounds like by itself. */
export const calibrateNearFieldNoiseFloorInteractive: ListeningMethods["calibrateNearFieldNoiseFloorInteractive"] = async (onProgress = () => {}) => {
  let [squares, count] = [0, 0];
  try {
    onProgress("Measuring room ambient noise for 3 seconds (stay quiet)...");
    const microphone = await openMicrophone({
      deviceId: loadSettings().selectedMicId,
      noiseSuppression: false,
      onFrame(frame) {
        for (const sample of frame) squares += sample * sample;
        count += frame.length;
      },
    });
    await pause(measuringMs);
    microphone.close();
  } catch (error) {
    return { ok: false, error: reasonOf(error) };
  }
  // Without a single frame the room counts as -60 dBFS.
  const rms = count > 0 ? Math.sqrt(squares / count) : 0.001;
  // Rounded to one decimal: an rms of 0.002 gives -54 dBFS, and the threshold becomes -44. Digital
  // silence would have no finite logarithm, so it ends at -100.
  const ambientDbfs = Math.round(200 * Math.log10(Math.max(0.00001, rms))) / 10;
  const recommendedThresholdDbfs = Math.min(highestFloor, Math.max(lowestFloor, Math.round(ambientDbfs + aboveRoomDb)));
  voiceFocus.update((focus) => ({ ...focus, nearFieldThresholdDbfs: recommendedThresholdDbfs }));
  onProgress(`Calibrated: room floor ${ambientDbfs} dBFS → Near-Field gate set to ${recommendedThresholdDbfs} dBFS.`);
  return { ok: true, ambientDbfs, recommendedThresholdDbfs };
};
