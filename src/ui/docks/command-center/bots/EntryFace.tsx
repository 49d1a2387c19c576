import { lookOf } from "#bots/faces/face-choice.ts";
import { BotFace } from "#ui/bots/stage/BotFace.tsx";
import { initialsOf } from "#ui/bots/stage/bot-sign.ts";
import type { BotDockEntry } from "./bot-dock-entry.ts";

/** A bot's face; a coding program has only its initials. */
export function EntryFace({ entry: { id, name, bot }, sizePx }: { entry: BotDockEntry; sizePx: number }) {
  if (bot) return <BotFace botId={id} botName={name} {...lookOf(bot)} customSizePx={sizePx} />;
  return (
    <span data-tone="running" style={{ width: sizePx, height: sizePx }} className="grid shrink-0 place-items-center rounded-full border border-tone/60 bg-raised text-label font-semibold">
      {initialsOf(name)}
    </span>
  );
}
