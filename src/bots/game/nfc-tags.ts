import type { BotManagerCore } from "../manager/bot-manager-core.ts";
import type { RegistryOperations } from "../manager/bot-manager-types.ts";

interface TappedTag {
  ok: boolean;
  message: string;
  /** For the caller: nothing here carries it out. */
  command?: string;
}

/** Switches to the bot and the game of a tapped tag. One that nobody knows counts as the first. */
export async function triggerNfcTag(
  core: BotManagerCore,
  { selectBot, selectGameProfile }: Pick<RegistryOperations, "selectBot"> & { selectGameProfile(id: string): Promise<void> },
  tag: string,
  applyPersonality?: (personalityId: string) => void,
): Promise<TappedTag> {
  const wanted = tag.trim().toLowerCase();
  const { nfcBindings } = core.getState();
  const binding = nfcBindings.find(({ id, tagUid, label }) =>
    id.toLowerCase() === wanted || tagUid.toLowerCase() === wanted || label.toLowerCase().includes(wanted)) ?? nfcBindings[0];
  if (!binding) return { ok: false, message: `No NFC binding found for tag "${tag}".` };

  const { tagUid, label, botId, gameProfileId, command } = binding;
  if (botId) await selectBot(botId, applyPersonality, true);
  if (gameProfileId) await selectGameProfile(gameProfileId);
  const game = gameProfileId ? ` + Game Profile "${gameProfileId}"` : "";
  return { ok: true, command, message: `NFC Tag [${tagUid}] "${label}" triggered! Activated bot "${botId}"${game}.` };
}
