/*
 * Keeps the paired devices, the PIN and the screen key in one JSON record, and works the
 * televisions among those devices. The record is read once at construction; after that `save`
 * replaces it in memory and on disk, and `find` writes through it too. An order goes through
 * `control`, which looks up the device by its address, translates the command, picks the worker
 * for the brand and turns what is thrown into a message. `handOff` picks a television and then
 * takes that same path. The handoff and the alerts are held in memory only, so a restart empties
 * them.
 */
import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { z } from "zod";
import { devicesMeant, withFoundDevices } from "#common/devices-at-home.ts";
import { createId } from "#common/ids.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import type { DoorEndpoints } from "#common/operations/fleet-operations.ts";
import {
  pairedDeviceSchema, shippedPin, workedBrands, type ActiveHandoff, type EscalationAlert, type FoundDevice, type PairedDevice, type SmartDeviceHostState,
  type SmartDeviceOperations,
} from "#common/operations/smart-device-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { toldApart } from "#common/text/meant-by-name.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { findRunningTitle } from "../game/console-title.ts";
import { readKeptRecord, writeKeptRecord } from "../data/kept-record.ts";
import { PinLock } from "./device-pin.ts";
import { findDevices } from "./finding/find-devices.ts";
import { workAndroidDevice } from "./televisions/android-device.ts";
import { workLgTelevision, type TelevisionKeys } from "./televisions/lg-television.ts";
import { televisionCommand, webAddress, type WorkTelevision } from "./televisions/television.ts";
import { sendWakePacket, wakePacket } from "./wake.ts";

type CommandOf<Name extends keyof SmartDeviceOperations> = Parameters<SmartDeviceOperations[Name]>[0];

/**
 * 32 random bytes make 64 hex characters, well above the 32 that the schema asks for. The schema
 * gets the function itself, so a key is drawn only when the stored one is missing or too short.
 */
const newKey = () => randomBytes(32).toString("hex");
/**
 * The PIN and the screen key fall back one by one: a PIN of three characters becomes `shippedPin`,
 * while the list and the screen key stay as they were read.
 */
const keptSchema = z.object({
  pairedDevices: entriesOf(pairedDeviceSchema),
  devicePin: z.string().min(4).catch(shippedPin),
  /** Seals what screens keep in place of the PIN. */
  screenKey: z.string().min(32).catch(newKey),
});
type Kept = Omit<z.infer<typeof keptSchema>, "pairedDevices"> & { pairedDevices: readonly PairedDevice[] };

interface SmartDevicesOptions {
  folder: string;
  secrets: Pick<VaultOperations, "vaultLoadSettingsSecrets" | "vaultSaveSettingsSecrets">;
  /** Where the devices reach this computer. */
  findEndpoints(): Pick<DoorEndpoints, "primaryLanIp" | "port" | "tunnelUrl">;
}

const mostAlerts = 20;
const notWorked = "The studio can't work this device by itself. Connect it with Home Assistant, then it answers by way of that.";

