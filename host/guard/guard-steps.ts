import type { SchemaSteps } from "../data/schema.ts";

/** What the guard and the owner have done about the machine. */
export const guardSteps: SchemaSteps = {
  "guard/1": "CREATE TABLE guard_trail (id INTEGER PRIMARY KEY, at REAL NOT NULL, text TEXT NOT NULL)",
};
