// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { asPaired } from "#common/devices-at-home.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { connectWatch, readHeartRate } from "./ble-watch.ts";
import { buttonSnippet, embedSnippet } from "./embed-snippet.ts";
import { smartDeviceHub } from "./smart-device-hub.ts";
import { notificationCommand } from "./watch-commands.ts";

// The lowest bit of the first byte tells the width of the rate. With 0 it is one byte, 72; with 1
// it is two, the low one first: 44 + 1 × 256 = 300.
it("reads short and long heart rates", () => {
  const rate = (...bytes: number[]) => readHeartRate(new DataView(Uint8Array.from(bytes).buffer));
  expect([rate(0, 72), rate(1, 44, 1)]).toEqual([72, 300]);
});

// Double quotes turn into single ones, and line breaks and backslashes into spaces, so the words
// can't end the string they stand in.
it("lets no caller's words run on the watch", () => {
  const command = notificationCommand(`"Ana"${"!".repeat(40)}`, 'Help\n");load("evil");("\\');
  // The last character is left out because the command itself ends with a line break, the only one
  // it may have.
  expect(command.slice(0, -1)).not.toContain("\n");
  // The title is cut at 28 characters: 'Ana' with its quotes takes 5, which leaves 23 of the 40
  // exclamation marks.
  expect(command).toBe(`\u0010E.showMessage("Help ');load('evil');(' ","'Ana'${"!".repeat(23)}");Bangle.buzz(120);\n`);
});

// "ü" and "í" fit into one byte and become \xfc and \xed. "ř" doesn't, so it is split and loses
// its accent; "€" and "–" come from the table, and "…" falls apart into three dots. The ice cube
// vanishes, and so does the wide quotation mark, which would otherwise turn into a plain one and
// end the string.
it("writes to the watch in the letters that it has", () => {
  expect(notificationCommand("Müller 🧊", "Tschüs, Jiří – 5 €…＂")).toContain(String.raw`("Tsch\xfcs, Jir\xed - 5 EUR...","M\xfcller ")`);
});

it("keeps an owner's name within the snippet", () => {
  const snippet = embedSnippet({ ownerName: '</script><img src=x onerror="a">' }, "https://tea.test/");
  // Two tags are the snippet's own opening and closing ones; a third would mean that the name had
  // closed the script early.
  expect(snippet.match(/<\/?script>/g)).toHaveLength(2);
  expect(snippet).not.toContain("<img");
  expect(snippet).toContain('src="https://tea.test/?widget=true&amp;role=visitor');
  const button = document.createElement("div");
  // Parsing the button as a page would shows that the escaped title comes back unchanged. The
  // endpoint has lost its trailing slash.
  button.innerHTML = buttonSnippet({ botId: "tea", title: 'Tea "& more" <b>' }, "https://tea.test/");
  expect(button.querySelector("script")?.dataset).toMatchObject({ botId: "tea", title: 'Tea "& more" <b>', endpoint: "https://tea.test" });
});

