/*
 * Leaves an alert on a bot's record and hands it out once. triggerBotAlert sets flag, reason and
 * spoken text; consumePendingSpokenAlert returns the last two and clears all three.
 */
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { AlertOperations } from "../bot-manager-types.ts";

export function createAlertOperations(core: BotManagerCore): AlertOperations {
  return {
    async triggerBotAlert(botId, preview, { reason, pendingSpokenText = preview }) {
      core.changeBot(botId, (bot) => ({
        ...bot, hasUnreadAlert: true, alertReason: reason, pendingSpokenAlert: pendingSpokenText,
      }));
      await core.save();
    },

    consumePendingSpokenAlert(botId) {
      const { hasUnreadAlert, alertReason, pendingSpokenAlert } = core.find(botId) ?? {};
      // Any of the three will do: selecting a bot clears flag and reason but leaves the spoken
      // text.
      if (hasUnreadAlert || alertReason || pendingSpokenAlert) {
        core.changeBot(botId, (bot) => ({
          ...bot, hasUnreadAlert: false, alertReason: undefined, pendingSpokenAlert: undefined,
        }));
        core.persistDebounced(400);
        core.emit();
      }
      return { spokenText: pendingSpokenAlert ?? null, reason: alertReason };
    },
  };
}
