import { bridgeSenderName } from "#agent/ide-bridge/bridge-messages.ts";
import { stoppedTaskCode, type BridgeMessage } from "#common/operations/bridge-operations.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";
import { turnState } from "../turn-state.ts";

/** What came while no window was open is read, not heard. */
const freshMs = 2 * 60_000;

/** The owner hears what a coding program writes, and sees how far it is with what he wrote. */
export function hearProgram(message: BridgeMessage, isAnswer: boolean): void {
  const { sender: platformId, type, code, title, content, choices = [], timestamp } = message;
  const isBlocker = choices.length > 0;
  // With a "chat" it only tells how far it is.
  const isProgress = isAnswer && type === "chat" && !isBlocker && code !== stoppedTaskCode;
  if (isAnswer && turnState.getState().platformProgress?.platformId === platformId) {
    turnState.patch({ platformProgress: isProgress ? { platformId, focus: `${bridgeSenderName(message)}: ${title}` } : null });
  }
  if (code === stoppedTaskCode || Date.now() - timestamp > freshMs) return;
  const settings = loadSettings();
  if (isProgress) return void platformVoiceAnnouncer.speakNavigationCalloutWithActivePersona({ platformId, markdown: content || title, settings });
  void platformVoiceAnnouncer.speakPlatformReply({
    platformId,
    settings,
    ...(isBlocker ? { markdown: `Heads up — ${title.replace(/^✋\s*|[.!?]$/g, "")}.\n\n${content}`, previewText: title } : { markdown: content || title }),
    isAwaited: isAnswer || directPlatformRelay.getActiveDirectPlatform()?.id === platformId,
    isBlocker,
  });
}
