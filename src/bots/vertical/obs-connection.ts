import { reasonOf } from "#common/text/reason-of.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { OverlayCue } from "./obs-overlay.ts";
import { obsAddress, type StreamCueDecision } from "./stream-cues.ts";

const longestWaitMs = 4000;
const replayMs = 60_000;
/** OBS's own numbers for why it refuses. */
const wrongPassword = 4009;
const notRunning = 501;
const notFound = 600;

let replayEnd: ReturnType<typeof setTimeout> | undefined;

type Obs = InstanceType<(typeof import("obs-websocket-js/json"))["default"]>;

/** Has OBS Studio do what a cue means, and tells the overlay in it. Null when it did; else a sentence for the owner. */
export function performStreamCue({ obsAction, obsScene, overlayEffect, sceneAfterReplay }: StreamCueDecision): Promise<string | null> {
  const cue = overlayEffect && { type: overlayEffect };
  if (cue && !obsScene) return showOnStream(cue);
  return askObs(async (obs) => {
    if (obsAction === "SaveReplayBuffer") await saveReplay(obs);
    // Whoever leaves his desk wants to be out of sight, also where no microphone is found.
    const problem = obsAction === "SetInputMute" ? await muteMicrophones(obs) : null;
    if (obsScene) await showScene(obs, obsScene);
    // The next replay may begin while the last one still runs.
    clearTimeout(replayEnd);
    if (obsScene && sceneAfterReplay) replayEnd = setTimeout(() => void leaveScene(obsScene, sceneAfterReplay), replayMs);
    // The overlay only adds to the scene. Who has none misses nothing.
    if (cue) await tellOverlay(obs, cue).catch(() => {});
    return problem;
  });
}

/** Shows something on the overlay in OBS Studio. Null when OBS has passed it on; else a sentence for the owner. */
export function showOnStream(cue: OverlayCue): Promise<string | null> {
  return askObs(async (obs) => {
    const { inputs } = await obs.call("GetInputList", { inputKind: "browser_source" });
    if (inputs.length === 0) return "OBS Studio has no browser source that could show the overlay. Open the overlay in the stream director's app: it says how to add it.";
    await tellOverlay(obs, cue);
    return null;
  });
}

async function askObs(work: (obs: Obs) => Promise<string | null>): Promise<string | null> {
  const { default: ObsWebSocket } = await import("obs-websocket-js/json");
  const obs = new ObsWebSocket();
  const { obsAddress: address = "", obsPassword } = loadSettings();
  try {
    await withinTime(obs.connect(address || obsAddress, obsPassword || undefined));
    return await withinTime(work(obs));
  } catch (error) {
    if (!obs.identified) return explainSilence(error);
    return error instanceof Refusal ? error.message : `OBS Studio refused: ${reasonOf(error)}`;
  } finally {
    void obs.disconnect().catch(() => {});
  }
}

function explainSilence(error: unknown): string {
  return codeOf(error) === wrongPassword
    ? "OBS Studio doesn't take the password. It stands in OBS under Tools, WebSocket Server Settings; the studio keeps it in its settings."
    : "OBS Studio doesn't answer. Start it, and turn on Tools, WebSocket Server Settings.";
}

/** What the owner can mend in OBS himself. */
class Refusal extends Error {}

async function showScene(obs: Obs, sceneName: string): Promise<void> {
  await obs.call("SetCurrentProgramScene", { sceneName }).catch((error: unknown) => {
    throw codeOf(error) === notFound ? new Refusal(`OBS Studio has no scene with the name “${sceneName}”. Give one of yours this name.`) : error;
  });
}

/** Unless the host has gone elsewhere by then. */
function leaveScene(scene: string, next: string): Promise<string | null> {
  return askObs(async (obs) => {
    const { currentProgramSceneName } = await obs.call("GetCurrentProgramScene");
    if (currentProgramSceneName === scene) await showScene(obs, next);
    return null;
  });
}

async function saveReplay(obs: Obs): Promise<void> {
  await obs.call("SaveReplayBuffer").catch((error: unknown) => {
    throw codeOf(error) === notRunning ? new Refusal("OBS Studio keeps no replay at the moment. Press “Start Replay Buffer” there.") : error;
  });
}

/** Their names are the owner's choice. OBS knows the ones of its audio settings; others stand in a scene. */
async function muteMicrophones(obs: Obs): Promise<string | null> {
  const [{ mic1, mic2, mic3, mic4 }, { inputs }] = await Promise.all([obs.call("GetSpecialInputs"), obs.call("GetInputList")]);
  const inScenes = inputs.filter(({ unversionedInputKind }) => String(unversionedInputKind).endsWith("_input_capture")).map(({ inputName }) => inputName);
  const names = new Set([mic1, mic2, mic3, mic4, ...inScenes].filter((name): name is string => typeof name === "string" && name !== ""));
  for (const inputName of names) await obs.call("SetInputMute", { inputName, inputMuted: true });
  return names.size > 0 ? null : "OBS Studio has no microphone, so none was muted: if you are still heard, mute yourself.";
}

/** A browser source is a page of OBS's own: no channel of the studio reaches it. */
async function tellOverlay(obs: Obs, cue: OverlayCue): Promise<void> {
  const requestData = { event_name: "daravor_obs_overlay", event_data: { ...cue } };
  await obs.call("CallVendorRequest", { vendorName: "obs-browser", requestType: "emit_event", requestData });
}

function codeOf(error: unknown): unknown {
  return (error as { code?: unknown }).code;
}

function withinTime<Value>(work: Promise<Value>): Promise<Value> {
  return Promise.race([work, new Promise<never>((_resolve, reject) => setTimeout(() => reject(new Error("OBS doesn't answer.")), longestWaitMs))]);
}
