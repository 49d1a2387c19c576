import type { SchemaSteps } from "../data/schema.ts";

/** `project` is the real path of its folder, "" for ideas that belong to none. */
export const ideaSteps: SchemaSteps = {
  "ideas/1": `
    CREATE TABLE ideas (project TEXT NOT NULL, id TEXT NOT NULL, record TEXT NOT NULL, saved_at REAL NOT NULL, PRIMARY KEY (project, id))
  `,
};
