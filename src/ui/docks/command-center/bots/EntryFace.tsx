/*
 * Draws an entry's face at the asked size; programs work too, as their entries carry a bot record.
 */
import { lookOf } from "#bots/faces/face-choice.ts";
import { BotFace } from "#ui/bots/stage/BotFace.tsx";
import type { BotDockEntry } from "./bot-dock-entry.ts";

export function EntryFace({ entry: { name, bot }, sizePx }: { entry: BotDockEntry; sizePx: number }) {
  return <BotFace botId={bot.id} botName={name} {...lookOf(bot)} customSizePx={sizePx} />;
}
