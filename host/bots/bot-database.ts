import type { Database } from "node-sqlite3-wasm";
import { noBotDbChanges, type BotDbChanges, type BotDbStore } from "#common/bots/bot-database.ts";
import type { BotOperations } from "#common/operations/bot-operations.ts";
import { inTransaction } from "../data/database.ts";
import { outcomeOf } from "../operations/outcome-of.ts";

/** What the owner has said about a bot's privacy has no time of its own: the last word counts. */
const saveEntry = `
  INSERT INTO bot_database (kind, key, updated_at, entry) VALUES (?, ?, ?, ?)
  ON CONFLICT (kind, key) DO UPDATE SET updated_at = excluded.updated_at, entry = excluded.entry
  WHERE excluded.updated_at > updated_at OR kind = 'localOnlyPrivacyByKey'
`;

/** What bots keep, entry by entry, so that a change costs no more than itself. */
export function botDatabaseOperations(database: Database): Pick<BotOperations, "readLocalBotDb" | "writeLocalBotDb"> {
  return {
    readLocalBotDb: () => outcomeOf(async () => {
      const data: BotDbStore = { version: 1, ...noBotDbChanges() };
      for (const { kind, key, entry } of database.all("SELECT kind, key, entry FROM bot_database ORDER BY rowid")) {
        // Damage may have left another word there.
        if (kind === "version" || !Object.hasOwn(data, String(kind))) continue;
        data[kind as keyof BotDbChanges][String(key)] = JSON.parse(String(entry));
      }
      return { data };
    }),
    writeLocalBotDb: ({ data }) => outcomeOf(async () => {
      inTransaction(database, () => {
        for (const [kind, entries] of Object.entries(data)) {
          for (const [key, entry] of Object.entries(entries)) {
            database.run(saveEntry, [kind, key, timeOf(entry), JSON.stringify(entry)]);
          }
        }
      });
      return {};
    }),
  };
}

function timeOf(entry: number | boolean | { updatedAt: number }): number {
  return typeof entry === "object" ? entry.updatedAt : Number(entry);
}
