/*
 * Keeps bot entries as rows of bot_database, found by kind and key, with the entry itself as JSON.
 * A write looks up the row of an entry, merges the two and saves the outcome if it differs from
 * what was known. A read puts the rows together again as one store.
 */
import type { Database } from "node-sqlite3-wasm";
import { mergeEntries, noBotDbChanges, type BotDbChanges, type BotDbRecordEntry, type BotDbStore, type BotUiStateEntry } from "#common/bots/bot-database.ts";
import type { BotOperations } from "#common/operations/bot-operations.ts";
import { inTransaction } from "../data/database.ts";
import { outcomeOf } from "../operations/outcome-of.ts";

const findEntry = "SELECT entry FROM bot_database WHERE kind = ? AND key = ?";
const saveEntry = `
  INSERT INTO bot_database (kind, key, updated_at, entry) VALUES (?, ?, ?, ?)
  ON CONFLICT (kind, key) DO UPDATE SET updated_at = excluded.updated_at, entry = excluded.entry
`;

/** What bots keep, entry by entry, so that a change costs no more than itself. */
export function botDatabaseOperations(database: Database): Pick<BotOperations, "readLocalBotDb" | "writeLocalBotDb"> {
  return {
    readLocalBotDb: () => outcomeOf(async () => {
      const data: BotDbStore = { version: 1, ...noBotDbChanges() };
      for (const { kind, key, entry } of database.all("SELECT kind, key, entry FROM bot_database ORDER BY rowid")) {
        // Damage may have left another word there.
        if (kind === "version" || !Object.hasOwn(data, String(kind))) continue;
        // The check above has left only kinds that the empty store has as a property of its own,
        // which is what makes the cast hold.
        data[kind as keyof BotDbChanges][String(key)] = JSON.parse(String(entry));
      }
      return { data };
    }),
    writeLocalBotDb: ({ data }) => outcomeOf(async () => {
      inTransaction(database, () => {
        for (const [kind, entries] of Object.entries(data)) {
          for (const [key, given] of Object.entries(entries)) {
            const known = readKnown(database.get(findEntry, [kind, key])?.["entry"]);
            const entry = mergeWith(known, given);
            // This compares identity, so equal objects count as different unless mergeEntries
            // hands back the known one itself. With 5 known and 3 given, the maximum is 5 again
            // and nothing is written.
            if (entry !== known) database.run(saveEntry, [kind, key, timeOf(entry), JSON.stringify(entry)]);
          }
        }
      });
      return {};
    }),
  };
}

type Entry = number | boolean | BotUiStateEntry | BotDbRecordEntry;

function readKnown(text: unknown): Entry | undefined {
  return text === undefined ? undefined : (JSON.parse(String(text)) as Entry);
}

/** What the owner has said about a bot's privacy has no time of its own: the last word counts. */
function mergeWith(known: Entry | undefined, given: Entry): Entry {
  if (typeof known === "object" && typeof given === "object") return mergeEntries(known, given);
  return typeof known === "number" && typeof given === "number" ? Math.max(known, given) : given;
}

/**
 * The column takes no null, so entries without a time need a number too: a number counts as its
 * own time, and true is saved as 1, false as 0.
 */
function timeOf(entry: number | boolean | { updatedAt: number }): number {
  return typeof entry === "object" ? entry.updatedAt : Number(entry);
}
