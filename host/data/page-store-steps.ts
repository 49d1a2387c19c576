/*
 * Creates the table that holds one text, or null, per browser and key.
 */
import type { SchemaSteps } from "./schema.ts";

export const pageStoreSteps: SchemaSteps = {
  "page-store/1": `
    CREATE TABLE page_store (
      browser_id TEXT NOT NULL, key TEXT NOT NULL, text TEXT, changed_at REAL NOT NULL, PRIMARY KEY (browser_id, key)
    )
  `,
};
