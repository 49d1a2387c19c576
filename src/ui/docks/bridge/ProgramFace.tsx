/*
 * Draws a small face for one platform, hidden from screen readers, and marks it active while the
 * announcer's current speaker is that platform.
 */
import { lookOf } from "#bots/faces/face-choice.ts";
import { botOfPlatform, personaId, platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import type { DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";
import { BotFace } from "../../bots/stage/BotFace.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** A coding program's face in a list. It moves its mouth while the program speaks. */
export function ProgramFace({ platform }: { platform: DirectPlatform }) {
  // The result is dropped. The call is there so that the face is drawn again when the persona
  // store changes, as botOfPlatform below is a plain call and no hook.
  useServiceState(platformPersonaStore);
  const bot = botOfPlatform(platform);
  const isSpeaking = useServiceState(platformVoiceAnnouncer, ({ speakerId }) => speakerId === personaId(platform.id));
  return (
    <span aria-hidden className="shrink-0">
      <BotFace botId={bot.id} botName={bot.name} {...lookOf(bot)} customSizePx={24} isActiveBot={isSpeaking} />
    </span>
  );
}
