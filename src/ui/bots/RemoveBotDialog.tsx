import { cofounderBot, officialBotCatalogue } from "#bots/catalogue/official-bot-catalogue.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { isOwnBot, type BotRecord } from "#bots/manager/bot-records.ts";
import { ConfirmDialog } from "../kit/overlays/ConfirmDialog.tsx";
import { showToast } from "../kit/overlays/show-toast.ts";
import { deleteBot } from "./delete-bot.ts";

/** Asks before the owner's own bot goes for good, and before any other starts anew. */
export function RemoveBotDialog({ bot, onClose }: { bot: BotRecord; onClose: () => void }) {
  const isOwn = isOwnBot(bot);
  return (
    <ConfirmDialog
      isOpen
      title={`${isOwn ? "Delete" : "Reset"} ${bot.name}?`}
      text={isOwn
        ? "It goes with its face, voice, notes and files, its sign-ins, and all that its app has kept. Your chats with it stay."
        : `Its face, voice, notes, files and sign-ins go for good. ${forgetsOwner(bot) ? "It also forgets what you have taught it. Your chats with it stay." : "What it can do stays, and so do your chats with it."}`}
      confirmLabel={isOwn ? "Delete" : "Reset"}
      isDangerous
      onConfirm={() => void (isOwn ? deleteBot(bot) : reset(bot))}
      onClose={onClose}
    />
  );
}

/** One that came with the studio is as it came, but for the assistant that he has from the start. */
function forgetsOwner({ id, isSelfProgrammed }: BotRecord): boolean {
  return isSelfProgrammed === true && id !== cofounderBot.id && officialBotCatalogue.some((official) => official.id === id);
}

async function reset({ id, name }: BotRecord): Promise<void> {
  const { problem } = await botManager.deleteBotAndPurgeFiles(id);
  if (problem) showToast(`${name} begins anew, but its files are still there. ${problem}`, { tone: "failed" });
}
