import { currentSettings } from "#settings/settings-store.ts";
import { ownersVoiceMode, voiceDeliveryModes } from "#voice/catalogue/delivery-modes.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Menu } from "../../kit/overlays/Menu.tsx";

/** How replies are read out, and the way to another manner. */
export function VoiceModePill() {
  const current = voiceDeliveryModes[useServiceState(currentSettings, ownersVoiceMode)];
  return (
    <Menu
      align="end"
      trigger={
        <Button size="small" kind="quiet" title={`Voice Mode: ${current.label} — Click to switch`} aria-label={`Voice Mode: ${current.label}`}>
          <span aria-hidden>{current.icon}</span>
          <span className="max-tablet:hidden">{current.shortBadge}</span>
        </Button>
      }
      entries={[
        { heading: "Voice Mode (All Bots & IDEs)" },
        ...Object.values(voiceDeliveryModes).map(({ id, icon, label, maxSpokenChars }) => ({
          label: `${icon} ${label}`,
          hint: `Up to ${maxSpokenChars.toLocaleString()} spoken chars`,
          isChecked: id === current.id,
          onSelect: () => botVoiceEngine.setVoiceDeliveryMode(id, false),
        })),
      ]}
    />
  );
}
