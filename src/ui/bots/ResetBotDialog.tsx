/*
 * Asks before a bot is reset, which calls the same deletion of its files as the dialog for
 * deleting does. Null as bot draws nothing, and confirming doesn't wait for the deletion to
 * finish.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { ConfirmDialog } from "../kit/overlays/ConfirmDialog.tsx";

export function ResetBotDialog({ bot, onClose }: { bot: BotRecord | null; onClose: () => void }) {
  if (!bot) return null;
  return (
    <ConfirmDialog
      isOpen
      title={`Reset ${bot.name}?`}
      text="Its face, voice, notes and files go for good. What it can do stays, and so do your chats with it."
      confirmLabel="Reset"
      isDangerous
      onConfirm={() => void botManager.deleteBotAndPurgeFiles(bot.id)}
      onClose={onClose}
    />
  );
}
