import type { SchemaSteps } from "../../data/schema.ts";

/** `visitor` tells a day's visitors apart, and nothing else of them. */
export const visitorSteps: SchemaSteps = {
  "visitors/1": `
    CREATE TABLE visitor_questions (
      number INTEGER PRIMARY KEY, at REAL NOT NULL, visitor TEXT NOT NULL, page_url TEXT NOT NULL, question TEXT NOT NULL, answer TEXT NOT NULL DEFAULT ''
    )
  `,
};
