import type { SchemaSteps } from "../data/schema.ts";

/** `kind` is the part of the store that the entry stands in, `key` its name there. */
export const botSteps: SchemaSteps = {
  "bots/1": `
    CREATE TABLE bot_database (kind TEXT NOT NULL, key TEXT NOT NULL, updated_at REAL NOT NULL, entry TEXT NOT NULL, PRIMARY KEY (kind, key))
  `,
  "bots/2": "CREATE TABLE bot_notes (number INTEGER PRIMARY KEY AUTOINCREMENT, note TEXT NOT NULL)",
};
