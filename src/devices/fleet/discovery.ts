/*
 * Finds the owner's other devices, adds one by its address, and forgets one. A search takes the
 * host's findings, fills in what only the shared state knows, and then lets a heartbeat add the
 * cloud's side. Connecting by address asks the other computer who it is, pairs with it if a code
 * was given, and then puts it into the list. Problems come back as a status message in the state
 * and not as an exception in most of these cases.
 */
import { z } from "zod";
import { doorInfoSchema, doorPort, infoPath, pairPagePath, type PairAnswer } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { counted } from "#common/text/counted.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { request } from "#platform/http/request.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { ownDeviceName } from "./fleet-core.ts";
import type { DiscoveryOperations, FleetCore } from "./fleet-types.ts";
import { isStranger } from "./known-peers.ts";
import { alreadyLetIn, askPeer, mayGetToken } from "./remote/peer-calls.ts";
import { listUnifiedDevices } from "./unified-devices.ts";

const computerInfoPatienceMs = 5000;

export function createDiscoveryOperations(core: FleetCore): DiscoveryOperations {
  // Reads the state when it is called, so it has to come after the updates it should count.
  const counts = () => {
    const { activeDaraVorDevices, googleAccountDevices } = core.getState();
    return { activeCount: activeDaraVorDevices.length, googleCount: googleAccountDevices.length };
  };

  return {
    async discoverDevices(forceScrape = false) {
      const { fleetDiscoverDevices } = getShellBridge() ?? {};
      // Without a host that can search the network, the gateway is the only source left.
      if (!fleetDiscoverDevices) {
        await core.manager.syncCloudFleetHeartbeat("discover");
        return counts();
      }
      core.update({ isScanning: true, lastStatusMessage: "Looking for your other devices in this network…" });
      try {
        const found = await fleetDiscoverDevices({ forceScrape });
        if (!found.ok) {
          core.update({ isScanning: false, lastStatusMessage: `The search broke off: ${found.error}` });
          return counts();
        }
        const { googleAccountDevices, masterAccount } = found;
        // Runs before the update below, as both helpers still read the list from before the
        // search.
        const devices = found.activeDaraVorDevices.map((device) => byCloud(core, device) ?? withBot(core, device));
        const known = core.getState().remoteControlTarget;
        const others = devices.filter(({ isThisDevice, status }) => !isThisDevice && status === "online").length;
        // The device under control is swapped for its fresh entry, found by id or by endpoint. If
        // the search missed it, the old entry stays, so a device that is silent for a moment isn't
        // let go.
        core.update((state) => ({
          activeDaraVorDevices: devices, googleAccountDevices, isScanning: false,
          masterAccount: { ...state.masterAccount, ...masterAccount },
          remoteControlTarget: known && (devices.find(({ id, endpoint }) => id === known.id || endpoint === known.endpoint) ?? known),
          lastStatusMessage: others > 0 ? `Found ${counted(others, "other device")}.` : "Found no other device in this network. There, switch on “Let your devices in” under Settings, Devices.",
        }));
        // Comes after the list has been replaced. A search that broke off or threw doesn't get
        // here.
        await core.manager.syncCloudFleetHeartbeat("discover");
      } catch (error) {
        core.update({ isScanning: false, lastStatusMessage: `Discovery completed (${reasonOf(error, "ready")}).` });
      }
      return counts();
    },

    async connectRemoteDeviceByUrl(text, name, code = "") {
      const address = addressOf(text);
      if (!address) return false;
      // Null if nothing fitting answers. That alone doesn't end it: the device is then added with
      // default values.
      const found = await askInfo(address);
      // Checked before pairing, so that no code is used on this computer itself.
      if (found?.deviceId === core.getState().masterAccount.deviceId) {
        core.update({ lastStatusMessage: "This is the address of this computer. Enter the other one's." });
        return false;
      }
      const paired = code ? await pairWith(address, code) : null;
      if (paired && "problem" in paired) {
        core.update({ lastStatusMessage: paired.problem });
        return false;
      }
      // What the pairing tells of the studio goes before the earlier answer.
      const info = paired?.studio ?? found;
      const device: FleetDevice = {
        id: info?.deviceId ?? `remote_${address.replace(/[^a-z\d]/gi, "_")}`,
        name: name || info?.deviceName || `Remote Vyra Bot (${address})`,
        os: info?.os ?? "windows", appVersion: info?.version ?? "1.0.0", buildTimestamp: info?.buildTimestamp ?? 0,
        ip: info?.ip ?? address, endpoint: address, tunnelUrl: info?.tunnelUrl, email: core.getState().masterAccount.email || undefined,
        ...(info?.activeBotId && { activeBotId: info.activeBotId, activeBotName: info.activeBotName, activeBotIcon: info.activeBotIcon }),
        isThisDevice: false, status: "online",
      };
      // An entry with the same id or the same endpoint gives way to the new one, so the device
      // doesn't stand there twice. This device's own entry stays in any case.
      core.update((state) => ({
        activeDaraVorDevices: [
          ...state.activeDaraVorDevices.filter(({ id, endpoint, isThisDevice }) => isThisDevice || (id !== device.id && endpoint !== device.endpoint)), device,
        ],
      }));
      if (paired) {
        // The token has to be kept before remote control starts.
        await core.peers.keep({ device, token: paired.token });
        // It has to say who works on it.
        core.manager.startRemoteControl(device);
        // Not awaited: the connection stands without the way back, which may fail quietly.
        void letIn(core, device);
      }
      // The target is set here only without a pairing; after one, startRemoteControl has already
      // been called with the device.
      core.update({
        ...(!paired && { remoteControlTarget: device }),
        lastStatusMessage: info ? `Connected & remoted into "${device.name}"!` : `Remoted into "${device.name}"!`,
      });
      return true;
    },

    async forgetDevice(id) {
      // If the host fails here, the error goes to the caller and the device stays in the list.
      await getShellBridge()?.fleetForgetPeer?.({ id });
      if (core.getState().remoteControlTarget?.id === id) core.manager.stopRemoteControl();
      core.update((state) => ({ activeDaraVorDevices: state.activeDaraVorDevices.filter((device) => device.id !== id || device.isThisDevice) }));
      sendBroadcast("daravor_devices", "changed");
    },

    getUnifiedGoogleProfileDevices: () => listUnifiedDevices(core.getState()),
  };
}

