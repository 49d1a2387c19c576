import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { chosenExecutionMode } from "#conversation/limits/execution-mode.ts";
import { pastedIn } from "#conversation/session/others-words.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { homeMission, projectAtHome } from "#workbench/mission/phone/home-mission.ts";
import { writeOwnersMessage } from "../owners-message.ts";
import { followSwitchOfMode } from "../prepare/mode-of-prompt.ts";
import type { RoutedMessage } from "../routed-message.ts";
import { pastesFor } from "../send-chat-options.ts";
import { withCardContext } from "../with-card-context.ts";
import { followRemoteWork } from "./follow-remote-work.ts";
import { speakRemoteReply } from "./speak-remote-reply.ts";
import { workingNote } from "./told-messages.ts";

/** The owner works on another of his devices from here: it runs the prompt. Null where that isn't so. */
export async function runOnRemoteDevice(message: RoutedMessage): Promise<string | null> {
  const { session, options, attachments } = message;
  const { remoteViewMode, remoteControlTarget: target } = deviceFleetManager.getState();
  if (options.isRemoteIncoming || options.bridgeTaskId || remoteViewMode === "local" || !target) return null;

  const label = nameOf(target) || "Remote Device";
  const replyId = newMessageId("ra");
  const promptId = writeOwnersMessage("ru", message, { id: replyId, role: "assistant", content: workingNote(label), timestamp: Date.now(), isStreaming: true });
  followSwitchOfMode(message.ownersWords);
  const { speechAbortId } = botVoiceEngine;
  const work = { promptId, deviceId: target.id, sessionId: session.id, replyId, prompt: withCardContext(message) };
  // A phone's chats are with the bots of its computer.
  const botId = (isPairedPhone() && session.botId) || target.activeBotId || session.botId || botManager.getActiveBot()?.id || "";
  const { mission } = homeMission.getState();
  const projectId = mission ? projectAtHome(mission, session) : undefined;
  const reply = await followRemoteWork(work, label, botId, { attachments, ownersWords: message.ownersWords, pasted: pastedIn(message.ownersWords, pastesFor(options)), isPlanOnly: chosenExecutionMode.getState() === "plan", asksFirst: dockedBrowserAgent.isSafeModeInForce(session.id), projectId });
  const settings = loadSettings();
  // He may have silenced the studio meanwhile, or hear something newer.
  const isWanted = reply && speechAbortId === botVoiceEngine.speechAbortId;
  if (isWanted && (settings.autoSpeak || botVoiceEngine.getStatus().isLiveSession)) void speakRemoteReply(reply, settings);
  return reply;
}
