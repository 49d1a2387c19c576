import { Volume2 } from "lucide-react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Pill } from "../../kit/signs/Pill.tsx";

/** Who speaks at the moment, in whichever window: until then, this bot waits with what it has to say. */
export function SpeakerPill() {
  const speakerId = useServiceState(platformVoiceAnnouncer, (voices) => voices.speakerId);
  const botName = useServiceState(botManager, ({ bots }) => bots.find(({ id }) => id === speakerId)?.name);
  if (!speakerId) return null;
  const name = botName ?? (speakerId.startsWith("platform:") ? "A coding program" : BrandConfig.assistantName);
  return <Pill icon={Volume2}>{`${name} is speaking`}</Pill>;
}
