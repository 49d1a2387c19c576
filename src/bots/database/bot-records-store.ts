import { z } from "zod";
import {
  addBotDbChanges, botDbRecordEntrySchema, botKey, botUiStateEntrySchema, mergeEntries, noBotDbChanges, recordKey, searchTextOf, sharedBotId,
  type BotDbChanges, type BotDbRecordEntry, type BotDbStore, type BotUiStateEntry,
} from "#common/bots/bot-database.ts";
import { createId } from "#common/ids.ts";
import { isSameVersion, noteChanges } from "#common/stored/merge-copies.ts";
import type { BotDbChangeEvent } from "./bot-db-messages.ts";
import { queryRecords, type RecordQuery } from "./query-records.ts";

type Fields = Record<string, unknown>;

/** Where a change comes from. */
export interface ChangeOrigin {
  /** Who asked for it, such as the frame of an app: he is told by `subscribe`, and so knows his own changes. */
  from?: object | undefined;
  /** A model asks for it that has read something from outside. */
  hasReadOutside?: boolean | undefined;
}

/** Everything that the bots' apps and the agent ask of one bot, or of the collections that a workspace's bots share. */
export interface BotDbSnapshot {
  uiState: Fields;
  /** Live records by collection. */
  collections: Record<string, Fields[]>;
  sharedCollections: Record<string, Fields[]>;
  localOnlyPrivacy: boolean;
  /** 0 for never. */
  lastCloudSyncAt: number;
}

type Listener = (event: BotDbChangeEvent, from: object | undefined) => void;

const usuallyListed = 500;
const mostListed = 2_000;
/** In characters: the photo of a phone fits in. More of it in one piece would hold up every window. */
const longestEntry = 16_000_000;
/** What claims to be later could never be changed again. */
const latestTime = 8e15;
const entriesSchema = z.record(z.string(), z.unknown()).catch({});
const loadedStoreSchema = z.object({
  uiStates: entriesSchema, collections: entriesSchema, localOnlyPrivacyByKey: entriesSchema, lastCloudSyncByWorkspace: entriesSchema,
}).catch(noBotDbChanges);

/** What bots keep, in memory. Each change is told to the listeners, and to whoever stores it. */
export class BotRecordsStore {
  readonly store: BotDbStore = { version: 1, ...noBotDbChanges() };
  readonly #listeners = new Set<Listener>();
  readonly #keep: (changes: Partial<BotDbChanges>) => void;

  constructor(keep: (changes: Partial<BotDbChanges>) => void) {
    this.#keep = keep;
  }

  getState(workspaceId = "", botId = ""): Fields {
    return this.store.uiStates[botKey(...ownerOf(workspaceId, botId))]?.state ?? {};
  }

  setState(workspaceId: string, botId: string, patch: Readonly<Fields>, { from, hasReadOutside }: ChangeOrigin = {}): BotUiStateEntry {
    const [workspace, bot] = ownerOf(workspaceId, botId);
    const key = botKey(workspace, bot);
    const before = this.store.uiStates[key];
    const entry = changed<BotUiStateEntry>(before, {
      ...nextVersion(workspace, bot, before, hasReadOutside),
      state: plainFields({ ...before?.state, ...patch }),
    });
    this.store.uiStates[key] = entry;
    this.#keep({ uiStates: { [key]: entry } });
    this.emit(stateEvent(entry), from);
    return entry;
  }

  listRecords(workspaceId: string, botId: string, collectionName: string, { limit = 0, ...query }: RecordQuery & { limit?: number } = {}): Fields[] {
    return this.findEntries(workspaceId, botId, collectionName, query)
      .slice(0, limit > 0 ? Math.min(limit, mostListed) : usuallyListed)
      .map(({ record, id, updatedAt }) => ({ ...record, id, _updatedAt: updatedAt }));
  }

