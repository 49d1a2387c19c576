/*
 * Asks before a bot is deleted and its files are purged. The caller opens and closes it through
 * bot, as null draws nothing, and confirming doesn't wait for the deletion to finish.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { ConfirmDialog } from "../kit/overlays/ConfirmDialog.tsx";

export function DeleteBotDialog({ bot, onClose }: { bot: BotRecord | null; onClose: () => void }) {
  if (!bot) return null;
  return (
    <ConfirmDialog
      isOpen
      title={`Delete ${bot.name}?`}
      text="Its face, voice, notes and files go for good. Your chats with it stay."
      confirmLabel="Delete"
      isDangerous
      onConfirm={() => void botManager.deleteBotAndPurgeFiles(bot.id)}
      onClose={onClose}
    />
  );
}
