/*
 * Keeps one window's picture of the owner's devices in an observable state and carries out what is
 * asked of them. Operations go through the shell bridge where it offers them, and otherwise over
 * HTTP to the paired home base; saved state, scan results and handoffs must pass a schema before
 * they are used. The Bluetooth connection sits in a variable of this module, so a window without
 * one passes notifications and installs on to the window that has it. Changes to the device list
 * start from the host's latest copy, and a broadcast then makes the windows that follow read it
 * again.
 */
import { z } from "zod";
import { asPaired, foundAgain, withFoundDevices } from "#common/devices-at-home.ts";
import { doorPort, doorTokenHeader } from "#common/fleet/door-protocol.ts";
import {
  activeHandoffSchema, escalationAlertSchema, pairedDeviceSchema, shippedPin, type ActiveHandoff, type EscalationAlert, type PairedDevice, type SmartDeviceOperations,
} from "#common/operations/smart-device-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { loadHomeBasePairing } from "#models/home-base/home-base-pairing.ts";
import { request } from "#platform/http/request.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable } from "#platform/state/observable.ts";
import { onBroadcast, sendBroadcast } from "#platform/windows/broadcast.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { connectWatch, hasBluetooth, type ConnectedWatch } from "./ble-watch.ts";
import { embedSnippet, type EmbedOptions } from "./embed-snippet.ts";
import { callHomeAssistantService, pulseSmartLightsStatus } from "./home-assistant.ts";
import { installCommand, notificationCommand } from "./watch-commands.ts";
import { orderElsewhere, shareWatch, tellOfWatch, type WatchState } from "./watch-elsewhere.ts";

/**
 * The saved schema has neither biometricState nor bleConnectedWatchName, so a refresh leaves both
 * alone. A watch's name and heart rate travel between windows by the watch broadcasts instead.
 */
export interface SmartDeviceState {
  lanIp: string;
  lanTvUrl: string;
  lanWatchUrl: string;
  tunnelUrl: string | null;
  devicePin: string;
  pairedDevices: readonly PairedDevice[];
  biometricState: { sleepState: string; updatedAt: number; sourceDevice: string; heartRate?: number };
  activeHandoff: ActiveHandoff | null;
  escalationAlerts: readonly EscalationAlert[];
  bleConnectedWatchName: string | undefined;
}

/**
 * Alerts stand newest first, so with 20 held the next one pushes out the oldest.
 */
const mostAlerts = 20;
const flashPauseMs = 25;
const homeBasePatienceMs = 15_000;

const state = observable<SmartDeviceState>({
  lanIp: "127.0.0.1", lanTvUrl: `http://127.0.0.1:${doorPort}/tv`, lanWatchUrl: `http://127.0.0.1:${doorPort}/api/bridge/watch`, tunnelUrl: null,
  devicePin: shippedPin, pairedDevices: [], biometricState: { sleepState: "awake", updatedAt: Date.now(), sourceDevice: "Owner Profile" },
  activeHandoff: null, escalationAlerts: [], bleConnectedWatchName: undefined,
});
/**
 * Merges one level deep: a nested object has to be passed whole, and a field passed as undefined
 * overwrites the old value, which is how the watch's name is cleared.
 */
const change = (fields: Partial<SmartDeviceState>) => state.update((current) => ({ ...current, ...fields }));
const changeHeartRate = (heartRate: number | undefined, sourceDevice: string) =>
  change({ biometricState: { ...state.getState().biometricState, heartRate, updatedAt: Date.now(), sourceDevice } });
/** The other windows read it from the host. */
const tellWindows = () => sendBroadcast("daravor_devices", "changed");

/**
 * Any field may be missing, so an answer with pairedDevices alone changes only the list. One field
 * of the wrong type fails the whole answer, and then nothing changes.
 */
const savedSchema = z.object({
  lanIp: z.string(), lanTvUrl: z.string(), lanWatchUrl: z.string(), tunnelUrl: z.string().nullable(), pairedDevices: z.array(pairedDeviceSchema), devicePin: z.string(),
  activeHandoff: activeHandoffSchema.nullable(), escalationAlerts: z.array(escalationAlertSchema),
}).partial();
/**
 * A single malformed entry fails the whole array, and the scan then counts as having found
 * nothing.
 */
