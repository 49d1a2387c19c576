import type { SchemaSteps } from "../data/schema.ts";

export const bridgeSteps: SchemaSteps = {
  "bridge/1": `
    CREATE TABLE bridge_messages (number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, message TEXT NOT NULL, standing TEXT NOT NULL);
    CREATE TABLE bridge_programs (
      id TEXT PRIMARY KEY, platform TEXT NOT NULL, label TEXT NOT NULL, token_hash TEXT NOT NULL UNIQUE,
      added_at REAL NOT NULL, last_seen_at REAL NOT NULL, project_path TEXT NOT NULL
    )
  `,
  // What was said before a program came is told by its number, for clocks are put back.
  "bridge/2": `
    ALTER TABLE bridge_programs ADD COLUMN after_message INTEGER NOT NULL DEFAULT 0;
    UPDATE bridge_programs SET after_message = coalesce(
      (SELECT max(number) FROM bridge_messages WHERE json_valid(message) AND json_extract(message, '$.timestamp') < added_at), 0)
  `,
};
