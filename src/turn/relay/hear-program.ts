import { stoppedTaskCode, type BridgeMessage } from "#common/operations/bridge-operations.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-persona.ts";
import { turnState } from "../turn-state.ts";

/** What came while no window was open is read, not heard. */
const freshMs = 2 * 60_000;

/** The owner hears what a coding program writes, and sees that it has answered him. */
export function hearProgram({ sender, type, code, title, content, choices = [], timestamp }: BridgeMessage, isAnswer: boolean): void {
  const { platformProgress } = turnState.getState();
  // With a "chat" it only tells how far it is.
  if (isAnswer && type !== "chat" && platformProgress?.platformId === sender) turnState.patch({ platformProgress: null });
  if (code === stoppedTaskCode || Date.now() - timestamp > freshMs) return;
  const isBlocker = choices.length > 0;
  void platformVoiceAnnouncer.speakPlatformReply({
    platformId: sender,
    markdown: isBlocker ? `Heads up — ${title}.\n\n${content}` : content || title,
    settings: loadSettings(),
    isAwaited: isAnswer || directPlatformRelay.getActiveDirectPlatform()?.id === sender,
    isBlocker,
  });
}
