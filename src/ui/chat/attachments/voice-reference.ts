import { firstCharacters } from "#common/text/first-characters.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { useMomentarySign } from "../../kit/hooks/use-momentary-sign.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { attachmentSource } from "./attachment-source.ts";

/** More would crowd the chats out of the page's store. */
const longestStoredClip = 200_000;
const longestTranscript = 280;
const confirmationMs = 3500;

/** What the settings keep of a clip whose voice is to be copied; null when it is too long and stored nowhere else. */
export function voiceReferenceOf(attachment: ChatAttachment): Pick<AppSettings, "f5ttsRefAudioUrl" | "f5ttsRefText"> | null {
  const source = attachmentSource(attachment);
  const address = source && source.length > longestStoredClip ? attachment.mediaUrl : source;
  if (!address) return null;
  // Without a transcript the server listens for itself; the words of the clip before would spoil the voice.
  return { f5ttsRefAudioUrl: address, f5ttsRefText: firstCharacters(attachment.extractedText ?? "", longestTranscript) };
}

/** Makes a clip the one whose voice the voice-cloning speech copies, and says so for a moment. */
export function useAsVoiceReference(attachment: ChatAttachment) {
  const { isShown, show } = useMomentarySign(confirmationMs);

  function choose() {
    const reference = voiceReferenceOf(attachment);
    if (!reference) return showToast("This clip is too long to be a voice reference. Attach a shorter one.", { tone: "failed" });
    void updateSettings((current) => ({ ...current, ...reference }));
    show();
  }

  return { isConfirmed: isShown, choose };
}
