import type { SchemaSteps } from "../data/schema.ts";

/** `number` grows with each change, so that a browser can ask for what is new to it. */
export const ownersStoreSteps: SchemaSteps = {
  "owners-store/1": `
    CREATE TABLE owners_store (key TEXT PRIMARY KEY, text TEXT NOT NULL, number INTEGER NOT NULL);
    CREATE INDEX owners_store_changes ON owners_store (number)
  `,
};
