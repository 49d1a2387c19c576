import type { BotDbStore } from "#common/bots/bot-database.ts";
import type { BotRecordsStore } from "./bot-records-store.ts";

/** What goes to the cloud, and comes back from there. */
export type BotDbSnapshot = Omit<BotDbStore, "lastCloudSyncByWorkspace">;

const credentialName = /(?:password|passphrase|secret|token|api_?key|private_?key|credentials?|cvv)$/i;
const inlineImage = /^data:image\//i;

/** Everything but what bots keep that stay on this device. */
export function snapshotOf(records: BotRecordsStore): BotDbSnapshot {
  const { uiStates, collections, localOnlyPrivacyByKey } = records.store;
  const leaving = <Entry extends { workspaceId: string; botId: string }>(entries: Readonly<Record<string, Entry>>, prepare: (entry: Entry) => Entry) =>
    Object.fromEntries(Object.entries(entries)
      .filter(([, { workspaceId, botId }]) => !records.isBotLocalOnly(workspaceId, botId))
      .map(([key, entry]) => [key, prepare(entry)]));
  return {
    version: 1,
    uiStates: leaving(uiStates, (entry) => ({ ...entry, state: fitToLeave(entry.state), dirty: false })),
    collections: leaving(collections, (entry) => {
      const record = fitToLeave(entry.record);
      return { ...entry, record, searchText: JSON.stringify(record).toLowerCase().slice(0, entry.searchText.length), dirty: false };
    }),
    localOnlyPrivacyByKey,
  };
}

/** Without credentials, and without pictures, which would be most of it. */
function fitToLeave(fields: Record<string, unknown>): Record<string, unknown> {
  return JSON.parse(JSON.stringify(fields, (name, value: unknown) =>
    credentialName.test(name) || (typeof value === "string" && inlineImage.test(value)) ? undefined : value)) as Record<string, unknown>;
}
