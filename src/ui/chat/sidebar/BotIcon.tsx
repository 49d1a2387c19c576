import type { BotRecord } from "#bots/manager/bot-records.ts";
import { classes } from "../../kit/classes.ts";

interface BotIconProps {
  bot: BotRecord;
  isActive?: boolean;
  size?: "normal" | "large";
}

const sizeLook = { normal: "size-6 text-control", large: "size-9 text-title" };

/** Stands for the bot's face; a dot tells that the bot has something to say. */
export function BotIcon({ bot: { icon, hasUnreadAlert }, isActive, size = "normal" }: BotIconProps) {
  return (
    <span
      aria-hidden
      className={classes(
        "relative grid shrink-0 place-items-center rounded-full border bg-raised leading-none",
        isActive ? "border-accent/70" : "border-line-strong",
        sizeLook[size],
      )}
    >
      {icon}
      {hasUnreadAlert && (
        <span data-tone="waiting" className="absolute -top-0.5 -right-0.5 size-2.5 rounded-full border-2 border-pane bg-tone" />
      )}
    </span>
  );
}
