import { BrandConfig } from "#settings/brand-config.ts";
import { sendCloudCommand } from "../cloud/gateway-calls.ts";
import { nameOf } from "../fleet-core.ts";
import type { FleetCore, UpdateOperations } from "../fleet-types.ts";

export function createUpdatePush(core: FleetCore): Pick<UpdateOperations, "pushUpdateToSingleDevice"> {
  return {
    async pushUpdateToSingleDevice(device) {
      if (device.isThisDevice) return core.manager.selfUpdateThisDevice();
      const name = nameOf(device);
      core.update({ isPushingUpdate: true, lastStatusMessage: `🔄 Sending live silent update signal to "${name}" (${device.endpoint})...` });
      const isPhone = device.os === "android" || /tab|galaxy|pixel|sm-x|sm-t|android/i.test(name);
      const downloadUrl = BrandConfig.downloadSiteUrl && `${BrandConfig.downloadSiteUrl}/download/${isPhone ? "android" : "windows"}`;
      const version = core.getState().centralUpdateStatus?.currentVersion ?? "1.0.0";
      const ok = await sendCloudCommand(core, device.id, "trigger_update", { downloadUrl, r2FallbackUrl: downloadUrl, version });
      const message = ok
        ? `☁️ Queued remote update for "${name}" via Cloudflare Fleet Relay. It loads anew as soon as it is idle.`
        : `Could not reach "${name}" on LAN or Cloud Fleet Relay.`;
      core.update({ isPushingUpdate: false, lastStatusMessage: message });
      return { ok, message };
    },
  };
}
