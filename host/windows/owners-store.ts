/*
 * Keeps the owner's key and text pairs in SQLite and merges what several browsers save to the same
 * key. A save runs in one transaction, tells the other browsers what is new, and returns to the
 * sender the texts that the merge made different from his own. Each row carries the number of the
 * save that last changed it, so a browser that was away asks for what came after the number it
 * knows.
 */
import type { Database } from "node-sqlite3-wasm";
import type { OwnersStoreNews, OwnersStoreOperations } from "#common/operations/owners-store-operations.ts";
import { mergeTexts, withAnyTime } from "#common/stored/merge-copies.ts";
import { inTransaction } from "../data/database.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import type { OwnersWindows } from "./owners-windows.ts";

const findText = "SELECT text FROM owners_store WHERE key = ?";
const saveText = "INSERT OR REPLACE INTO owners_store (key, text, number) VALUES (?, ?, ?)";
const findLastNumber = "SELECT coalesce(max(number), 0) AS number FROM owners_store";
const findNews = "SELECT key, text FROM owners_store WHERE number > ? ORDER BY number";

/** What the page keeps for the owner. All his browsers work on copies of this one. */
export function ownersStoreFamily(database: Database, windows: Pick<OwnersWindows, "tell">): (window: PageWindow) => OwnersStoreOperations {
  const lastNumber = () => Number(database.get(findLastNumber)?.["number"]);

  return (window) => ({
    ownersStoreSave: async (texts) => {
      const news: Record<string, string> = {};
      const changedByOthers: Record<string, string> = {};
      const number = inTransaction(database, () => {
        // All keys of one save share this number. It is read inside the transaction, so it follows
        // the last one stored.
        const next = lastNumber() + 1;
        for (const [key, text] of Object.entries(texts)) {
          const known = database.get(findText, [key])?.["text"] as string | undefined;
          if (text === known) continue;
          const merged = known === undefined ? withAnyTime(text) : mergeTexts(text, known);
          // The sender lacks something that the store had, so he gets the merged text back.
          if (merged !== text) changedByOthers[key] = merged;
          // If merging adds nothing to the stored text, the row keeps its number and nobody is
          // told, though the sender may still get an answer from the line above.
          if (known !== undefined && mergeTexts(known, merged) === known) continue;
          news[key] = merged;
          database.run(saveText, [key, merged, next]);
        }
        // Read again, since a save that changed nothing leaves the number as it was.
        return lastNumber();
      });
      if (Object.keys(news).length > 0) windows.tell({ channel: "daravor_owners_store", message: { number, texts: news } satisfies OwnersStoreNews }, window);
      return { number, texts: changedByOthers };
    },
    ownersStoreFind: async ({ since }) => ({
      number: lastNumber(),
      texts: Object.fromEntries(database.all(findNews, [since]).map(({ key, text }) => [String(key), String(text)])),
    }),
  });
}
