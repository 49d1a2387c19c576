import { z } from "zod";
import { nameOf } from "../fleet-core.ts";
import type { FleetCore, RemoteBotConfig, RemoteOperations } from "../fleet-types.ts";
import { takeBotOf } from "./hold-session.ts";
import { askPeer } from "./peer-calls.ts";

const text = z.string().optional().catch(undefined);
const ok = z.literal(true);
const longestDetail = 240;

/** All that one device may know and change of another one's bot. */
export const botConfigSchema: z.ZodType<RemoteBotConfig> = z.object({
  activeBotId: text, activeBotName: text, activeBotIcon: text, facePresetId: text, geminiVoice: text, ttsEngine: text,
});
const chatSchema = z.object({ ok, messages: z.array(z.unknown()) });
const configSchema = z.object({ ok, config: botConfigSchema });
const screenSchema = z.object({ ok, dataUrl: z.string().startsWith("data:image/") });

type RemoteViews = Pick<RemoteOperations, "fetchRemoteChatHistory" | "fetchRemoteBotConfig" | "saveRemoteBotConfig" | "captureRemoteDeviceScreen">;

/** What is seen and set of the device that this one works on. */
export function createRemoteViews(core: FleetCore): RemoteViews {
  const usualTarget = () => core.getState().remoteControlTarget;

  return {
    async fetchRemoteChatHistory(target = usualTarget()) {
      if (!target) return [];
      const answer = await askPeer(core, target, "remote-chat", chatSchema);
      if (answer.ok) core.update({ remoteChatHistory: answer.value.messages });
      return core.getState().remoteChatHistory;
    },

    async fetchRemoteBotConfig(target = usualTarget()) {
      const answer = target && (await askPeer(core, target, "remote-bot-config", configSchema));
      if (answer?.ok) core.update({ remoteBotConfig: answer.value.config });
      return core.getState().remoteBotConfig;
    },

    async saveRemoteBotConfig(patch, target = usualTarget()) {
      if (!target) return false;
      const { deviceName } = core.getState().masterAccount;
      core.manager.recordRemoteAuditEntry({
        controllerDevice: deviceName || "My Desktop PC", targetDevice: nameOf(target), targetOs: target.os || "android", actionType: "settings_updated",
        summary: `Updated remote bot configuration on "${nameOf(target)}"`, details: JSON.stringify(patch).slice(0, longestDetail),
      });
      const answer = await askPeer(core, target, "remote-bot-config", z.object({ ok }), { body: { config: patch, updatedBy: deviceName } });
      if (!answer.ok) return false;
      if (target.id === usualTarget()?.id) takeBotOf(core, patch);
      core.update((state) => ({
        remoteBotConfig: { ...state.remoteBotConfig, ...patch }, lastStatusMessage: `⚙️ Remotely saved configuration settings to "${nameOf(target)}"!`,
      }));
      return true;
    },

    async captureRemoteDeviceScreen(target = usualTarget(), isQuiet = false) {
      const answer = target && (await askPeer(core, target, "screen", screenSchema));
      if (!target || !answer?.ok) return undefined;
      const { dataUrl } = answer.value;
      // The owner may have turned to another device meanwhile, which must not show this one's.
      if (target.id === usualTarget()?.id) core.update({ remoteScreenDataUrl: dataUrl, ...(!isQuiet && { lastStatusMessage: `Captured live remote screen from "${nameOf(target)}".` }) });
      return dataUrl;
    },
  };
}
