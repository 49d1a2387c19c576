/*
 * Makes its one child the trigger of a Radix tooltip, and draws the bot's name, with the badge
 * below if there is one, in a portal beside it.
 */
import * as Tooltip from "radix-ui/tooltip";
import type { ReactElement } from "react";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { useSurroundingOverlay } from "../../kit/overlays/overlay-layer.ts";

interface BotCardProps {
  bot: BotRecord;
  side: "right" | "bottom";
  /**
   * One element, which must pass on the props and the ref it gets: asChild puts the trigger's
   * handlers on it and adds no button around it.
   */
  children: ReactElement;
}

/** Tells who a bot is, while the pointer or the focus is on it. */
export function BotCard({ bot: { name, badge }, side, children }: BotCardProps) {
  const { layer } = useSurroundingOverlay();
  return (
    <Tooltip.Root>
      <Tooltip.Trigger asChild>{children}</Tooltip.Trigger>
      <Tooltip.Portal>
        <Tooltip.Content
          side={side}
          sideOffset={8}
          collisionPadding={12}
          className={`${layer} max-w-72 animate-float rounded-control border border-line-strong bg-hover px-3 py-2 shadow-menu select-none`}
        >
          <p className="font-medium">{name}</p>
          {badge && <p className="text-label text-soft">{badge}</p>}
        </Tooltip.Content>
      </Tooltip.Portal>
    </Tooltip.Root>
  );
}