  /** All of them, with what is known of each record. */
  findEntries(workspaceId: string, botId: string, collectionName: string, query: RecordQuery = {}): BotDbRecordEntry[] {
    return queryRecords(this.#entriesBelow(recordKey(...ownerOf(workspaceId, botId), collectionNameOf(collectionName), "")), query);
  }

  /** Fields that aren't given stay as they were. A deleted record comes back. */
  upsertRecord(workspaceId: string, botId: string, collectionName: string, record: Readonly<Fields>, origin: ChangeOrigin = {}): BotDbRecordEntry {
    const [workspace, bot] = ownerOf(workspaceId, botId);
    const collection = collectionNameOf(collectionName);
    const id = textOf(record["id"]) || createId(collection);
    const key = recordKey(workspace, bot, collection, id);
    const before = this.store.collections[key];
    const version = nextVersion(workspace, bot, before, origin.hasReadOutside);
    const merged = plainFields({ ...before?.record, ...record, id, updatedAt: version.updatedAt });
    const entry = changed<BotDbRecordEntry>(before, {
      ...version, id, collectionName: collection, record: merged, searchText: searchTextOf(merged), deleted: false,
    });
    this.#changeRecord(key, entry, origin);
    return entry;
  }

  /** False when there is no such record. */
  deleteRecord(workspaceId: string, botId: string, collectionName: string, recordId: string, origin: ChangeOrigin = {}): boolean {
    const [workspace, bot] = ownerOf(workspaceId, botId);
    const key = recordKey(workspace, bot, collectionNameOf(collectionName), recordId);
    const before = this.store.collections[key];
    if (!before) return false;
    this.#changeRecord(key, changed(before, { ...before, ...nextVersion(workspace, bot, before, origin.hasReadOutside), deleted: true }), origin);
    return true;
  }

  /** Empties all that the bot has kept, in every workspace. What is left tells other copies that it is gone. */
  forgetBot(botId: string): void {
    for (const [key, entry] of Object.entries(this.store.collections)) {
      if (entry.botId !== botId || (entry.deleted && !entry.searchText)) continue;
      const version = nextVersion(entry.workspaceId, botId, entry);
      this.#changeRecord(key, changed(entry, { ...entry, ...version, record: {}, searchText: "", deleted: true }), {});
    }
    for (const [key, before] of Object.entries(this.store.uiStates)) {
      if (before.botId !== botId) continue;
      const entry = changed<BotUiStateEntry>(before, { ...nextVersion(before.workspaceId, botId, before), state: {} });
      this.store.uiStates[key] = entry;
      this.#keep({ uiStates: { [key]: entry } });
    }
  }

  getBotSnapshotForUi(workspaceId: string, botId: string): BotDbSnapshot {
    const [workspace, bot] = ownerOf(workspaceId, botId);
    return {
      uiState: this.getState(workspace, bot),
      collections: this.#liveRecords(workspace, bot),
      sharedCollections: this.#liveRecords(workspace, sharedBotId),
      localOnlyPrivacy: this.isBotLocalOnly(workspace, bot),
      lastCloudSyncAt: this.store.lastCloudSyncByWorkspace[workspace] ?? 0,
    };
  }

  /** Whether what the bot keeps there stays on this device. */
  isBotLocalOnly(workspaceId: string, botId: string): boolean {
    return this.store.localOnlyPrivacyByKey[botKey(...ownerOf(workspaceId, botId))] ?? false;
  }

  setBotLocalOnly(workspaceId: string, botId: string, isLocalOnly: boolean): void {
    const privacy = { [botKey(...ownerOf(workspaceId, botId))]: isLocalOnly };
    Object.assign(this.store.localOnlyPrivacyByKey, privacy);
    this.#keep({ localOnlyPrivacyByKey: privacy });
  }

  /** Gives back what ends it. */
  subscribe(listener: Listener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  emit(event: BotDbChangeEvent, from?: object): void {
    for (const listener of this.#listeners) {
      try {
        listener(event, from);
      } catch (error) {
        console.error("[DaraVor Bots] a listener to the bots' database failed.", error);
      }
    }
  }

  /**
   * Takes over what is newer than here, field by field, and gives back the entries that this has changed. What this version can't read is passed over.
   * A bot that keeps its data on this device goes on doing so, whatever a copy says.
   */
  mergeLoadedStore(loaded: unknown): BotDbChanges {
    const { uiStates, collections, localOnlyPrivacyByKey, lastCloudSyncByWorkspace } = loadedStoreSchema.parse(loaded);
    const { store } = this;
    const privacy = pickEntries(localOnlyPrivacyByKey, z.boolean(), (_, key) => !store.localOnlyPrivacyByKey[key]);
    const backups = pickEntries(lastCloudSyncByWorkspace, z.number(), (time, key) => Number(time) > (store.lastCloudSyncByWorkspace[key] ?? 0));
    const newer: BotDbChanges = {
      uiStates: mergeWith(store.uiStates, pickEntries(uiStates, botUiStateEntrySchema, isOtherThan(store.uiStates))),
      collections: mergeWith(store.collections, pickEntries(collections, botDbRecordEntrySchema, isOtherThan(store.collections))),
      localOnlyPrivacyByKey: privacy,
      lastCloudSyncByWorkspace: backups,
    };
    addBotDbChanges(store, newer);
    return newer;
  }

  /** The same for what other windows have changed: whoever listens hears of each entry. */
  takeOver(changes: unknown): void {
    const { uiStates, collections } = this.mergeLoadedStore(changes);
    for (const entry of Object.values(uiStates)) this.emit(stateEvent(entry));
    for (const entry of Object.values(collections)) this.emit(recordEvent(entry));
  }

  /** What the owner has saved and opens again is his newest word, also where it stands otherwise here, or was deleted. */
  bringBack({ uiStates, collections, localOnlyPrivacyByKey }: Omit<BotDbChanges, "lastCloudSyncByWorkspace">): void {
    const { store } = this;
    const asNewest = <Entry extends BotUiStateEntry | BotDbRecordEntry>(entries: Readonly<Record<string, Entry>>, here: Readonly<Record<string, Entry>>) =>
      Object.fromEntries(Object.entries(entries).map(([key, entry]) => [key, { ...entry, ...nextVersion(entry.workspaceId, entry.botId, here[key]) }]));
    const changes = { uiStates: asNewest(uiStates, store.uiStates), collections: asNewest(collections, store.collections), localOnlyPrivacyByKey };
    addBotDbChanges(store, changes);
    this.#keep(changes);
    for (const entry of Object.values(changes.uiStates)) this.emit(stateEvent(entry));
    for (const entry of Object.values(changes.collections)) this.emit(recordEvent(entry));
  }

  #changeRecord(key: string, entry: BotDbRecordEntry, { from }: ChangeOrigin): void {
    this.store.collections[key] = entry;
    this.#keep({ collections: { [key]: entry } });
    this.emit(recordEvent(entry), from);
  }

  #liveRecords(workspaceId: string, botId: string): Record<string, Fields[]> {
    const collections = new Map<string, Fields[]>();
    for (const { deleted, collectionName, record, id } of this.#entriesBelow(`${botKey(workspaceId, botId)}::`)) {
      if (deleted) continue;
      const records = collections.get(collectionName) ?? [];
      collections.set(collectionName, records);
      records.push({ ...record, id });
    }
    return Object.fromEntries(collections);
  }

