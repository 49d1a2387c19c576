/*
 * Puts a bot's row into a context menu that starts with a new chat and goes on with the entries of
 * botActions. Those get setDialog, so a dialog they ask for is kept here and drawn beside the
 * menu.
 */
import { SquarePen } from "lucide-react";
import { useState, type ReactNode } from "react";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { botActions, type BotDialog } from "../../bots/bot-actions.ts";
import { BotDialogs } from "../../bots/BotDialogs.tsx";
import { ContextMenu } from "../../kit/overlays/ContextMenu.tsx";
import { beginChatLater } from "./choose-conversation.ts";

/** A bot in the list, with what can be done for it. */
export function BotMenu({ bot, children }: { bot: BotRecord; children: ReactNode }) {
  // Null while no dialog is open.
  const [dialog, setDialog] = useState<BotDialog | null>(null);
  return (
    <li className="min-w-0">
      <ContextMenu entries={[{ label: "New chat", icon: SquarePen, onSelect: () => beginChatLater(bot.id) }, ...botActions(bot, setDialog)]}>
        <div>{children}</div>
      </ContextMenu>
      <BotDialogs bot={bot} open={dialog} onClose={() => setDialog(null)} />
    </li>
  );
}
