import { pause } from "#common/pause.ts";

/** The part of the browser's Bluetooth that watches need. Not every browser has it. */
interface Characteristic extends EventTarget {
  value?: DataView;
  startNotifications(): Promise<Characteristic>;
  writeValueWithoutResponse(bytes: Uint8Array<ArrayBuffer>): Promise<void>;
}
interface Service {
  getCharacteristic(id: string): Promise<Characteristic>;
}
interface BluetoothDevice extends EventTarget {
  id?: string;
  name?: string;
  gatt?: { connect(): Promise<{ getPrimaryService(id: string): Promise<Service> }> };
}
interface Bluetooth {
  requestDevice(options: { acceptAllDevices: true; optionalServices: string[] }): Promise<BluetoothDevice>;
}

const uart = { service: "6e400001-b5a3-f393-e0a9-e50e24dcca9e", write: "6e400002-b5a3-f393-e0a9-e50e24dcca9e", read: "6e400003-b5a3-f393-e0a9-e50e24dcca9e" };
const chunkBytes = 20;
const endOfLineMs = 500;

export interface WatchListeners {
  onText(text: string): void;
  onHeartRate(beats: number, watchName: string): void;
  onLost(): void;
}

export interface ConnectedWatch {
  id: string;
  name: string;
  /** Null where the watch takes no text. */
  write: ((line: string, pauseMs?: number) => Promise<void>) | null;
}

export function hasBluetooth(): boolean {
  return bluetooth() !== undefined;
}

/** The owner chooses his watch. Rejects when he doesn't, or when it can't be reached. */
export async function connectWatch({ onText, onHeartRate, onLost }: WatchListeners): Promise<ConnectedWatch> {
  const device = await bluetooth()?.requestDevice({ acceptAllDevices: true, optionalServices: [uart.service, "heart_rate"] });
  if (!device?.gatt) throw new Error("Bluetooth pairing cancelled.");
  const name = device.name || "BLE Smartwatch";
  device.addEventListener("gattserverdisconnected", onLost);
  const server = await device.gatt.connect();
  const text = await server.getPrimaryService(uart.service).then(async (service) => {
    const [input, output] = await Promise.all([service.getCharacteristic(uart.write), service.getCharacteristic(uart.read)]);
    await follow(output, takeLines(onText));
    return input;
  }).catch(() => null);
  await server.getPrimaryService("heart_rate").then(async (service) => {
    await follow(await service.getCharacteristic("heart_rate_measurement"), (value) => onHeartRate(readHeartRate(value), name));
  }).catch(() => {});
  // One line after the other: the watch would run two that are mixed.
  let lastLine = Promise.resolve();
  const write = (line: string, pauseMs = 0) => {
    const written = lastLine.then(() => text && writeInChunks(text, line, pauseMs)).then(() => {});
    lastLine = written.catch(() => {});
    return written;
  };
  return { id: device.id ?? String(Date.now()), name, write: text && write };
}

/** A watch sends a longer line in pieces. What has no end of its own is taken as it is, soon after. */
function takeLines(onText: (text: string) => void): (value: DataView) => void {
  const decoder = new TextDecoder();
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let rest = "";
  const tell = (line: string) => line.trim() && onText(line.trim());
  return (value) => {
    clearTimeout(waiting);
    const lines = (rest + decoder.decode(value, { stream: true })).split("\n");
    rest = lines.pop() ?? "";
    lines.forEach(tell);
    waiting = setTimeout(() => {
      tell(rest);
      rest = "";
    }, endOfLineMs);
  };
}

/** The first byte says how long the number is. */
export function readHeartRate(value: DataView): number {
  return value.getUint8(0) & 1 ? value.getUint16(1, true) : value.getUint8(1);
}

async function writeInChunks(input: Characteristic, line: string, pauseMs: number): Promise<void> {
  const bytes = new TextEncoder().encode(line);
  for (let at = 0; at < bytes.length; at += chunkBytes) {
    await input.writeValueWithoutResponse(bytes.slice(at, at + chunkBytes));
    if (pauseMs > 0) await pause(pauseMs);
  }
}

async function follow(characteristic: Characteristic, take: (value: DataView) => void): Promise<void> {
  characteristic.addEventListener("characteristicvaluechanged", () => characteristic.value && take(characteristic.value));
  await characteristic.startNotifications();
}

function bluetooth(): Bluetooth | undefined {
  return (navigator as { bluetooth?: Bluetooth }).bluetooth;
}
