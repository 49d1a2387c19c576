import { Suspense } from "react";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { lazyPart } from "../kit/lazy-part.ts";
import type { BotDialog } from "./bot-actions.ts";
import { RemoveBotDialog } from "./RemoveBotDialog.tsx";

const BotStudio = lazyPart(() => import("../chat/studios/BotStudio.tsx").then((module) => module.BotStudio));
const BotDuties = lazyPart(() => import("./BotDuties.tsx").then((module) => module.BotDuties));

/** What a bot's menu has opened. */
export function BotDialogs({ bot, open, onClose }: { bot: BotRecord; open: BotDialog | null; onClose: () => void }) {
  return (
    <>
      <RemoveBotDialog bot={open === "removal" ? bot : null} onClose={onClose} />
      <Suspense>
        {open === "studio" && <BotStudio botId={bot.id} onClose={onClose} />}
        {open === "duties" && <BotDuties bot={bot} onClose={onClose} />}
      </Suspense>
    </>
  );
}
