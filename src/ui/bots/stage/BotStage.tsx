/*
 * Shows the bot that the owner talks to, with the stage menu above it. figureOf decides between
 * the nebula, the orb and a face: the first two are left to AvatarStage, and a face is passed to
 * it as a child. The bot's id is the key of the error boundary, so a stage that failed for one bot
 * starts anew for the next.
 */
import { defaultStudioBotId } from "#bots/catalogue/official-bot-catalogue.ts";
import { builtInFaceIdOf, lookOf, portraitOf } from "#bots/faces/face-choice.ts";
import { builtInFacePresets } from "#bots/faces/face-presets.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { windowId } from "#platform/windows/broadcast.ts";
import { isPopout } from "#platform/windows/main-window.ts";
import { useIsChatBusy } from "../../frame/use-chat-bot.ts";
import { PaneErrorBoundary } from "../../kit/layout/PaneErrorBoundary.tsx";
import { BotFace } from "./BotFace.tsx";
import { MiniOrbIcon } from "./orb/MiniOrbIcon.tsx";
import { AvatarStage } from "./scene/AvatarStage.tsx";
import { StageMenu } from "./StageMenu.tsx";
import { useBotOnStage } from "./use-bot-on-stage.ts";

interface BotStageProps {
  stageId: string;
  /**
   * Height of the whole stage. The figure gets 24 pixels less, so a stage of 344 shows a face of
   * 320.
   */
  heightPx: number;
}

/** Who the owner talks to, as large as there is room: the assistant's nebula, an orb, or a face. */
export function BotStage({ stageId, heightPx }: BotStageProps) {
  const bot = useBotOnStage();
  const isBusy = useIsChatBusy();
  // With no bot on the stage, the default studio bot takes its place, and figureOf gives it the
  // nebula.
  const botId = bot?.id ?? defaultStudioBotId;
  const figure = figureOf(bot);
  const figurePx = heightPx - 24;
  const isPrimaryWindow = !isPopout();
  return (
    <div className="group/stage relative grid place-items-center overflow-hidden" style={{ height: heightPx }}>
      <PaneErrorBoundary key={botId} paneName="Stage" isWebGlSurface>
        <AvatarStage
          // Each bot's own window has a stage in the same place.
          stageId={isPrimaryWindow ? stageId : `${stageId}:${windowId}`}
          botId={botId}
          isPrimaryWindow={isPrimaryWindow}
          figure={figure}
          isBusy={isBusy}
          flatFigure={figure && <MiniOrbIcon size={figurePx} />}
        >
          {bot && !figure && (
            <BotFace
              botId={botId}
              botName={bot.name}
              {...lookOf(bot)}
              size="stage"
              customSizePx={figurePx}
              isActiveBot
              hasUnreadAlert={bot.hasUnreadAlert}
              alertReason={bot.alertReason}
              onToggleDisplayMode={(avatarDisplayMode) => void botManager.updateBotFacePreset(botId, facePresetOf(bot), bot.customAvatarUrl, undefined, { avatarDisplayMode })}
            />
          )}
        </AvatarStage>
      </PaneErrorBoundary>
      <StageMenu botId={botId} />
    </div>
  );
}

/** An orb and a style are no characters that could be shown in their place. */
function facePresetOf({ facePresetId }: BotRecord): string {
  // The orb is among the presets but is passed over here. An id that is missing or isn't in the
  // list finds nothing either, and all of these end at "orsela_cyber". So changing the display
  // mode always sends a character along with it.
  const character = builtInFacePresets.find(({ id }) => id === facePresetId && id !== "vyra_orb");
  return character?.id ?? "orsela_cyber";
}

function figureOf(bot: BotRecord | undefined): "nebula" | "orb" | undefined {
  // The default studio bot is a nebula whatever face it may have chosen.
  if (!bot || bot.id === defaultStudioBotId) return "nebula";
  // A portrait comes before the orb: a bot with both shows its portrait. Undefined means that
  // BotFace draws it.
  return !portraitOf(bot) && builtInFaceIdOf(bot) === "vyra_orb" ? "orb" : undefined;
}