const foundSchema = z.array(z.object({
  id: z.string(), name: z.string(), brand: z.string(), type: z.enum(["tv", "hub"]), ip: z.string(), port: z.number(), mac: z.string().optional(),
}));
const outcomeSchema = z.object({ ok: z.boolean(), message: z.string() });

/**
 * Set only while this very window holds the connection. The name in the state may belong to
 * another window's watch, so it doesn't tell whether one can be written to from here.
 */
let watch: ConnectedWatch | null = null;

/** The owner's watch, his televisions and what else answers at his home. */
export const smartDeviceHub = {
  getState: state.getState,

  /** Tells the listener at once how things stand, too. */
  subscribe(listener: (state: SmartDeviceState) => void): () => void {
    // Runs before subscribe has returned, so the listener can't use the unsubscribe function
    // during this first call.
    listener(state.getState());
    return state.subscribe(listener);
  },

  // Where the shell's call rejects or the answer doesn't fit the schema, the state stays as it was
  // and the caller gets what was last known.
  async refreshState(): Promise<SmartDeviceState> {
    const { smartDeviceGetState } = getShellBridge() ?? {};
    const answer = smartDeviceGetState ? await smartDeviceGetState().catch(() => null) : await askBridge("device-state");
    const { data } = savedSchema.safeParse(answer);
    if (data) change(data);
    return state.getState();
  },

  // Shows the list here before the host has it and ignores a save that fails; a later refresh then
  // brings back the host's list.
  async savePairedDevices(pairedDevices: readonly PairedDevice[]): Promise<void> {
    change({ pairedDevices });
    await getShellBridge()?.smartDeviceSaveState?.({ pairedDevices: [...pairedDevices] }).catch(() => {});
    // Comes after the save, because the other windows respond by reading the host's state.
    tellWindows();
  },

  async forgetDevice(id: string): Promise<void> {
    await keepOwnersChoice((await knownDevices()).filter((device) => device.id !== id));
  },

  // Sends the list along with the PIN, so it is read afresh first: an old copy would undo what
  // another window has found or forgotten.
  async changePin(pin: string): Promise<void> {
    await keepOwnersChoice(await knownDevices(), pin);
  },

  async pairBluetoothWatch(onText: (text: string) => void = () => {}): Promise<{ ok: true; name: string } | { ok: false; error: string }> {
    if (!hasBluetooth()) return { ok: false, error: "Web Bluetooth API is not available in this browser/container." };
    // Declared outside the call so that onLost can compare its own connection with the current
    // one.
    let own: ConnectedWatch | null = null;
    try {
      own = await connectWatch({
        onText,
        onHeartRate(heartRate, name) {
          // Has to be read before the state changes. A repeated rate still renews updatedAt here,
          // but isn't broadcast again.
          const isNew = heartRate !== state.getState().biometricState.heartRate;
          changeHeartRate(heartRate, name);
          if (isNew) tellOfWatch({ name, heartRate });
        },
        onLost: () => {
          // Another one may have taken its place.
          if (watch !== own) return;
          watch = null;
          change({ bleConnectedWatchName: undefined });
          tellOfWatch(null);
        },
      });
      watch = own;
      const { id, name } = own;
      change({ bleConnectedWatchName: name });
      tellOfWatch({ name });
      const device: PairedDevice = { id: `ble_${id}`, name, brand: brandOf(name), type: "watch", connectionType: "ble", status: "online", lastSeen: Date.now() };
      // Matches by name: pairing a watch again replaces its former entry, and the newest stands
      // first.
      await smartDeviceHub.savePairedDevices([device, ...(await knownDevices()).filter((other) => other.name !== name)]);
      // The result is ignored on purpose of the flow: a watch that takes no text is still paired.
      await smartDeviceHub.sendBleWatchNotification("Vyra Bot Paired", "Tap wrist to talk");
      return { ok: true, name };
    } catch (error) {
      return { ok: false, error: reasonOf(error, "Bluetooth pairing cancelled.") };
    }
  },

  // A watch connected here takes precedence, even one without a write function: the answer is then
  // false, and no other window is asked.
  async sendBleWatchNotification(title: string, body: string): Promise<boolean> {
    if (!watch) return (await askOtherWindow({ order: "notify", title, body }))?.ok ?? false;
    if (!watch.write) return false;
    return watch.write(notificationCommand(title, body)).then(() => true, () => false);
  },

  async flashWatchAppOverBluetooth(): Promise<{ ok: boolean; message: string }> {
    // Null means that no other window has answered for a watch, and the call goes on to the advice
    // to pair one.
    const elsewhere = watch ? null : await askOtherWindow({ order: "install" });
    if (elsewhere) return elsewhere;
    if (!watch?.write) return { ok: false, message: "Pair a BLE programmable watch (Bangle.js 2 / Espruino / ESP32 UART) first." };
    try {
      await watch.write(installCommand(), flashPauseMs);
      return { ok: true, message: `Successfully flashed & installed the standalone "Vyra Bot" app directly into ${state.getState().bleConnectedWatchName ?? "Smartwatch"} storage!` };
    } catch (error) {
      return { ok: false, message: reasonOf(error, "Failed to flash watch app over BLE.") };
    }
  },

  async scanLanDevices(): Promise<PairedDevice[]> {
    const { smartDeviceLanScan } = getShellBridge() ?? {};
    const { defaultSmartTvIp } = loadSettings();
    // Looked up before the save below, which may give the television its new address; a search by
    // the old one would then find nothing.
    const usual = defaultSmartTvIp ? (await knownDevices()).find(({ ip }) => ip === defaultSmartTvIp) : undefined;
    const answer = smartDeviceLanScan ? await smartDeviceLanScan().catch(() => []) : (await askBridge("lan-scan", {}))?.["devices"];
    const found = foundSchema.safeParse(answer).data ?? [];
    const now = Date.now();
    // An empty scan leaves the saved list alone, so televisions that are switched off aren't lost.
    if (found.length > 0) await smartDeviceHub.savePairedDevices(withFoundDevices(await knownDevices(), found, now));
    const usualIp = usual && foundAgain(usual, found)?.ip;
    if (usualIp && usualIp !== defaultSmartTvIp) await updateSettings((settings) => ({ ...settings, defaultSmartTvIp: usualIp }));
    // Gives back only what this scan has found, not the merged list.
    return found.map((device) => asPaired(device, now));
  },

  async controlSmartTvOrAdb(command: Parameters<SmartDeviceOperations["smartDeviceTvControl"]>[0]): Promise<{ ok: boolean; message: string }> {
    const { smartDeviceTvControl } = getShellBridge() ?? {};
    const answer = smartDeviceTvControl
      ? await smartDeviceTvControl(command).catch((error: unknown) => ({ ok: false, message: reasonOf(error) }))
      : outcomeSchema.safeParse(await askBridge("tv-control", command)).data;
    // Reached when the home base gives no readable outcome; a rejection by the shell has already
    // become a message of its own.
    return answer ?? { ok: false, message: "Could not reach Smart TV controller." };
  },

  // Resolves to true whether or not a device took the handoff. What came of it shows in
  // activeHandoff, which is null after a failure.
  async throwToDevice(handoff: Parameters<SmartDeviceOperations["smartDeviceHandoff"]>[0]): Promise<true> {
    const { smartDeviceHandoff } = getShellBridge() ?? {};
    // The handoff is spread last, so an address that it carries itself wins over the one from the
    // settings.
    const meant = { usualIp: loadSettings().defaultSmartTvIp, ...handoff };
    const answer = smartDeviceHandoff ? await smartDeviceHandoff(meant).catch(() => null) : await askBridge("handoff", meant);
    change({ activeHandoff: activeHandoffSchema.safeParse(answer).data ?? null });
    if (handoff.speak) await smartDeviceHub.sendBleWatchNotification(handoff.title || "Vyra Bot", handoff.speak);
    return true;
  },

  /** Somebody urgent is on the phone. */
  async triggerOwnerEscalation(callerSummary: string, settings = loadSettings()): Promise<void> {
    const { smartDeviceTriggerEscalation } = getShellBridge() ?? {};
    if (smartDeviceTriggerEscalation) {
      const alert = await smartDeviceTriggerEscalation({ callerSummary, channel: "voice_receptionist" }).catch(() => null);
      if (alert) change({ escalationAlerts: [alert, ...state.getState().escalationAlerts].slice(0, mostAlerts) });
      tellWindows();
    } else await askBridge("escalation", { callerSummary });
    await smartDeviceHub.sendBleWatchNotification("URGENT CALLER", callerSummary);
    if (settings.smartLightSyncEnabled) await pulseSmartLightsStatus("deescalate", settings);
  },

  callHomeAssistantService,
  pulseSmartLightsStatus,

  generateWebsiteEmbedSnippet(options: EmbedOptions = {}, baseAddress?: string): string {
    const { tunnelUrl, lanIp } = state.getState();
    // An address given by the caller wins, then the tunnel, then the LAN address with the door's
    // port.
    return embedSnippet(options, baseAddress ?? tunnelUrl ?? `http://${lanIp}:${doorPort}`);
  },
};

