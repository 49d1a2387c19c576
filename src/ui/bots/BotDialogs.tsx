/*
 * Shows at most one of three dialogs for a bot, picked by the value of open, and none while that
 * is null. Each dialog's code comes by its own dynamic import, and Suspense has no fallback, so
 * nothing stands in its place until it is there.
 */
import { Suspense } from "react";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { lazyPart } from "../kit/lazy-part.ts";
import type { BotDialog } from "./bot-actions.ts";

const BotStudio = lazyPart(() => import("../chat/studios/BotStudio.tsx").then((module) => module.BotStudio));
const RemoveBotDialog = lazyPart(() => import("./RemoveBotDialog.tsx").then((module) => module.RemoveBotDialog));
const BotDuties = lazyPart(() => import("./BotDuties.tsx").then((module) => module.BotDuties));

/** What a bot's menu has opened. */
export function BotDialogs({ bot, open, onClose }: { bot: BotRecord; open: BotDialog | null; onClose: () => void }) {
  return (
    <Suspense>
      {open === "removal" && <RemoveBotDialog bot={bot} onClose={onClose} />}
      {open === "studio" && <BotStudio botId={bot.id} onClose={onClose} />}
      {open === "duties" && <BotDuties bot={bot} onClose={onClose} />}
    </Suspense>
  );
}
