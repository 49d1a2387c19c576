import type { SchemaSteps } from "../data/schema.ts";

/** `project` is the real path of its folder. */
export const worktreeSteps: SchemaSteps = {
  "worktrees/1": `
    CREATE TABLE section_assignments (
      id TEXT PRIMARY KEY, project TEXT NOT NULL, bot_id TEXT NOT NULL, section_id TEXT NOT NULL, record TEXT NOT NULL, created_at REAL NOT NULL
    );
    CREATE TABLE section_worktrees (
      id TEXT PRIMARY KEY, project TEXT NOT NULL, path TEXT NOT NULL UNIQUE, record TEXT NOT NULL, created_at REAL NOT NULL
    )
  `,
};