/** Keeps this window's knowledge current with what the others find, connect and hear. Gives back what ends that. */
export function followOtherWindows(): () => void {
  const refresh = () => void smartDeviceHub.refreshState();
  const stops = [
    onBroadcast("daravor_devices", refresh, refresh),
    shareWatch({
      // Null without a connection here, which lets shareWatch accept what other windows tell of
      // theirs.
      read: () => watch && { name: watch.name, heartRate: state.getState().biometricState.heartRate },
      onElsewhere: showWatchElsewhere,
      async run({ order, title, body }) {
        if (order === "install") return smartDeviceHub.flashWatchAppOverBluetooth();
        return { ok: await smartDeviceHub.sendBleWatchNotification(title, body), message: "" };
      },
    }),
  ];
  // Fetches what was saved before this window began to listen.
  refresh();
  return () => stops.forEach((stop) => stop());
}

/**
 * Null clears the name but leaves the last heart rate standing, as does a message without a rate.
 */
function showWatchElsewhere(there: WatchState | null): void {
  change({ bleConnectedWatchName: there?.name });
  if (there?.heartRate) changeHeartRate(there.heartRate, there.name);
}

async function askOtherWindow(order: Parameters<typeof orderElsewhere>[0]): ReturnType<typeof orderElsewhere> {
  const answer = await orderElsewhere(order);
  // The order may have waited for seconds, and a watch may have been paired here meanwhile; its
  // name must stay.
  if (!answer && !watch) change({ bleConnectedWatchName: undefined });
  return answer;
}