  *#entriesBelow(prefix: string): Iterable<BotDbRecordEntry> {
    for (const [key, entry] of Object.entries(this.store.collections)) if (key.startsWith(prefix)) yield entry;
  }
}

export function stateEvent({ workspaceId, botId, state, updatedAt }: BotUiStateEntry): BotDbChangeEvent {
  return { type: "DARAVOR_WORKSPACE_STATE_PATCH", workspaceId, botId, patch: state, updatedAt };
}

export function recordEvent({ workspaceId, botId, collectionName, record, id, updatedAt, deleted }: BotDbRecordEntry): BotDbChangeEvent {
  const place = { workspaceId, botId, collectionName, updatedAt };
  return deleted ? { type: "DARAVOR_DB_RECORD_DELETED", ...place, recordId: id } : { type: "DARAVOR_DB_RECORD_UPDATED", ...place, record };
}

function ownerOf(workspaceId: string, botId: string): [workspaceId: string, botId: string] {
  return [workspaceId || "default", botId || "custom-bot"];
}

/** A name in another script keeps its letters: "заказы" and "товары" would be one list. Pages make the same of it, in `app-database.ts`. */
export function collectionNameOf(name: string): string {
  const others = /[a-z]/i.test(name) ? /[^\w-]/g : /[^\p{L}\p{M}\p{N}_-]/gu;
  return (name || "items").replace(others, "_").slice(0, 64);
}

function textOf(value: unknown): string {
  return typeof value === "string" || typeof value === "number" ? String(value) : "";
}

/** Always later than the version before: clocks differ, and two changes can fall into one millisecond. */
function nextVersion(workspaceId: string, botId: string, before: BotUiStateEntry | BotDbRecordEntry | undefined, hasReadOutside = false) {
  return {
    workspaceId,
    botId,
    updatedAt: Math.max(Date.now(), (before?.updatedAt ?? 0) + 1),
    syncVersion: (before?.syncVersion ?? 0) + 1,
    dirty: true,
    ...((hasReadOutside || before?.hasReadOutside) && { hasReadOutside: true as const }),
  };
}

/** As it comes back from any store. "constructor" is a field like others: a builder, or a racing team. */
function plainFields(fields: Readonly<Fields>): Fields {
  const text = JSON.stringify(fields);
  if (text.length > longestEntry) throw new Error("This is too much for one record. Divide it among several.");
  return JSON.parse(text, (name, value: unknown) => (name === "__proto__" ? undefined : value)) as Fields;
}

/** What a new entry holds has all been written at once. */
function changed<Entry extends BotUiStateEntry | BotDbRecordEntry>(before: Entry | undefined, entry: Entry): Entry {
  return before ? noteChanges(before, entry) : entry;
}

function mergeWith<Entry extends BotUiStateEntry | BotDbRecordEntry>(current: Readonly<Record<string, Entry>>, others: Readonly<Record<string, Entry>>): Record<string, Entry> {
  const merged = Object.entries(others).map(([key, entry]) => [key, Object.hasOwn(current, key) ? mergeEntries(current[key] as Entry, entry) : entry] as const);
  return Object.fromEntries(merged.filter(([key, entry]) => entry !== current[key]));
}

function isOtherThan(current: Readonly<Record<string, { updatedAt: number }>>) {
  return (entry: unknown, key: string) => {
    const version = { updatedAt: 0, ...(entry as { updatedAt?: number } | null) };
    return version.updatedAt > 0 && version.updatedAt < latestTime && !isSameVersion(current[key] ?? {}, version);
  };
}

/** Only those that are wanted are read in full: most of a copy is known. */
function pickEntries<Entry>(
  entries: Readonly<Record<string, unknown>>, schema: z.ZodType<Entry>, isWanted: (entry: unknown, key: string) => boolean,
): Record<string, Entry> {
  const wanted = Object.entries(entries).filter(([key, entry]) => isWanted(entry, key));
  return Object.fromEntries(wanted.flatMap(([key, entry]) => {
    const { success, data } = schema.safeParse(entry);
    return success ? [[key, data as Entry]] : [];
  }));
}
