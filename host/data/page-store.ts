/*
 * Keeps texts by browser and key, so that a browser can get back what it lacks. Saving writes the
 * given texts in one transaction under one time, a null marking a removal. The search for lost
 * texts copies, clears out and then reads, in that order, so that copied rows come back through
 * the same query as a browser's own.
 */
import type { Database } from "node-sqlite3-wasm";
import { taskInHandKeys, type PageStoreOperations } from "#common/operations/page-store-operations.ts";
import type { OwnersWindows } from "../windows/owners-windows.ts";
import { inTransaction } from "./database.ts";

const saveText = `
  INSERT INTO page_store (browser_id, key, text, changed_at) VALUES (?, ?, ?, ?)
  ON CONFLICT (browser_id, key) DO UPDATE SET text = excluded.text, changed_at = excluded.changed_at
`;
/**
 * Copied rows keep their time. On a tie the lower rowid wins, which favours the original over its
 * later copy.
 */
const findLastUsed = "SELECT browser_id AS id FROM page_store ORDER BY changed_at DESC, rowid LIMIT 1";
const copyBrowser = `
  INSERT INTO page_store (browser_id, key, text, changed_at) SELECT ?, key, text, changed_at FROM page_store WHERE browser_id = ?
`;
const forgetKey = "DELETE FROM page_store WHERE browser_id = ? AND key = ?";
/** Of browsers that were used long before, and of what was removed before any crash that may still come to light. */
const forgetOld = `
  DELETE FROM page_store WHERE (text IS NULL AND changed_at < ?) OR browser_id NOT IN
    (SELECT browser_id FROM page_store GROUP BY browser_id ORDER BY max(changed_at) DESC LIMIT 8)
`;
const dayMs = 86_400_000;

export function pageStoreFamily(database: Database, windows: Pick<OwnersWindows, "isBrowserOpen">): () => PageStoreOperations {
  const operations: PageStoreOperations = {
    pageStoreSave: async ({ browserId, changedAt, texts }) =>
      inTransaction(database, () => {
        for (const [key, text] of Object.entries(texts)) database.run(saveText, [browserId, key, text, changedAt]);
      }),
    pageStoreFindLost: async ({ browserId, lastChangeAt }) =>
      inTransaction(database, () => {
        if (lastChangeAt === null) copyLastUsed(browserId);
        // Nulls go after a day, and so does everything of browsers beyond the eight that changed
        // last.
        database.run(forgetOld, [Date.now() - dayMs]);
        // A change at exactly lastChangeAt counts as known. Without one, the bound is 0 and the
        // copied rows are found too.
        const lost = database.all("SELECT key, text FROM page_store WHERE browser_id = ? AND changed_at > ?", [browserId, lastChangeAt ?? 0]);
        return Object.fromEntries(lost.map(({ key, text }) => [String(key), text as string | null]));
      }),
  };
  return () => operations;

  function copyLastUsed(browserId: string): void {
    const lastUsed = database.get(findLastUsed) as { id: string } | null;
    if (!lastUsed) return;
    database.run(copyBrowser, [browserId, lastUsed.id]);
    // Its open windows go on with the task themselves.
    if (windows.isBrowserOpen(lastUsed.id)) {
      // Only the new browser's copy loses these keys; the other keeps its rows.
      for (const key of Object.values(taskInHandKeys)) database.run(forgetKey, [browserId, key]);
    }
  }
}
