import { Suspense, useState, type ReactNode } from "react";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { botActions } from "../../bots/bot-actions.ts";
import { RemoveBotDialog } from "../../bots/RemoveBotDialog.tsx";
import { lazyPart } from "../../kit/lazy-part.ts";
import { ContextMenu } from "../../kit/overlays/ContextMenu.tsx";

const BotStudio = lazyPart(() => import("../studios/BotStudio.tsx").then((module) => module.BotStudio));

/** A bot in the list, with what can be done for it. */
export function BotMenu({ bot, children }: { bot: BotRecord; children: ReactNode }) {
  const [isInStudio, setIsInStudio] = useState(false);
  const [isRemoving, setIsRemoving] = useState(false);
  return (
    <li className="min-w-0">
      <ContextMenu entries={botActions(bot, { onStudio: () => setIsInStudio(true), onRemove: () => setIsRemoving(true) })}>
        <div>{children}</div>
      </ContextMenu>
      <RemoveBotDialog bot={isRemoving ? bot : null} onClose={() => setIsRemoving(false)} />
      <Suspense>{isInStudio && <BotStudio botId={bot.id} onClose={() => setIsInStudio(false)} />}</Suspense>
    </li>
  );
}
