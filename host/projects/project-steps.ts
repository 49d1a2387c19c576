import type { SchemaSteps } from "../data/schema.ts";

export const projectSteps: SchemaSteps = {
  "projects/1": `
    CREATE TABLE projects (
      number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, path TEXT NOT NULL UNIQUE, record TEXT NOT NULL,
      is_active INTEGER NOT NULL
    )
  `,
  // By it a folder is known again that its owner has moved.
  "projects/2": "ALTER TABLE projects ADD COLUMN folder_mark TEXT NOT NULL DEFAULT ''",
};
