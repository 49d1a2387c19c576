import { z } from "zod";
import { changeTimesSchema, isSameVersion, mergeCopies, type SharedRecord } from "../stored/merge-copies.ts";

interface BotCopy extends SharedRecord {
  id: string;
  updatedAt?: number | undefined;
}

/** What of the owner's bots decides which copy is newer; all else passes through. */
export const botCopiesSchema = z.looseObject({
  bots: z.array(z.looseObject({ id: z.string(), updatedAt: z.number().optional(), partTimes: changeTimesSchema.optional() })),
  deletedBotIds: z.array(z.string()).catch([]),
  deletedBotsAt: z.record(z.string(), z.number()).catch({}),
  /** What the owner's bots know of his games. */
  gameProfiles: z.array(z.looseObject({ id: z.string(), updatedAt: z.number() })).catch([]),
});
export type BotCopies = z.infer<typeof botCopiesSchema>;

/**
 * Adds the bots that only others know, and takes over what they have changed last of each. Every window writes the whole list:
 * without this, one that has not heard of a new bot yet would erase it. The same list comes back when there is nothing new.
 */
export function mergeBots<Bot extends BotCopy>(own: readonly Bot[], others: readonly Bot[]): readonly Bot[] {
  const merged = [...own];
  for (const [place, theirs] of others.entries()) {
    const index = merged.findIndex(({ id }) => id === theirs.id);
    const ours = merged[index];
    // A new bot keeps its neighbour.
    if (!ours) merged.splice(merged.findIndex(({ id }) => id === others[place - 1]?.id) + 1, 0, theirs);
    // One that nobody has changed is as the studio's own version brings it.
    else if (theirs.updatedAt !== undefined && theirs !== ours) merged[index] = mergeCopies(ours, theirs);
  }
  return merged.length === own.length && merged.every((bot, index) => bot === own[index]) ? own : merged;
}

/** No profile is ever deleted. The same list comes back when there is nothing new. */
export function mergeGameProfiles<Profile extends { id: string; updatedAt: number }>(own: Profile[], others: readonly Profile[]): Profile[] {
  const newer = others.filter(({ id, updatedAt }) => updatedAt > (own.find((profile) => profile.id === id)?.updatedAt ?? -1));
  return newer.length === 0 ? own : [...newer, ...own.filter(({ id }) => !newer.some((profile) => profile.id === id))];
}

/** The given copy with what is newer in the known one. A bot that was deleted stays so, unless it was changed since. */
export function mergeBotCopies(known: BotCopies, given: BotCopies): BotCopies {
  const deletedBotsAt = { ...known.deletedBotsAt };
  for (const [id, time] of Object.entries(given.deletedBotsAt)) deletedBotsAt[id] = Math.max(time, deletedBotsAt[id] ?? 0);
  const bots = mergeBots(given.bots, known.bots).filter(({ id, updatedAt = 0 }) => updatedAt >= (deletedBotsAt[id] ?? 0));
  const deletedBotIds = [...new Set([...known.deletedBotIds, ...given.deletedBotIds])].filter((id) => !bots.some((bot) => bot.id === id));
  return { ...given, bots, deletedBotIds, deletedBotsAt, gameProfiles: mergeGameProfiles(given.gameProfiles, known.gameProfiles) };
}

/** Only the bots and games that are new, or were changed. Null where nothing was, and none deleted. */
export function newsOfBots(known: BotCopies, next: BotCopies): BotCopies | null {
  const before = new Map(known.bots.map((bot) => [bot.id, bot]));
  const bots = next.bots.filter((bot) => bot.updatedAt !== undefined && !isSameVersion(before.get(bot.id) ?? {}, bot));
  const isSameList = next.deletedBotIds.length === known.deletedBotIds.length && next.deletedBotIds.every((id) => known.deletedBotIds.includes(id));
  const gameProfiles = next.gameProfiles.filter(({ id, updatedAt }) => updatedAt > (known.gameProfiles.find((profile) => profile.id === id)?.updatedAt ?? -1));
  const { deletedBotIds, deletedBotsAt } = next;
  return bots.length + gameProfiles.length === 0 && isSameList ? null : { bots, deletedBotIds, deletedBotsAt, gameProfiles };
}
