/*
 * Defines which part of the manager's state is stored, and converts between the two. On the way
 * out persistedForm picks the fields; on the way in the schema checks them. The list helpers give
 * back the very same list when nothing has changed, so callers can compare by reference.
 */
import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { noteChanges } from "#common/stored/merge-copies.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { BotManagerState } from "./bot-manager-types.ts";
import { botRecordSchema, type BotRecord } from "./bot-records.ts";
import { storedGameFields } from "../game/game-state.ts";

/**
 * Keys that are not named here are dropped on reading, so a new stored field belongs both here and
 * in persistedForm. The default lets a store without deletion times still be read, whereas a
 * missing activeBotId makes the whole copy unreadable.
 */
const persistedBotStoreSchema = z.object({
  bots: entriesOf(botRecordSchema).readonly(),
  deletedBotIds: entriesOf(z.string()).readonly(),
  deletedBotsAt: z.record(z.string(), z.number()).default({}),
  activeBotId: z.string(),
  ...storedGameFields,
});

/** What of the manager's state outlasts the window. */
export type PersistedBotStore = z.output<typeof persistedBotStoreSchema>;

export const botStoreKey = "daravor_bot_store_v1";

export const newStoredBots = () =>
  storedRecord<PersistedBotStore | null>({ key: botStoreKey, schema: persistedBotStoreSchema.nullable(), initial: null });

export function readBotStore(copy: unknown): PersistedBotStore | null {
  // Does not throw: a copy that fails the schema gives null, just like one that is null.
  return persistedBotStoreSchema.safeParse(copy).data ?? null;
}

export function persistedForm(state: BotManagerState): PersistedBotStore {
  return {
    bots: state.bots,
    deletedBotIds: state.deletedBotIds,
    deletedBotsAt: state.deletedBotsAt,
    activeBotId: state.activeBotId,
    gameProfiles: state.gameProfiles,
    activeGameProfileId: state.activeGameProfileId,
    autoSwitchGameProfiles: state.autoSwitchGameProfiles,
    ps5ConsoleIp: state.ps5ConsoleIp,
    nfcBindings: state.nfcBindings,
  };
}

/** The changed list, in which each bot tells what of it has changed. */
export function noteBotChanges(before: readonly BotRecord[], after: readonly BotRecord[]): readonly BotRecord[] {
  if (before === after) return after;
  const known = new Map(before.map((bot) => [bot.id, bot]));
  // Bots are compared by reference, so an edit has to make a new object; one changed in place
  // would go unnoticed. New bots pass through as they are.
  return after.map((bot) => (known.has(bot.id) && known.get(bot.id) !== bot ? noteChanges<BotRecord>(known.get(bot.id), bot) : bot));
}

/** The same list where none of them is in it. */
export function withoutDeleted(bots: readonly BotRecord[], deletedBotIds: readonly string[]): readonly BotRecord[] {
  return bots.some(({ id }) => deletedBotIds.includes(id)) ? bots.filter(({ id }) => !deletedBotIds.includes(id)) : bots;
}

/** For a store without room for all pictures: of a bot's face only the portrait is left. */
export function withoutExpressions(store: PersistedBotStore): PersistedBotStore {
  // Prefers the bot's own picture and takes the neutral frame if that is missing or empty. Works
  // on copies, so the bots passed in keep their expressions.
  const bots = store.bots.map((bot) =>
    bot.customFrames ? { ...bot, customFrames: { neutral: bot.customAvatarUrl || bot.customFrames.neutral } } : bot,
  );
  return { ...store, bots };
}
