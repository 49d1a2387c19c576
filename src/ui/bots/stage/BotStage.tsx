import { defaultStudioBotId } from "#bots/catalogue/official-bot-catalogue.ts";
import { builtInFaceIdOf, lookOf, portraitOf } from "#bots/faces/face-choice.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { isPopout } from "#platform/windows/main-window.ts";
import { PaneErrorBoundary } from "../../kit/layout/PaneErrorBoundary.tsx";
import { BotFace } from "./BotFace.tsx";
import { MiniOrbIcon } from "./orb/MiniOrbIcon.tsx";
import { AvatarStage } from "./scene/AvatarStage.tsx";

interface BotStageProps {
  /** Nobody else than the assistant, where it is missing. */
  bot: BotRecord | undefined;
  stageId: string;
  heightPx: number;
  isBusy: boolean;
}

/** The bot that the owner talks to, as large as there is room: the assistant's nebula, an orb, or a face. */
export function BotStage({ bot, stageId, heightPx, isBusy }: BotStageProps) {
  const figure = figureOf(bot);
  return (
    <div className="relative grid place-items-center overflow-hidden bg-window" style={{ height: heightPx }}>
      <PaneErrorBoundary paneName="Stage" isWebGlSurface>
        <AvatarStage
          key={bot?.id}
          stageId={stageId}
          botId={bot?.id ?? defaultStudioBotId}
          isPrimaryWindow={!isPopout()}
          figure={figure}
          isBusy={isBusy}
          flatFigure={figure && <MiniOrbIcon size={heightPx - 24} />}
        >
          {bot && !figure && <BotFace botId={bot.id} botName={bot.name} {...lookOf(bot)} size="stage" customSizePx={heightPx - 24} isActiveBot hasUnreadAlert={bot.hasUnreadAlert} alertReason={bot.alertReason} />}
        </AvatarStage>
      </PaneErrorBoundary>
    </div>
  );
}

function figureOf(bot: BotRecord | undefined): "nebula" | "orb" | undefined {
  if (!bot || bot.id === defaultStudioBotId) return "nebula";
  return !portraitOf(bot) && builtInFaceIdOf(bot) === "vyra_orb" ? "orb" : undefined;
}
