import type { SchemaSteps } from "../data/schema.ts";

export const bridgeSteps: SchemaSteps = {
  "bridge/1": `
    CREATE TABLE bridge_messages (number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, message TEXT NOT NULL, standing TEXT NOT NULL);
    CREATE TABLE bridge_programs (
      id TEXT PRIMARY KEY, platform TEXT NOT NULL, label TEXT NOT NULL, token_hash TEXT NOT NULL UNIQUE,
      added_at REAL NOT NULL, last_seen_at REAL NOT NULL, project_path TEXT NOT NULL
    )
  `,
};
