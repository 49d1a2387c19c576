/*
 * Plays a sent recording. With the voice engine that copies voices, a button beside the player
 * makes the recording the reference for it.
 */
import { AudioLines, Check } from "lucide-react";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { AudioPlayer } from "../media/players/AudioPlayer.tsx";
import { useAsVoiceReference } from "./voice-reference.ts";

interface SentAudioProps {
  attachment: ChatAttachment;
  address: string;
  onFail: () => void;
}

export function SentAudio({ attachment, address, onFail }: SentAudioProps) {
  // Only this engine takes a reference, so with others the button is left out. The selector
  // returns a boolean, not the settings as a whole.
  const copiesVoices = useServiceState(currentSettings, ({ ttsEngine }) => ttsEngine === "f5tts");
  // isConfirmed comes from the hook and swaps both icon and label, which is how the owner sees
  // that the choice was taken.
  const { isConfirmed, choose } = useAsVoiceReference(attachment);
  return (
    <div className="flex max-w-full min-w-0 items-center gap-1">
      {copiesVoices && (
        <IconButton
          icon={isConfirmed ? Check : AudioLines}
          label={isConfirmed ? "This is the voice reference now" : "Use as voice reference"}
          onClick={choose}
        />
      )}
      <AudioPlayer address={address} title={attachment.name} onFail={onFail} className="w-80" />
    </div>
  );
}
