/*
 * Tries the devices against a made-up home with a television and an adb that record what they are
 * told. The home starts once for all tests, and nothing here resets its records, so a count in one
 * test can depend on what ran before. Folder, secrets and SmartDevices are new for each test. The
 * last test adds a real door server and goes through its routes by HTTP.
 */
import { Bonjour } from "bonjour-service";
import { randomInt } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { doorPort, doorTokenHeader } from "#common/fleet/door-protocol.ts";
import type { PairedDevice } from "#common/operations/smart-device-operations.ts";
import { startHome, type Home } from "../../tests/world/home/home.ts";
import type { ProgramStore } from "../bridge/programs/program-store.ts";
import { studioPlatform } from "../bridge/studio-door.ts";
import { DoorServer } from "../fleet/door/door-server.ts";
import type { PageSource } from "../server/page-source.ts";
import { phoneRoutes, screenRoutes } from "./device-routes.ts";
import { SmartDevices } from "./smart-devices.ts";
import { wakePacket } from "./wake.ts";

let home: Home;
let folder: string;
let devices: SmartDevices;
let secrets: Record<string, string>;

beforeAll(async () => {
  home = await startHome();
  // Set as stubs, so that one call can put the former values back after the last test.
  for (const [name, value] of Object.entries(home.variables)) vi.stubEnv(name, value);
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await home.close();
});
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "devices-"));
  secrets = {};
  // The functions look up the variable at each call, so what a test saves ends in its own object,
  // where it can be counted.
  devices = new SmartDevices({
    folder, findEndpoints: () => ({ primaryLanIp: "127.0.0.1", port: doorPort, tunnelUrl: null }),
    secrets: { vaultLoadSettingsSecrets: async () => secrets, vaultSaveSettingsSecrets: async (changes) => void Object.assign(secrets, changes) },
  });
  // Vitest runs a function returned from here after each test.
  return () => rmSync(folder, { recursive: true });
});

/**
 * A function, because the home doesn't exist yet when this line is read; it starts in beforeAll.
 */
const television = (): PairedDevice => ({ id: "tv", name: "Living room", brand: "lg", type: "tv", connectionType: "lan", ip: home.television.ip, status: "online", lastSeen: 1 });

it("finds televisions and hubs, each in its own way", async () => {
  const network = new Bonjour({ bind: "0.0.0.0" } as object);
  // The line break in the name must come out as a space. Without the probe, the name is announced
  // at once and not first checked for being taken.
  network.publish({ name: "Home\nAssistant", type: "home-assistant", port: 8123, probe: false });
  const found = await devices.find();
  // Ended before the expectations, so that a failing one leaves no announcement running.
  await new Promise<void>((resolve) => network.destroy(() => resolve()));
  expect(found).toContainEqual(expect.objectContaining({ name: home.television.name, brand: "lg", type: "tv", ip: home.television.ip }));
  expect(found).toContainEqual(expect.objectContaining({ name: "Shield TV", brand: "android_adb", ip: "127.8.8.8", port: 5555 }));
  expect(found).toContainEqual(expect.objectContaining({ name: "Home Assistant", brand: "home_assistant", type: "hub", port: 8123 }));
});

it("works a television once somebody has allowed it there, and shows there what is handed over", async () => {
  devices.save({ pairedDevices: [television()] });
  const order = { brand: "lg", ip: home.television.ip, command: "Volume up" };
  // Somebody at the television declines first. That must end in a message and not in an exception,
  // and it must not keep the next order from asking again.
  home.television.isRefused = true;
  expect(await devices.control(order)).toEqual({ ok: false, message: expect.stringContaining("said no on the television") });
  home.television.isRefused = false;
  // The order carries only the IP; the name in the message comes from the paired device saved
  // above.
  expect(await devices.control(order)).toEqual({ ok: true, message: "Living room: volume up" });
  expect(Object.keys(secrets)).toHaveLength(1);
  // No device is named, and the only paired television is taken.
  expect(await devices.handOff({ title: "Quote", url: "https://tea.test/quote" })).toMatchObject({ isShown: true, message: "Living room shows it." });
  expect(home.television.orders.at(-1)).toEqual({ order: "system.launcher/open", payload: { target: "https://tea.test/quote" } });
  // One question was declined and one allowed. The handoff after them asked nothing, because the
  // secret saved on the first success was used again.
  expect(home.television.questions).toBe(2);
  expect(await devices.control({ ...order, command: "open", url: "tea.test" })).toMatchObject({ ok: true });
  expect(home.television.orders.at(-1)).toEqual({ order: "system.launcher/open", payload: { target: "https://tea.test/" } });
  expect(await devices.control({ ...order, command: "say", text: " " })).toEqual({ ok: false, message: "There is nothing to show." });
  // A name that fits no paired television isn't replaced by the only one there is; the answer
  // lists the choices.
  expect(await devices.handOff({ speak: "Hi", device: "kitchen" })).toMatchObject({ isShown: false, message: "Which television? There are: Living room." });
  expect(await devices.handOff({ url: "file:///etc/passwd" })).toMatchObject({ isShown: false, url: "" });
});

