import { reasonOf } from "#common/text/reason-of.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { OverlayCue } from "./obs-overlay.ts";
import { obsAddress, type StreamCueDecision } from "./stream-cues.ts";

const longestWaitMs = 4000;

interface Problem {
  /** For the owner. */
  problem: string;
  /** Why, in the words of whatever answers at OBS's address. */
  refusal?: string;
}

type Obs = InstanceType<(typeof import("obs-websocket-js/json"))["default"]>;

/** Has OBS Studio do what a cue means, and tells the overlay in it. Null when it did. */
export function performStreamCue({ obsAction, obsScene, overlayEffect }: StreamCueDecision): Promise<Problem | null> {
  return withObs(async (obs) => {
    if (obsAction === "SaveReplayBuffer") await obs.call("SaveReplayBuffer");
    if (obsAction === "SetInputMute") await muteMicrophone(obs);
    if (obsScene) await obs.call("SetCurrentProgramScene", { sceneName: obsScene });
    // An OBS without browser sources has nobody to tell.
    if (overlayEffect) await tellOverlay(obs, { type: overlayEffect }).catch(() => {});
  });
}

/** Shows something on the overlay in OBS Studio. Null when OBS has passed it on. */
export function showOnStream(cue: OverlayCue): Promise<Problem | null> {
  return withObs((obs) => tellOverlay(obs, cue));
}

/** A browser source is a page of OBS's own: no channel of the studio reaches it. */
async function tellOverlay(obs: Obs, cue: OverlayCue): Promise<void> {
  const requestData = { event_name: "daravor_obs_overlay", event_data: { ...cue } };
  await obs.call("CallVendorRequest", { vendorName: "obs-browser", requestType: "emit_event", requestData });
}

async function withObs(work: (obs: Obs) => Promise<void>): Promise<Problem | null> {
  const { default: ObsWebSocket } = await import("obs-websocket-js/json");
  const obs = new ObsWebSocket();
  const { obsAddress: address = "", obsPassword } = loadSettings();
  try {
    await withinTime(obs.connect(address || obsAddress, obsPassword || undefined));
  } catch (error) {
    void obs.disconnect().catch(() => {});
    const isPassword = (error as { code?: number }).code === 4009;
    const problem = isPassword
      ? "OBS Studio doesn't take the password. It stands in OBS under Tools, WebSocket Server Settings; the studio keeps it in its settings."
      : "OBS Studio doesn't answer. Start it, and turn on Tools, WebSocket Server Settings.";
    return { problem };
  }
  try {
    await withinTime(work(obs));
    return null;
  } catch (error) {
    return { problem: "OBS Studio didn't do it.", refusal: reasonOf(error) };
  } finally {
    void obs.disconnect().catch(() => {});
  }
}

/** Its name is the owner's choice; OBS knows which inputs are microphones. */
async function muteMicrophone(obs: Obs): Promise<void> {
  const inputs = await obs.call("GetSpecialInputs");
  const names = [inputs.mic1, inputs.mic2, inputs.mic3, inputs.mic4].filter((name): name is string => Boolean(name));
  for (const inputName of names) await obs.call("SetInputMute", { inputName, inputMuted: true });
}

function withinTime<Value>(work: Promise<Value>): Promise<Value> {
  return Promise.race([work, new Promise<never>((_resolve, reject) => setTimeout(() => reject(new Error("OBS doesn't answer.")), longestWaitMs))]);
}