/** The televisions and hubs at the owner's home. */
export class SmartDevices {
  /**
   * The lock gets a function instead of the PIN, because this field is set up before the
   * constructor has filled `#kept`, and because `save` puts a new record in its place later.
   */
  readonly lock = new PinLock(() => this.#kept.devicePin);
  readonly #options: SmartDevicesOptions;
  readonly #file: string;
  /**
   * By brand, as the paired devices name it. A brand without an entry here ends in `notWorked`.
   */
  readonly #workers: Readonly<Record<string, WorkTelevision>>;
  #kept: Kept;
  #handoff: ActiveHandoff | null = null;
  #alerts: readonly EscalationAlert[] = [];

  constructor(options: SmartDevicesOptions) {
    this.#options = options;
    this.#file = join(options.folder, "smart-devices.json");
    this.#kept = read(this.#file);
    const keys = televisionKeys(options.secrets);
    // The LG worker needs a place for its keys as well, so it is wrapped to take the order alone,
    // like the other.
    this.#workers = { lg: (order) => workLgTelevision(order, keys), android_adb: workAndroidDevice };
  }

  get screenKey(): string {
    return this.#kept.screenKey;
  }

  /**
   * Both lists are copied, so a caller that changes its answer doesn't change what is held here.
   * The endpoints are asked for at each call, since the addresses are built from them.
   */
  state(): SmartDeviceHostState {
    const { primaryLanIp: lanIp, port, tunnelUrl } = this.#options.findEndpoints();
    const address = `http://${lanIp}:${port}`;
    return {
      pairedDevices: [...this.#kept.pairedDevices], devicePin: this.#kept.devicePin, lanIp, lanTvUrl: `${address}/tv`, lanWatchUrl: `${address}/api/bridge/watch`, tunnelUrl,
      activeHandoff: this.#handoff, escalationAlerts: [...this.#alerts],
    };
  }

  /**
   * The list replaces the old one whole, so a caller has to pass the devices that should stay,
   * too. A PIN that is left out keeps its present value.
   */
  save({ pairedDevices, devicePin = this.#kept.devicePin }: CommandOf<"smartDeviceSaveState">): void {
    this.#kept = { ...this.#kept, pairedDevices, devicePin };
    writeKeptRecord(this.#file, this.#kept);
  }

  /** What it finds, it knows from then on, also when a phone has asked. */
  async find(): Promise<FoundDevice[]> {
    const found = await findDevices();
    // A scan that finds nothing writes nothing. The kept list is read only after the scan has
    // ended, so what was saved meanwhile is part of the merge.
    if (found.length > 0) this.save({ pairedDevices: withFoundDevices(this.#kept.pairedDevices, found, Date.now()) });
    return found;
  }

  /** Never rejects. Nothing in the message comes from the device. */
  async control({ brand, ip, command, ...more }: CommandOf<"smartDeviceTvControl">): Promise<{ ok: boolean; message: string }> {
    // The further fields may hold anything: what isn't a string counts as empty.
    const text = (name: string) => (typeof more[name] === "string" ? more[name] : "");
    const known = this.#kept.pairedDevices.find((device) => device.ip === ip);
    const name = known?.name ?? ip;
    try {
      // This comes before the translation, because "status" is no word for a television and would
      // become null there.
      if (brand === "ps5" && command === "status") return await tellOfConsole(ip);
      const wanted = televisionCommand(command);
      // An address in the order goes before the kept one. With neither, the empty text makes
      // `wake` throw, and the owner reads why.
      const mac = text("mac") || known?.mac || "";
      // "wake" is compared as it came, since `televisionCommand` doesn't know it. "Turn on"
      // becomes turn_on and then power_on, which for an LG television means a wake packet, as its
      // worker has no request for that. Android devices go on to their worker, which has a key for
      // it.
      if (command === "wake" || (wanted === "power_on" && brand !== "android_adb")) return await wake(mac);
      if (!isPrivateHost(ip)) throw new Error("Only devices in your own network can be worked.");
      // Looks at own entries only: a brand such as "constructor" would otherwise find something
      // that every object inherits.
      const work = Object.hasOwn(this.#workers, brand) ? this.#workers[brand] : undefined;
      if (!work) throw new Error(notWorked);
      if (!wanted) throw new Error("No device knows this order. There are: power_on, power_off, volume_up, volume_down, mute, unmute, home, back, play, pause, stop, open, say.");
      if (wanted === "say" && !text("text").trim()) throw new Error("There is nothing to show.");
      // A device without a kept port passes undefined, so that the worker's own default applies.
      await work({ ip, port: known?.port, command: wanted, url: text("url"), text: text("text") });
      return { ok: true, message: `${name}: ${wanted.replaceAll("_", " ")}` };
    } catch (error) {
      return { ok: false, message: reasonOf(error) };
    }
  }

  /** Opens the address on a television, or shows the words there. What couldn't be shown stays for the devices that look at this computer's page. */
  async handOff({ title = "", speak = "", url = "", device = "", usualIp = "", ...more }: CommandOf<"smartDeviceHandoff">): Promise<ActiveHandoff> {
    // Only devices with an address and a brand that can be worked are up for choice.
    const televisions = toldApart(this.#kept.pairedDevices.filter(({ ip, brand }) => ip && workedBrands.includes(brand)), ({ ip = "" }) => ip);
    // A second match means that the wish is ambiguous. Then no television is chosen, and the
    // message lists the names.
    const [found, another] = devicesMeant(televisions, device, usualIp);
    const television = another ? undefined : found;
    // "Dinner" and "It is ready" become "Dinner: It is ready"; if one is empty, the other stands
    // without a colon.
    const text = [title, speak].filter(Boolean).join(": ");
    // An address goes before words: with both, the television opens the address, and the words
    // stay in the handoff.
    const order = url ? { command: "open", url } : { command: "say", text };
    const done = television?.ip && (url || text) ? await this.control({ brand: television.brand, ip: television.ip, ...order }) : null;
    const message = done?.ok
      ? `${television?.name} shows it.`
      : (done?.message ?? (televisions.length === 0 ? "No television is known that could show it." : `Which television? There are: ${televisions.map(({ name }) => name).join(", ")}.`));
    // The handoff is kept whether or not a television showed it, and replaces the one before.
    // `isShown` tells the two cases apart. An address that isn't of the web is kept as empty text.
    this.#handoff = { ...more, title, speak, url: url && safeAddress(url), device: television?.name ?? device, isShown: done?.ok ?? false, message, createdAt: Date.now() };
    return this.#handoff;
  }

  /**
   * The newest alert stands first, so the cut drops the oldest: with 20 there, the next one pushes
   * out the last. Summaries are cut to 1000 characters.
   */
  escalate({ callerSummary, channel }: CommandOf<"smartDeviceTriggerEscalation">): EscalationAlert {
    const alert = { id: createId("alert"), callerSummary: callerSummary.slice(0, 1000), channel, createdAt: Date.now() };
    this.#alerts = [alert, ...this.#alerts].slice(0, mostAlerts);
    return alert;
  }
}

/**
 * Needs no IP address, as the packet names the device by its network address. What it throws
 * becomes the message of `control`.
 */
async function wake(mac: string): Promise<{ ok: boolean; message: string }> {
  const packet = wakePacket(mac);
  if (!packet) throw new Error("To wake a device, its network address is needed, such as a4:bb:6d:12:34:56. A scan finds it while the device is on.");
  await sendWakePacket(packet);
  return { ok: true, message: "The call to wake up was sent. Devices don't answer it: it takes some seconds until one is on." };
}

/** What the televisions have given stands in the vault, with the keys of the settings. */
function televisionKeys(secrets: SmartDevicesOptions["secrets"]): TelevisionKeys {
  const placeOf = (ip: string) => `televisions.${ip.replaceAll(/[.:]/g, "_")}.key`;
  return {
    read: async (ip) => (await secrets.vaultLoadSettingsSecrets())[placeOf(ip)] ?? "",
    keep: (ip, key) => secrets.vaultSaveSettingsSecrets({ [placeOf(ip)]: key }),
  };
}

/**
 * Gives empty text where `webAddress` throws, because `handOff` has to finish its record even with
 * an unusable address.
 */
function safeAddress(text: string): string {
  try {
    return webAddress(text);
  } catch {
    return "";
  }
}

/**
 * The last fallback is for a record that doesn't fit as a whole. A key drawn here reaches the file
 * with the next `save`.
 */
function read(file: string): Kept {
  const kept = readKeptRecord(file, "The list of your devices at home");
  return keptSchema.safeParse(kept).data ?? { pairedDevices: [], devicePin: shippedPin, screenKey: newKey() };
}

/**
 * Checks the address itself, since `control` calls it before its own check. A failed query and no
 * answer are treated alike; a console in standby still counts as a good answer.
 */
async function tellOfConsole(ip: string): Promise<{ ok: boolean; message: string }> {
  if (!isPrivateHost(ip)) throw new Error("Only devices in your own network can be worked.");
  const answer = await findRunningTitle(ip).catch(() => null);
  if (!answer) return { ok: false, message: `No console answers at ${ip}.` };
  return { ok: true, message: answer.isOn ? "Your console is on, and doesn't say which game it runs." : "Your console is in standby." };
}
