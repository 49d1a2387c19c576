import type { BotDbRecordEntry, BotDbStore, BotUiStateEntry } from "#common/bots/bot-database.ts";
import { isRecord } from "#common/is-record.ts";
import type { BotRecordsStore } from "./bot-records-store.ts";

/** What goes to the cloud, and comes back from there. */
export type BotDbSnapshot = Omit<BotDbStore, "lastCloudSyncByWorkspace">;

/** Models name the columns of a table as its owner reads them, or as programs do: "API key", "Passwords", "doorPin". */
const credentialName = /(?:pass[\s_-]?(?:word|wort|code|phrase|wd)|kennwort|pwd|secret|token|(?:api|private|access|secret)[\s_-]?key|credential|cvv|cvc|(?<![a-z])pin)s?$/i;
const newWord = /(?<=[a-z])(?=[A-Z])/g;
const inlineImage = /^data:image\//i;

/** Everything but what bots keep that stay on this device. */
export function snapshotOf(records: BotRecordsStore): BotDbSnapshot {
  return copyOf(records, staysHere, ({ workspaceId, botId }) => !records.isBotLocalOnly(workspaceId, botId));
}

/** For a file of the owner's own, which lies on a disk in the clear. */
export function fileCopyOf(records: BotRecordsStore): BotDbSnapshot {
  return copyOf(records, isCredential, (entry) => !("deleted" in entry && entry.deleted));
}

type Entry = BotUiStateEntry | BotDbRecordEntry;

function copyOf({ store }: BotRecordsStore, stays: typeof staysHere, isLeaving: (entry: Entry) => boolean): BotDbSnapshot {
  const leaving = <Kind extends Entry>(entries: Readonly<Record<string, Kind>>, prepare: (entry: Kind) => Kind) =>
    Object.fromEntries(Object.entries(entries).filter(([, entry]) => isLeaving(entry)).map(([key, entry]) => [key, prepare(entry)]));
  const fitToLeave = (fields: Fields) =>
    JSON.parse(JSON.stringify(fields, (name, value: unknown) => (stays(name, value) ? undefined : value))) as Fields;
  return {
    version: 1,
    // Its times would name what doesn't leave.
    uiStates: leaving(store.uiStates, ({ partTimes: _times, ...entry }) => ({ ...entry, state: fitToLeave(entry.state), dirty: false })),
    collections: leaving(store.collections, ({ partTimes: _times, ...entry }) => {
      const record = fitToLeave(entry.record);
      return { ...entry, record, searchText: JSON.stringify(record).toLowerCase().slice(0, entry.searchText.length), dirty: false };
    }),
    localOnlyPrivacyByKey: store.localOnlyPrivacyByKey,
  };
}

type Fields = Record<string, unknown>;
type Entries = Readonly<Record<string, unknown>>;

/** Puts back into a copy from the cloud what never left: another device has changed the price, and knows nothing of the photo. */
export function withWhatStayed<Copy extends { uiStates: Entries; collections: Entries }>(copy: Copy, { uiStates, collections }: BotDbStore): Copy {
  const rejoinAll = (entries: Entries, here: Entries) =>
    Object.fromEntries(Object.entries(entries).map(([key, entry]) => [key, rejoin(entry, Object.hasOwn(here, key) ? here[key] : undefined)]));
  return { ...copy, uiStates: rejoinAll(copy.uiStates, uiStates), collections: rejoinAll(copy.collections, collections) };
}

function rejoin(came: unknown, here: unknown): unknown {
  if (Array.isArray(came) && Array.isArray(here)) {
    // In a list that has changed, nobody knows where a picture stood.
    if (came.length !== here.length) return came;
    return came.map((value, place) => (value === null && staysHere("", here[place]) ? here[place] : rejoin(value, here[place])) as unknown);
  }
  if (!isRecord(came) || !isRecord(here)) return came;
  const stayed = Object.entries(here).filter(([name, value]) => !Object.hasOwn(came, name) && staysHere(name, value));
  return Object.fromEntries([...Object.entries(came).map(([name, value]) => [name, rejoin(value, here[name])] as const), ...stayed]);
}

/** Credentials, and pictures, which would be most of a copy. */
function staysHere(name: string, value: unknown): boolean {
  return isCredential(name) || (typeof value === "string" && inlineImage.test(value));
}

function isCredential(name: string): boolean {
  return credentialName.test(name.replace(newWord, " "));
}
