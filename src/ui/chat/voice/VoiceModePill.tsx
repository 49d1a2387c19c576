/*
 * Offers a menu that sets how much of a reply is read aloud, or turns reading off. Silence is kept
 * apart from the delivery mode: the engine still has an active mode while silent, so the label,
 * the icon and the check marks look at silence first. Picking a mode therefore also turns the
 * voice on again.
 */
import { Volume2, VolumeX } from "lucide-react";
import { voiceDeliveryModes } from "#voice/catalogue/delivery-modes.ts";
import type { VoiceModeId } from "#voice/voice-types.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import type { MenuEntry } from "../../kit/overlays/menu-entries.tsx";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { audibly, hearReplies, silenceReplies, useIsSilent } from "./speech-switch.ts";
import { useIsBotSpeaking } from "./use-is-bot-speaking.ts";

const silence = { label: "Silent", hint: "Silent text-only mode" };

/** Whether and how replies are read out, and the way to change that. */
export function VoiceModePill() {
  const { activeVoiceMode, hasBookmarkedSpeech } = useServiceState(botVoiceEngine.status, (status) => ({
    activeVoiceMode: status.activeVoiceMode, hasBookmarkedSpeech: status.hasBookmarkedSpeech,
  }));
  const isSilent = useIsSilent();
  const isBotSpeaking = useIsBotSpeaking();
  // Belongs to the engine's active mode even while silent; the places that show it check
  // `isSilent` themselves.
  const { label, shortBadge } = voiceDeliveryModes[activeVoiceMode];
  const name = `Voice Mode: ${isSilent ? silence.label : label}`;
  // The separator travels with its entry, so the menu doesn't begin with a stray line when there
  // is nothing to resume.
  const keepReading: MenuEntry[] = [{ label: "Keep reading", onSelect: () => void botVoiceEngine.resumeBookmarkedSpeech(audibly()) }, "line"];
  return (
    <Menu
      align="end"
      trigger={
        <Button kind="quiet" title={`${name} — Click to switch`} aria-label={name} className="px-1.5! text-label">
          {isSilent ? <VolumeX aria-hidden className="opacity-60" /> : <Volume2 aria-hidden />}
          {/* The usual one needs no words. */}
          {!isSilent && activeVoiceMode !== "concise" && <span className="max-tablet:hidden">{shortBadge}</span>}
        </Button>
      }
      entries={[
        ...(hasBookmarkedSpeech && !isBotSpeaking ? keepReading : []),
        { heading: "Voice Mode (All Bots & IDEs)" },
        ...Object.values(voiceDeliveryModes).map(({ id, icon, label: ownLabel, maxSpokenChars }) => ({
          label: `${icon} ${ownLabel}`,
          hint: `Up to ${maxSpokenChars.toLocaleString()} spoken chars`,
          isChecked: !isSilent && id === activeVoiceMode,
          // Choosing the mode that is already active still matters: after silence it makes replies
          // audible again.
          onSelect: () => choose(id),
        })),
        "line",
        { label: `🔇 ${silence.label}`, hint: silence.hint, isChecked: isSilent, onSelect: silenceReplies },
      ]}
    />
  );
}

/**
 * Going from a longer mode to "concise" takes the engine's way back to the default. Picking
 * "concise" while it is already active, or any other mode, just sets that mode.
 */
function choose(mode: VoiceModeId): void {
  hearReplies();
  // Whoever is in the middle of a long story doesn't want to hear its end.
  if (mode === "concise" && botVoiceEngine.activeVoiceMode !== mode) botVoiceEngine.revertToDefaultVoiceMode();
  else botVoiceEngine.setVoiceDeliveryMode(mode, false);
}
