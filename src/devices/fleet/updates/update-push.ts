/*
 * Tells other devices to update and has the shell publish a build. An order goes to the device's
 * own door if it has a web address, and by the cloud if nothing usable comes back from there.
 * While an operation runs, isPushingUpdate is on, and its outcome then replaces the status line.
 * This device is never ordered: its update is left to the manager's selfUpdateThisDevice.
 */
import { doorTokenHeader } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { updateAnswerSchema, updatePath, type UpdateAnswer } from "#common/operations/update-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { request } from "#platform/http/request.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { hasCloudRoad } from "../cloud/goes-by-cloud.ts";
import { sendCloudCommand } from "../cloud/gateway-calls.ts";
import { nameOf } from "../fleet-core.ts";
import type { FleetCore } from "../fleet-types.ts";
import { isStranger } from "../known-peers.ts";
import { mayGetToken } from "../remote/peer-calls.ts";
import type { UpdateOperations } from "./update-types.ts";

/** The other computer asks its server first. */
const orderPatienceMs = 150_000;

/** Tablets like to pass for a computer, but for none with Windows. */
const isPhone = ({ os, name }: Pick<FleetDevice, "os" | "name">) => os === "android" || (os !== "windows" && /\btab(?:let)?\b|galaxy|pixel|sm-x|sm-t|android/i.test(name));

/** Computers that have let this one in, and what the cloud reaches. A phone's package comes from the maker's site. */
export function takesUpdates(core: Pick<FleetCore, "getState">, device: FleetDevice): boolean {
  if (device.isThisDevice || isStranger(device)) return false;
  // Tested before the cloud, so a device with a web address needs neither a cloud road nor, if it
  // is a phone, a download site.
  if (device.endpoint.startsWith("http")) return true;
  return hasCloudRoad(core.getState(), device) && (!isPhone(device) || BrandConfig.downloadSiteUrl !== "");
}

export function createUpdatePush(core: FleetCore): Pick<UpdateOperations, "pushUpdateToAllDevices" | "pushUpdateToSingleDevice" | "publishBuildToGitHub"> {
  return {
    async pushUpdateToAllDevices() {
      const devices = core.getState().activeDaraVorDevices.filter((device) => takesUpdates(core, device));
      core.update({ isPushingUpdate: true, lastStatusMessage: "🔄 Telling all your devices to update…" });
      // All orders run at the same time, so one slow device doesn't hold up the others. The
      // answers still stand in the order of the devices, not in that of their arrival.
      const answers = await Promise.all(devices.map((device) => order(core, device)));
      // Its host restarts, so it comes last.
      if (getShellBridge()?.fleetSelfUpdate) answers.push(await core.manager.selfUpdateThisDevice());
      const message = answers.length > 0 ? answers.map((answer) => answer.message).join("\n") : "No device can be updated from here.";
      // Needed after the update of this device too: that has cleared the flag and left only its
      // own message, which the joined one now replaces.
      core.update({ isPushingUpdate: false, lastStatusMessage: message });
      // One success is enough: if one device agrees and two fail, this is true, and the message
      // has a line for each. With no answers it is false.
      return { ok: answers.some(({ ok }) => ok), message };
    },

    async pushUpdateToSingleDevice(device) {
      // Returns before the flag is set, since the update of this device looks after the status
      // line itself.
      if (device.isThisDevice) return core.manager.selfUpdateThisDevice();
      core.update({ isPushingUpdate: true, lastStatusMessage: `🔄 Sending live silent update signal to "${nameOf(device)}" (${device.endpoint})...` });
      const answer = await order(core, device);
      core.update({ isPushingUpdate: false, lastStatusMessage: answer.message });
      return answer;
    },

    async publishBuildToGitHub(tag, notes) {
      const { fleetPublishGithubRelease: publish } = getShellBridge() ?? {};
      if (!publish) return { ok: false, message: "Publishing to GitHub Releases requires the Vyra Bot Desktop app." };
      core.update({ isPushingUpdate: true, lastStatusMessage: "☁️ Publishing the latest build to GitHub Releases..." });
      // A rejection becomes an answer, so the line that clears isPushingUpdate is reached in that
      // case too.
      const answer = await publish({ tag, notes }).catch((error: unknown) => ({ ok: false, message: `GitHub publish failed: ${reasonOf(error)}` }));
      core.update({ isPushingUpdate: false, lastStatusMessage: answer.message });
      return answer;
    },
  };
}

/** At its door, and else by the cloud. */
async function order(core: FleetCore, device: FleetDevice): Promise<UpdateAnswer> {
  const name = nameOf(device);
  const atDoor = device.endpoint.startsWith("http") ? await orderAtDoor(core, device, name) : null;
  // Any answer from the door is final, also a refusal. Only null goes on to the cloud, so a device
  // that says no isn't asked a second time.
  if (atDoor) return { ok: atDoor.ok, message: `${name}: ${atDoor.message}` };
  const isOfPhone = isPhone(device);
  const downloadUrl = BrandConfig.downloadSiteUrl && `${BrandConfig.downloadSiteUrl}/download/${isOfPhone ? "android" : "windows"}`;
  const version = core.getState().centralUpdateStatus?.currentVersion ?? "1.0.0";
  if (!(await sendCloudCommand(core, device.id, "trigger_update", { downloadUrl, r2FallbackUrl: downloadUrl, version }))) {
    return { ok: false, message: `Could not reach "${name}" on LAN or Cloud Fleet Relay.` };
  }
  // Says that the command was handed over, not that the device has updated; the outcome there
  // isn't awaited.
  return {
    ok: true,
    message: isOfPhone
      ? `📲 Sent live APK update push to "${name}"! If the app is open on your tablet it will prompt to update.`
      : `☁️ Queued remote update for "${name}" via Cloudflare Fleet Relay.`,
  };
}

/** Null where nobody answers. */
async function orderAtDoor({ peers }: FleetCore, { id, endpoint }: FleetDevice, deviceName: string): Promise<UpdateAnswer | null> {
  const { fleetPushUpdateDevice } = getShellBridge() ?? {};
  // With a shell that can do it, the host knocks at the door and no token is looked up here. Its
  // failure counts as no answer.
  if (fleetPushUpdateDevice) return fleetPushUpdateDevice({ endpoint, deviceName }).catch(() => null);
  // The address is judged before the token is looked up, so one that may not have it is never sent
  // it. Without a token no request is made, and the order goes by the cloud.
  const token = mayGetToken(endpoint) ? peers.tokenOf(id) : "";
  if (!token) return null;
  const answer = await request(endpoint + updatePath, { method: "POST", body: "{}", headers: { "Content-Type": "application/json", [doorTokenHeader]: token }, firstByteMs: orderPatienceMs });
  // An error status, a body that isn't JSON and an answer of the wrong shape all count as nobody
  // answering.
  return answer.ok ? (updateAnswerSchema.safeParse(await answer.response.json().catch(() => null)).data ?? null) : null;
}
