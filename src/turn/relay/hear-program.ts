import { z } from "zod";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { bridgeSenderName, openQuestions } from "#agent/ide-bridge/bridge-messages.ts";
import { stoppedTaskCode, type BridgeMessage } from "#common/operations/bridge-operations.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { personaId } from "#workbench/platforms/platform-persona.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";
import { turnState } from "../turn-state.ts";

/** What came while no window was open is read, not heard. */
const freshMs = 2 * 60_000;
const mostRemembered = 50;

/** By any window, so that the next one doesn't say it again. */
const heard = storedRecord<readonly string[]>({ key: "daravor_heard_program_messages_v1", schema: entriesOf(z.string()), initial: [] });

/** The owner hears what a coding program writes, once, and sees how far it is with what he wrote. */
export function hearProgram(message: BridgeMessage, isAnswer: boolean): void {
  const { id, sender: platformId, type, code, title, content, choices = [], timestamp } = message;
  const isBlocker = choices.length > 0;
  // With a "chat" it only tells how far it is.
  const isProgress = isAnswer && type === "chat" && !isBlocker && code !== stoppedTaskCode;
  const progress = turnState.getState().platformProgress;
  if (isAnswer && progress?.platformId === platformId && !progress.isStopped) {
    turnState.patch({ platformProgress: isProgress ? { ...progress, focus: `${bridgeSenderName(message)}: ${title}` } : null });
  }
  if (code === stoppedTaskCode || Date.now() - timestamp > freshMs || heard.getState().includes(id)) return;
  heard.update((ids) => [id, ...ids].slice(0, mostRemembered));
  const settings = loadSettings();
  if (isProgress) return void platformVoiceAnnouncer.speakNavigationCalloutWithActivePersona({ platformId, markdown: content || title, settings });
  void platformVoiceAnnouncer.speakPlatformReply({
    platformId,
    settings,
    ...(isBlocker ? { markdown: `Heads up — ${title.replace(/^✋\s*|[.!?]$/g, "")}.\n\n${content}`, previewText: title } : { markdown: content || title }),
    isAwaited: isAnswer || directPlatformRelay.getActiveDirectPlatform()?.id === platformId,
    isBlocker,
  });
  if (isBlocker) callOffOnceAnswered(message);
}

/** The owner may answer in any window or in the program itself, or dismiss the question. */
function callOffOnceAnswered({ id, sender }: BridgeMessage): void {
  const alert = platformVoiceAnnouncer.getState().alerts[personaId(sender)];
  if (!alert) return;
  const stop = dockedBrowserAgent.subscribe(({ bridgeMessages }) => {
    if (openQuestions(bridgeMessages).some((question) => question.id === id)) return;
    stop();
    platformVoiceAnnouncer.callOff(sender, alert);
  });
}
