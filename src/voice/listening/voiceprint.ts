/*
 * Learns the owner's voice from three spoken sentences, and later tells whether an utterance is
 * his. Recording happens here, while learning and comparing are left to the shell, so without one
 * there is no voiceprint and no verdict. Enrolling checks the model first, then records, then
 * sends all the sentences in one call.
 */
import { pause } from "#common/pause.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { sampleRate } from "#common/voice/speech-models.ts";
import { getShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { ListeningMethods } from "../engine/engine-context.ts";
import { evaluateNearFieldGate } from "./attention-gate.ts";
import { openMicrophone } from "./microphone.ts";
import { joined } from "./utterances.ts";

const recordingMs = 2600;
/** Below that, voices can't be told apart. */
const shortestToCompare = sampleRate;
/**
 * Five seconds of sound; what is said after that isn't compared.
 */
const longestToCompare = 5 * sampleRate;

const prompts = [
  'Sample 1/3 — Speak normally: "Hey Vyra, open my project workspace."',
  'Sample 2/3 — Speak normally: "Run the checks and show me the live page."',
  'Sample 3/3 — Speak normally: "Looks great, let us keep going."',
];

export async function hasVoiceprint(): Promise<boolean> {
  // No shell and a failed call both count as having no voiceprint.
  const status = await getShellBridge()?.invoke("bot-voice:voiceprint-status").catch(() => null);
  return Boolean(status?.profiles.length);
}

/** Undefined where that can't be told. */
export async function isOwnersVoice(samples: Float32Array): Promise<boolean | undefined> {
  if (samples.length < shortestToCompare) return undefined;
  // No shell, a failed call and a refusal all end as undefined, never as false: false means that a
  // comparison was made and the voice was another's.
  const answer = await getShellBridge()?.invoke("bot-voice:voiceprint-match", { utterance: asUtterance(samples.subarray(0, longestToCompare)) }).catch(() => null);
  return answer?.ok ? answer.isOwner : undefined;
}

export const enrollOwnerVoiceprintInteractive: ListeningMethods["enrollOwnerVoiceprintInteractive"] = async (ownerLabel = "Owner", onProgress = () => {}) => {
  const shell = getShellBridge();
  if (!shell?.speechModelList) return { ok: false, error: "Only the studio on your computer can learn your voice: it never leaves that." };
  try {
    // Before the recording, so that nobody speaks three sentences for a model that isn't there.
    await expectModel(shell);
    onProgress("Opening microphone (AGC disabled)...", 0, prompts.length);
    const utterances = await recordSamples(onProgress);
    onProgress("Calibrating adaptive owner voiceprint...", prompts.length, prompts.length);
    const answer = await shell.invoke("bot-voice:voiceprint-enroll", { ownerLabel, utterances: utterances.map(asUtterance) });
    // A refusal from the shell goes to the caller unchanged.
    return answer.ok ? { ok: true, utteranceCount: answer.profile.utteranceCount } : answer;
  } catch (error) {
    return { ok: false, error: reasonOf(error) };
  }
};

async function expectModel(shell: ShellBridge): Promise<void> {
  const models = await shell.speechModelList?.();
  const model = models?.find(({ id }) => id === "voiceprint");
  // Only a model that is listed and not installed stops here; if the list doesn't name it,
  // enrolling goes on. 28,400,000 bytes are shown as 28 MB.
  if (model && !model.isInstalled) throw new Error(`Telling voices apart needs a download of ${Math.round(model.bytes / 1e6)} MB first.`);
}

/**
 * One frame that passes the relaxed gate is enough for a sentence, but one silent sentence rejects
 * the whole recording, the earlier ones included.
 */
async function recordSamples(onProgress: (message: string, step: number, count: number) => void): Promise<Float32Array[]> {
  let frames: Float32Array[] = [];
  const microphone = await openMicrophone({
    deviceId: loadSettings().selectedMicId, noiseSuppression: true, onFrame: (frame) => frames.push(frame),
  });
  const utterances: Float32Array[] = [];
  try {
    for (const [index, prompt] of prompts.entries()) {
      // The microphone stays open across all prompts, and its callback pushes into whatever array
      // this variable holds. A new one drops what was heard before the prompt appeared.
      frames = [];
      onProgress(prompt, index + 1, prompts.length);
      await pause(recordingMs);
      // Silence would become the owner's voice, and nobody would be heard again.
      if (!frames.some((frame) => evaluateNearFieldGate(frame, { sensitivity: "relaxed" }).passed)) throw new Error("Nothing was heard. Speak each sentence aloud when it appears.");
      utterances.push(joined(frames));
    }
  } finally {
    // Also when a sentence was silent, or the microphone would stay on after the error.
    microphone.close();
  }
  return utterances;
}

/** Short enough to be sent, and as exact as a microphone. */
function asUtterance(samples: Float32Array): { samples: number[]; sampleRate: typeof sampleRate } {
  // Four decimals keep the numbers short when written out: 0.123456 becomes 0.1235.
  return { samples: Array.from(samples, (sample) => Math.round(sample * 10_000) / 10_000), sampleRate };
}
