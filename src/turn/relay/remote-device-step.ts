import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { anySignal } from "#common/any-signal.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import type { RoutedMessage } from "../routed-message.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { withCardContext } from "../with-card-context.ts";
import { remoteWorkSignal } from "./remote-work.ts";
import { speakRemoteReply } from "./speak-remote-reply.ts";
import { ownersMessage } from "../owners-message.ts";

/** The owner works on another of his devices from here: it runs the prompt. Null where that isn't so. */
export async function runOnRemoteDevice(message: RoutedMessage): Promise<string | null> {
  const { session, options } = message;
  const { remoteViewMode, remoteControlTarget: target } = deviceFleetManager.getState();
  if (options.isRemoteIncoming || options.bridgeTaskId || remoteViewMode === "local" || !target) return null;

  const label = nameOf(target) || "Remote Device";
  const replyId = newMessageId("ra");
  const placeholder = `🖥️ **Executing on Remote Device (${label})...**`;
  chatStore.appendMessages(
    session.id,
    ownersMessage("ru", message),
    { id: replyId, role: "assistant", content: placeholder, timestamp: Date.now(), isStreaming: true },
  );
  const finish = (content: string, error?: string) =>
    chatStore.patchMessage(session.id, replyId, { content, isStreaming: false, ...(error && { error }) });

  chatStore.setBusy(session.id);
  const signal = remoteWorkSignal();
  const { speechAbortId } = botVoiceEngine;
  try {
    const botId = target.activeBotId || session.botId || botManager.getActiveBot()?.id || "";
    const { reply } = await deviceFleetManager.executePromptOnRemoteTarget(withCardContext(message), botId, {
      signal,
      onQuestion: (text, over) => dockedBrowserAgent.requestMandatoryApproval({ tool: "remote_control_device" }, `${label} asks:\n${text}`, anySignal(signal, over), { isAboutPage: false }),
    });
    finish(`### 🖥️ Remote Session Reply — ${label}\n\n${reply}`);
    const settings = loadSettings();
    // He may have silenced the studio meanwhile, or hear something newer.
    const isWanted = speechAbortId === botVoiceEngine.speechAbortId;
    if (isWanted && (settings.autoSpeak || botVoiceEngine.getStatus().isLiveSession)) void speakRemoteReply(reply, settings);
    return reply;
  } catch (error) {
    if (signal.aborted) return finish("Stopped."), "";
    finish("", `${label} did not run this: ${reasonOf(error)}`);
    return "";
  } finally {
    // A turn may be running on this device as well.
    chatStore.setBusy(getRunningTurn()?.sessionId ?? null);
  }
}