/** Rejects where the host hasn't taken it: a device that only looks forgotten, or an old PIN, would still open the door. */
async function keepOwnersChoice(devices: readonly PairedDevice[], devicePin?: string): Promise<void> {
  // An empty PIN counts as none: it is left out, and the present one remains.
  const choice = { pairedDevices: [...devices], ...(devicePin && { devicePin }) };
  // Has no catch, unlike savePairedDevices: a rejection skips the lines below, so the state keeps
  // the former list and PIN and no window is told.
  await getShellBridge()?.smartDeviceSaveState?.(choice);
  change(choice);
  tellWindows();
}

/** A phone or another window may have found or forgotten some since. */
const knownDevices = async () => (await smartDeviceHub.refreshState()).pairedDevices;

function brandOf(name: string): string {
  if (/bangle/i.test(name)) return "Bangle.js";
  return /pinetime/i.test(name) ? "PineTime" : "BLE Wearable";
}

/** A phone's own computer does it. Null where there is none, or it doesn't answer. */
async function askBridge(path: string, body?: object): Promise<Record<string, unknown> | null> {
  const pairing = loadHomeBasePairing();
  if (!pairing) return null;
  // Any body makes it a POST, even the empty object of a LAN scan; without one the method is left
  // to the default.
  const answer = await request(`/api/bridge/${path}`, {
    headers: { [doorTokenHeader]: pairing.fleetToken, "Content-Type": "application/json" }, ...(body && { method: "POST", body: JSON.stringify(body) }), firstByteMs: homeBasePatienceMs,
  });
  return answer.ok ? ((await answer.response.json().catch(() => null)) as Record<string, unknown> | null) : null;
}
