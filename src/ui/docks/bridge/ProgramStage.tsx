/*
 * Shows the platform's face in a strip of adjustable height, which is hidden in windows less than
 * 480px high. One kept size sets both the box and the face in it, and the announcer's current
 * speaker decides whether the face is active.
 */
import { lookOf } from "#bots/faces/face-choice.ts";
import type { DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { botOfPlatform, personaId } from "#workbench/platforms/platform-persona.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";
import { BotFace } from "../../bots/stage/BotFace.tsx";
import { useKeptSize } from "../../kit/hooks/use-kept-size.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { PaneStrip } from "../../kit/layout/PaneStrip.tsx";

/**
 * Taken off the height once, for above and below together: a stage of 144px holds a face of 120px,
 * the lowest one of 88px a face of 64px.
 */
const marginPx = 24;

/** A coding program's face above its talk, as large as the owner wants it. */
export function ProgramStage({ platform }: { platform: DirectPlatform }) {
  // The whole object is passed on to PaneStrip too, so the strip and the box work on the same size
  // and limits.
  const stage = useKeptSize("daravor_platform_popout_stage_h", { min: 88, max: 340, start: 144 });
  const isSpeaking = useServiceState(platformVoiceAnnouncer, ({ speakerId }) => speakerId === personaId(platform.id));
  const bot = botOfPlatform(platform);
  return (
    <section aria-label="Stage" className="flex shrink-0 flex-col [@media(height<480px)]:hidden">
      <div className="grid place-items-center bg-window" style={{ height: stage.size }}>
        <BotFace botId={bot.id} botName={bot.name} {...lookOf(bot)} size="stage" customSizePx={stage.size - marginPx} isActiveBot={isSpeaking} />
      </div>
      <PaneStrip label="Height of the stage" grows="down" {...stage} />
    </section>
  );
}