it("lets no address become a command on an Android device", async () => {
  const order = { brand: "android_adb", ip: "127.8.8.8" };
  expect(await devices.control({ ...order, command: "open", url: "https://tea.test/?a='; reboot; '&b=1" })).toMatchObject({ ok: true });
  // The shell on the device gets this as one line, where a free quote would end the address and a
  // semicolon begin another command. As a URL, the quote becomes %27 and the space %20, so the
  // semicolons stay inside the outer quotes.
  expect(home.adbCalls().at(-1)).toBe("-s 127.8.8.8:5555 shell am start -a android.intent.action.VIEW -d 'https://tea.test/?a=%27;%20reboot;%20%27&b=1'");
  const calls = home.adbCalls().length;
  expect(await devices.control({ ...order, command: "reboot" })).toMatchObject({ ok: false });
  expect(await devices.control({ ...order, ip: "8.8.8.8", command: "home" })).toMatchObject({ ok: false });
  // The count is the same as before: both orders, an unknown command and an address outside the
  // home, were refused before adb was called.
  expect(home.adbCalls()).toHaveLength(calls);
});

it("wakes by the address of a network card only", () => {
  // Six bytes of ff and then the address 16 times, 102 bytes in all. Dashes, dots and capitals
  // make no difference.
  for (const mac of ["a4-BB-6d-12-34-56", "a4bb.6d12.3456"]) expect(wakePacket(mac)?.toString("hex")).toBe("ff".repeat(6) + "a4bb6d123456".repeat(16));
  // Five pairs, where a network card has six.
  expect(wakePacket("a4:bb:6d:12:34")).toBeNull();
});

it("answers the owner's phone by its token, and a screen by the PIN, of which few are tried", async () => {
  // The port is fixed, so a random loopback address keeps runs at the same time from taking it
  // from each other.
  const address = `127.${randomInt(1, 255)}.${randomInt(255)}.${randomInt(2, 255)}`;
  const phone = { id: "phone", label: "Phone", platform: studioPlatform };
  const programs = { idOf: (token: string) => (token === "good" ? "phone" : undefined), find: (id: string) => (id === "phone" ? phone : undefined), greet: () => () => {} };
  const door = new DoorServer({
    findAddresses: () => [address], page: { scriptPolicy: "'self'" } as PageSource, programs: programs as unknown as ProgramStore, onChange: () => {},
    routes: phoneRoutes(devices), openRoutes: screenRoutes(devices),
  });
  await door.open();
  // Redirects aren't followed, because the cookie is set on the 303 itself.
  const ask = (path: string, init: RequestInit = {}) => fetch(`http://${address}:${doorPort}${path}`, { redirect: "manual", ...init });
  const enter = (pin: string) => ask("/tv", { method: "POST", body: new URLSearchParams({ pin }) });
  try {
    // Even the right PIN is refused while it is the shipped one. This doesn't count as a wrong
    // try.
    expect((await enter(devices.state().devicePin)).status).toBe(403);
    devices.save({ pairedDevices: [television()], devicePin: "4711" });
    expect((await ask("/api/bridge/device-state")).status).toBe(401);
    const state = (await (await ask("/api/bridge/device-state", { headers: { [doorTokenHeader]: "good" } })).json()) as object;
    expect(state).toMatchObject({ pairedDevices: [{ name: "Living room" }] });
    expect(state).not.toHaveProperty("devicePin");

    // No device has this name, so no television is told, but the handoff is kept and the page
    // shows it.
    await devices.handOff({ title: "<script>alert(1)</script>", device: "none" });
    expect(await (await ask("/tv")).text()).toContain("Which PIN?");
    // Only the pair before the first semicolon goes back; the rest are instructions for the
    // browser.
    const cookie = (await enter("4711")).headers.get("set-cookie")?.split(";")[0] ?? "";
    const shown = await (await ask("/tv", { headers: { cookie } })).text();
    expect(shown).toContain("alert(1)");
    expect(shown).not.toContain("<script>");

    const port = await door.openTunnelEnd();
    door.tunnelHost = `127.0.0.1:${port}`;
    // Requests by way of the tunnel arrive at another port than the door's, and there the screen
    // routes don't exist.
    expect((await fetch(`http://127.0.0.1:${port}/tv`)).status).toBe(404);

    // These come after the successful entry, because the lock then refuses even the right PIN
    // until a minute has passed.
    for (const pin of ["1", "2", "3", "4", "5"]) expect((await enter(pin)).status).toBe(403);
    expect(await (await enter("4711")).text()).toContain("Try again in a minute");
    devices.save({ pairedDevices: [], devicePin: "0815" });
    // The cookie was made from the former PIN and no longer fits. Showing the page doesn't ask the
    // lock, so the wrong tries above play no part here.
    expect(await (await ask("/tv", { headers: { cookie } })).text()).toContain("Which PIN?");
  } finally {
    // Both ends are closed even when an expectation fails, so that no open port outlasts the test.
    await Promise.all([door.close(), door.closeTunnelEnd()]);
  }
});
