/*
 * Turns an order into arguments for `adb`, connects to the device over the network and runs them
 * in its shell. Both steps go through `runAdb`, which hands back the output even of a failed run,
 * so the callers judge by the text. The same program also lists the devices already connected.
 */
import { execFile } from "node:child_process";
import { findProgram } from "../../programs/find-program.ts";
import type { FoundDevice } from "#common/operations/smart-device-operations.ts";
import { webAddress, type TelevisionCommand, type TelevisionOrder } from "./television.ts";

const usualPort = 5555;
/**
 * Holds for each run by itself, so an order with its two runs may take twice as long.
 */
const adbPatienceMs = 15_000;

const keys: Readonly<Partial<Record<TelevisionCommand, string>>> = {
  power_on: "KEYCODE_WAKEUP", power_off: "KEYCODE_SLEEP", volume_up: "KEYCODE_VOLUME_UP", volume_down: "KEYCODE_VOLUME_DOWN", mute: "KEYCODE_VOLUME_MUTE",
  unmute: "KEYCODE_VOLUME_MUTE", home: "KEYCODE_HOME", back: "KEYCODE_BACK", play: "KEYCODE_MEDIA_PLAY", pause: "KEYCODE_MEDIA_PAUSE", stop: "KEYCODE_MEDIA_STOP",
};

/** Works a device with Android by the program that its makers offer for that. */
export async function workAndroidDevice({ ip, port = usualPort, command, url }: TelevisionOrder): Promise<void> {
  const device = `${ip}:${port}`;
  // The arguments are settled before anything runs: an order without a key or a bad address fails
  // without touching the device.
  const key = keys[command];
  // The device's own shell reads the order once more: within these quotes, nothing of an address is a command.
  const order = key ? ["input", "keyevent", key] : command === "open" ? ["am", "start", "-a", "android.intent.action.VIEW", "-d", `'${webAddress(url).replaceAll("'", "%27")}'`] : null;
  if (!order) throw new Error("This device can't do that.");
  // It ends well without a connection, too.
  const { output } = await runAdb(["connect", device]);
  // The word boundary accepts "already connected to" but not "disconnected to".
  if (!/\bconnected to\b/.test(output)) throw new Error("The device doesn't answer. Wireless debugging has to be on there, under Developer options.");
  const run = await runAdb(["-s", device, "shell", ...order]);
  // Asked first, because the owner can act on this one; the check below would hide it behind a
  // general failure.
  if (/unauthorized/i.test(run.output)) throw new Error("The device asks whether this computer may work it. Say yes there, then try again.");
  // `am` can print an error although the run itself ended well, so the lines are searched, too.
  if (!run.isDone || /^Error:/m.test(run.output)) throw new Error("The device didn't do it.");
}

/** Those that are connected already. None where the program isn't installed. */
export async function listAndroidDevices(): Promise<FoundDevice[]> {
  if (!adb()) return [];
  const { output } = await runAdb(["devices", "-l"]);
  return [...output.matchAll(/^(\d+(?:\.\d+){3}):(\d+)\s+device\b(.*)$/gm)].map(([, ip = "", port = "", details = ""]) => ({
    id: `adb_${ip}`, name: /\bmodel:(\S+)/.exec(details)?.[1]?.replaceAll("_", " ") ?? `Android device at ${ip}`, brand: "android_adb", type: "tv", ip, port: Number(port),
  }));
}

const adb = () => findProgram(["adb"], []);

/**
 * Rejects only if the program is missing. A failure or a timeout resolves with `isDone` false, and
 * both outputs are joined so that a message is found in either.
 */
function runAdb(args: readonly string[]): Promise<{ isDone: boolean; output: string }> {
  const program = adb();
  if (!program) return Promise.reject(new Error("Android devices need the program “adb” on this computer. It comes with Android's platform tools."));
  return new Promise((resolve) => {
    execFile(program, args, { timeout: adbPatienceMs, windowsHide: true }, (error, stdout, stderr) => resolve({ isDone: error === null, output: `${stdout}\n${stderr}` }));
  });
}