/** One pairing is enough for both directions, where this studio's door is open as well. */
async function letIn(core: FleetCore, device: FleetDevice): Promise<void> {
  const bridge = getShellBridge();
  // Makes a key for the other studio here first. Without a host, or if it fails, there is nothing
  // to hand over.
  const made = await bridge?.fleetLetStudioIn?.({ name: device.name }).catch(() => null);
  if (!made) return;
  // The other studio gets the key; the id stays here, to take the entry back if it turns out to
  // have a key already.
  const taken = await askPeer(core, device, "let-in", z.object({ ok: z.literal(true) }), { body: made.key, isForDoor: true });
  // It comes in by the key that it has from before, and would stand in the list twice.
  if (!taken.ok && taken.error === alreadyLetIn) await bridge?.fleetRemoveDevice?.({ id: made.id });
}

/** What the cloud leads to stays within reach: its door in this network doesn't know this device. */
function byCloud(core: FleetCore, device: FleetDevice): FleetDevice | undefined {
  return isStranger(device) ? core.getState().activeDaraVorDevices.find(({ id, endpoint }) => id === device.id && endpoint.startsWith("cloud://")) : undefined;
}

/** The host doesn't know which bot is active on a device. */
function withBot(core: FleetCore, device: FleetDevice): FleetDevice {
  // For this device the bot comes from the account, for others from the last known entry. A device
  // seen for the first time gets undefined for all three fields.
  const { activeDaraVorDevices: known, masterAccount } = core.getState();
  const { activeBotId, activeBotName, activeBotIcon } = (device.isThisDevice ? masterAccount : known.find(({ id }) => id === device.id)) ?? {};
  return { ...device, activeBotId, activeBotName, activeBotIcon, ...(device.isThisDevice && { name: ownDeviceName(device.name) }) };
}

/** Also of the page for browsers, which the other computer shows beside its code. "" for nothing. */
function addressOf(text: string): string {
  const [typed = ""] = text.trim().split(/[#?]/);
  // Slashes at the end go first, or the page's path wouldn't stand at the end and would be left
  // in.
  const address = typed.replace(/\/+$/, "").replace(new RegExp(`(?<=[^/])${pairPagePath}$`), "");
  if (!address || /^https?:\/\//i.test(address)) return address;
  // In a network, "laptop" answers to this name.
  const named = address.replace(/^(?!localhost\b)(?=[\d-]*[a-z])[a-z\d-]+(?=:|$)/i, "$&.local");
  return `http://${named}${named.includes(":") ? "" : `:${doorPort}`}`;
}

async function askInfo(address: string) {
  // The path can follow directly, as addressOf has taken the slashes off the end. A silent address
  // is given up after five seconds.
  const answer = await request(address + infoPath, { via: "host", isOwnersAddress: true, firstByteMs: computerInfoPatienceMs });
  // A body that isn't JSON or doesn't fit the schema counts the same as no answer.
  return answer.ok ? (doorInfoSchema.safeParse(await answer.response.json().catch(() => null)).data ?? null) : null;
}

async function pairWith(address: string, code: string): Promise<PairAnswer | { problem: string }> {
  const parsed = parseWebAddress(address);
  // Checked before the host is asked, so the code isn't sent to an address that may not get a
  // token. One that can't be parsed is shown as it was typed.
  if (!parsed || !mayGetToken(address)) return { problem: `${parsed ? hostOf(parsed) : address} is outside your network. Over the internet, use its https address.` };
  const answer = await getShellBridge()?.fleetPairWith?.({ address, code }).catch(() => null);
  if (!answer) return { problem: "The studio's host doesn't answer." };
  return answer.ok ? answer.paired : { problem: answer.error };
}
