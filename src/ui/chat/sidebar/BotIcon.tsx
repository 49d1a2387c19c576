/*
 * Draws a bot's face in one of two sizes, 24 or 36 pixels, with its alert state handed on to
 * BotFace. The large one also gets a small sign in its corner when another known bot has the same
 * face, so that the two can be told apart.
 */
import { lookOf } from "#bots/faces/face-choice.ts";
import { knownBots } from "#bots/manager/known-bots.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { BotFace } from "../../bots/stage/BotFace.tsx";
import { signOf } from "../../bots/stage/bot-sign.ts";
import { hasFaceOfAnother } from "../../bots/stage/shared-faces.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

interface BotIconProps {
  bot: BotRecord;
  isActive?: boolean;
  size?: "normal" | "large";
}

/** A bot in a list; a dot tells that it has something to say. */
export function BotIcon({ bot, isActive = false, size = "normal" }: BotIconProps) {
  const isLarge = size === "large";
  // The size is asked first, so normal icons skip the comparison with the other bots and never
  // show the sign.
  const needsSign = useServiceState(knownBots, ({ bots }) => isLarge && hasFaceOfAnother(bot, bots));
  return (
    <span aria-hidden className="relative shrink-0">
      <BotFace
        botId={bot.id}
        botName={bot.name}
        {...lookOf(bot)}
        customSizePx={isLarge ? 36 : 24}
        isActiveBot={isActive}
        hasUnreadAlert={bot.hasUnreadAlert}
        alertReason={bot.alertReason}
      />
      {needsSign && (
        <span className="absolute -right-1 -bottom-1 grid size-4 place-items-center rounded-full border border-line-strong bg-pane text-[10px] leading-none font-semibold">
          {signOf(bot)}
        </span>
      )}
    </span>
  );
}
