import type { SchemaSteps } from "../data/schema.ts";

export const planSteps: SchemaSteps = {
  // Which revisions stand and which an undo took back is written in `plans`, so that a save touches only what changed.
  "plans/1": `
    CREATE TABLE plans (
      company TEXT NOT NULL, id TEXT NOT NULL, head TEXT NOT NULL, revisions TEXT NOT NULL, undone_revisions TEXT NOT NULL,
      change INTEGER NOT NULL, updated_at REAL NOT NULL, PRIMARY KEY (company, id)
    );
    CREATE TABLE plan_revisions (
      company TEXT NOT NULL, plan_id TEXT NOT NULL, version INTEGER NOT NULL, record TEXT NOT NULL,
      PRIMARY KEY (company, plan_id, version)
    )
  `,
};