it("hears a watch's long line whole, and a short one without an end soon", async () => {
  vi.useFakeTimers();
  // Serves as every characteristic the service is asked for, so the test needs no identifiers.
  const output = Object.assign(new EventTarget(), { value: new DataView(new ArrayBuffer(0)), startNotifications: async () => {} });
  const service = { getCharacteristic: async () => output };
  // The heart rate service is refused, and connecting must succeed nevertheless.
  const gatt = { connect: async () => ({ getPrimaryService: (id: string) => (id === "heart_rate" ? Promise.reject(new Error("It has none.")) : Promise.resolve(service)) }) };
  const device = Object.assign(new EventTarget(), { id: "7", name: "Bangle.js 7", gatt });
  vi.stubGlobal("navigator", { ...navigator, bluetooth: { requestDevice: async () => device } });
  const heard: string[] = [];
  await connectWatch({ onText: (text) => heard.push(text), onHeartRate: () => {}, onLost: () => {} });
  const say = (text: string) => {
    // The value is set before the event goes out, since the event itself carries no text.
    output.value = new DataView(new TextEncoder().encode(text).buffer);
    output.dispatchEvent(new Event("characteristicvaluechanged"));
  };
  // A prompt comes without a line end, so it is only heard once time has passed.
  say(">");
  vi.advanceTimersByTime(1000);
  // No time passes between the pieces, so they must be joined until the line end arrives, which
  // isn't part of what is heard.
  for (const piece of ['{"t":"daravor","cmd"', ':"Run QA and give ', 'status"}\r\n']) say(piece);
  expect(heard).toEqual([">", '{"t":"daravor","cmd":"Run QA and give status"}']);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// Both watches refuse every service, which also shows that pairing succeeds with a watch that
// takes no text.
it("stays with the new watch when the one before it goes out of reach", async () => {
  const watches = ["Old", "New"].map((name) => Object.assign(new EventTarget(), {
    id: name, name, gatt: { connect: async () => ({ getPrimaryService: () => Promise.reject(new Error("It takes no text.")) }) },
  }));
  // The mock counts a call before it runs the function, so the first call reads index 0, the old
  // watch.
  const requestDevice = vi.fn(async () => watches[requestDevice.mock.calls.length - 1]);
  vi.stubGlobal("navigator", { ...navigator, bluetooth: { requestDevice } });
  for (const name of ["Old", "New"]) expect(await smartDeviceHub.pairBluetoothWatch()).toEqual({ ok: true, name });
  const lose = (index: number) => watches[index]?.dispatchEvent(new Event("gattserverdisconnected"));
  // The old connection's onLost runs while the new watch is the current one, and must change
  // nothing.
  lose(0);
  expect(smartDeviceHub.getState()).toMatchObject({ bleConnectedWatchName: "New", pairedDevices: [{ name: "New" }, { name: "Old" }] });
  lose(1);
  expect(smartDeviceHub.getState().bleConnectedWatchName).toBeUndefined();
  vi.unstubAllGlobals();
});

it("forgets no device that another window has found", async () => {
  const device = (id: string) => ({ id, name: id, brand: "lg", type: "tv" as const, connectionType: "lan" as const, status: "online", lastSeen: 1 });
  // Plays the host's storage. This window hasn't read these three yet, so forgetting one is only
  // right if it asks the host first.
  let kept = [device("tv_1"), device("tv_2"), device("tv_3")];
  setShellBridge({ smartDeviceGetState: async () => ({ pairedDevices: kept }), smartDeviceSaveState: async (state: { pairedDevices: typeof kept }) => void (kept = state.pairedDevices) } as unknown as ShellBridge);
  await smartDeviceHub.forgetDevice("tv_1");
  // The PIN is saved together with the list, which must not bring tv_1 back.
  await smartDeviceHub.changePin("2468");
  expect(kept.map(({ id }) => id)).toEqual(["tv_2", "tv_3"]);
  // Now the save rejects: the caller has to hear of it, and the state has to keep the PIN that the
  // host took last.
  setShellBridge({ smartDeviceSaveState: () => Promise.reject(new Error("The host does not answer.")) } as unknown as ShellBridge);
  await expect(smartDeviceHub.changePin("1357")).rejects.toThrow("does not answer");
  expect(smartDeviceHub.getState().devicePin).toBe("2468");
  // The bridge is shared by the tests of this file, so it is taken away again.
  setShellBridge(null);
});

it("knows the owner's usual television again when his router has given it another address", async () => {
  // The id contains the address, so it changes along with it; only the MAC stays the same.
  const television = (ip: string, mac: string) => ({ id: `tv_${ip}`, name: "TV", brand: "lg", type: "tv" as const, ip, port: 3000, mac });
  const before = [television("10.0.0.5", "aa"), television("10.0.0.6", "bb")].map((device) => asPaired(device, 1));
  const offered: Partial<ShellBridge> = {
    smartDeviceGetState: async () => ({ pairedDevices: before }) as never,
    // Keeps nothing, so the list checked below is the one that the scan itself put into the state.
    smartDeviceSaveState: async () => {},
    smartDeviceLanScan: async () => [television("10.0.0.9", "aa")],
  };
  setShellBridge(offered as ShellBridge);
  await updateSettings((settings) => ({ ...settings, defaultSmartTvIp: "10.0.0.5" }));
  await smartDeviceHub.scanLanDevices();
  // The television found again takes its former place, and the one that didn't answer stays in the
  // list.
  expect(smartDeviceHub.getState().pairedDevices.map(({ ip }) => ip)).toEqual(["10.0.0.9", "10.0.0.6"]);
  expect(loadSettings().defaultSmartTvIp).toBe("10.0.0.9");
  setShellBridge(null);
});

it("reaches a watch that is connected with another window, and shows what that one has found", async () => {
  const written: string[] = [];
  const input = { writeValueWithoutResponse: async (bytes: Uint8Array) => void written.push(new TextDecoder().decode(bytes)) };
  const output = Object.assign(new EventTarget(), { startNotifications: async () => {} });
  // Only the characteristic that starts with 6e400002 takes text; the other one just notifies.
  const service = { getCharacteristic: async (id: string) => (id.startsWith("6e400002") ? input : output) };
  const watch = Object.assign(new EventTarget(), {
    id: "7", name: "Bangle.js 7", gatt: { connect: async () => ({ getPrimaryService: async (id: string) => (id === "heart_rate" ? Promise.reject(new Error("It has none.")) : service) }) },
  });
  vi.stubGlobal("navigator", { ...navigator, bluetooth: { requestDevice: async () => watch } });
  // Resetting the modules gives each import its own variables, among them the watch and the
  // window's id, so two imports behave like two windows.
  const openWindow = async () => {
    vi.resetModules();
    const hub = await import("./smart-device-hub.ts");
    return { ...hub, close: hub.followOtherWindows() };
  };
  const one = await openWindow();
  await one.smartDeviceHub.pairBluetoothWatch();
  // Opens after the pairing was announced, so it learns of the watch only because the first window
  // answers its "opened" message.
  const later = await openWindow();
  await vi.waitFor(() => expect(later.smartDeviceHub.getState().bleConnectedWatchName).toBe("Bangle.js 7"));
  // Pairing has already written a greeting; only what the later window sends should count.
  written.length = 0;
  expect(await later.smartDeviceHub.sendBleWatchNotification("Tea", "The order is in.")).toBe(true);
  expect(written.join("")).toContain("The order is in.");

  one.close();
  // Closing the window that holds the watch broadcasts an empty name, and the later one forgets
  // the holder. The next notification therefore fails at once instead of waiting for an answer.
  await vi.waitFor(() => expect(later.smartDeviceHub.getState().bleConnectedWatchName).toBeUndefined());
  expect(await later.smartDeviceHub.sendBleWatchNotification("Tea", "Is anybody there?")).toBe(false);
  later.close();
  vi.unstubAllGlobals();
});
