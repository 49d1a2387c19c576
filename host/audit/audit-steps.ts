import type { SchemaSteps } from "../data/schema.ts";

/** Each entry's hash covers the one before, so that none can be changed or taken out unseen. */
export const auditSteps: SchemaSteps = {
  "audit/1": `
    CREATE TABLE audit_events (number INTEGER PRIMARY KEY, company TEXT NOT NULL, id TEXT UNIQUE, event TEXT NOT NULL, hash TEXT NOT NULL);
    CREATE INDEX audit_events_of_company ON audit_events (company, number);
    CREATE TABLE audit_heads (company TEXT PRIMARY KEY, count INTEGER NOT NULL, hash TEXT NOT NULL, seal TEXT NOT NULL);
    CREATE TABLE audit_waiting (number INTEGER PRIMARY KEY, event TEXT NOT NULL)
  `,
};
