import { reasonOf } from "#common/text/reason-of.ts";
import { sampleRate } from "#common/voice/speech-models.ts";
import processorAddress from "./microphone.worklet.ts?worker&url";

/** Of the samples that `onFrame` gets at a time. */
export const frameMs = 32;

export interface MicrophoneOptions {
  /** Any other where this one isn't connected. */
  deviceId?: string;
  noiseSuppression: boolean;
  onFrame(samples: Float32Array): void;
  /** It was unplugged, or taken away from the page. */
  onEnded?(): void;
}

export interface Microphone {
  /** The browser then shows it as switched off. */
  setMuted(isMuted: boolean): void;
  /** How long the loudspeaker takes until it sounds: one without a cable takes a third of a second. */
  getSpeakerDelayMs(): number;
  close(): void;
}

/** Rejects with a reason for the owner. */
export async function openMicrophone({ deviceId, noiseSuppression, onFrame, onEnded }: MicrophoneOptions): Promise<Microphone> {
  if (globalThis.isSecureContext === false) throw new Error(wordRefusal(null));
  if (!globalThis.navigator?.mediaDevices?.getUserMedia) throw new Error("Microphone capture API unavailable.");
  const stream = await navigator.mediaDevices.getUserMedia({
    // Automatic gain would make the whole room as loud as the owner.
    audio: { deviceId: deviceId ? { ideal: deviceId } : undefined, channelCount: 1, echoCancellation: true, noiseSuppression, autoGainControl: false },
  }).catch((error: unknown) => {
    throw new Error(wordRefusal(error), { cause: error });
  });
  const tracks = stream.getAudioTracks();
  const context = new AudioContext({ sampleRate });
  const close = () => {
    for (const track of tracks) track.stop();
    context.close().catch(() => {});
  };
  try {
    await context.audioWorklet.addModule(processorAddress);
    const frames = new AudioWorkletNode(context, "microphone");
    frames.port.onmessage = ({ data }: MessageEvent<Float32Array>) => onFrame(data);
    // It writes nothing, so nothing is heard; without a way to the speakers it wouldn't run in every browser.
    context.createMediaStreamSource(stream).connect(frames).connect(context.destination);
    await context.resume();
  } catch (error) {
    close();
    throw error;
  }
  tracks[0]?.addEventListener("ended", () => onEnded?.());
  return {
    setMuted(isMuted) {
      for (const track of tracks) track.enabled = !isMuted;
    },
    getSpeakerDelayMs: () => (context.outputLatency || 0) * 1000,
    close,
  };
}

export function wordRefusal(error: unknown): string {
  const name = error instanceof Error ? error.name : "";
  if (globalThis.isSecureContext === false) return "Browsers allow no microphone here: the way to your computer isn't encrypted. Your keyboard's microphone writes for you.";
  if (name === "NotAllowedError") return "The browser doesn't let the studio use the microphone. Allow it beside the page's address, and try again.";
  if (name === "NotFoundError") return "No microphone was found. Connect one, and try again.";
  if (name === "NotReadableError") return "The microphone doesn't answer. Another program may be using it.";
  return `The microphone could not be opened: ${reasonOf(error)}`;
}

/** Devices have names only once the owner has let the page use one. */
export async function getAvailableMicrophones(): Promise<MediaDeviceInfo[]> {
  const devices = globalThis.navigator?.mediaDevices;
  if (!devices?.enumerateDevices) return [];
  const list = async () => (await devices.enumerateDevices()).filter(({ kind }) => kind === "audioinput");
  try {
    const found = await list();
    if (found.length === 0 || found.some(({ label }) => label)) return found;
    const stream = await devices.getUserMedia({ audio: true }).catch(() => null);
    for (const track of stream?.getTracks() ?? []) track.stop();
    return await list();
  } catch {
    return [];
  }
}
