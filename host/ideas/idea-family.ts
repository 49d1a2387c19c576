/*
 * Keeps ideas as JSON records in one table, keyed by project and id. A save merges the incoming
 * card into the stored record, so a copy that lacks something doesn't wipe it out. A delete keeps
 * the row but notes its contents as removed, which lets a late save meet that note instead of
 * reviving the idea. Each operation first turns `cwd` and `scope` into the owner under which the
 * row is stored.
 */
import type { Database } from "node-sqlite3-wasm";
import { ideaCardSchema, type IdeaCard, type IdeaOperations, type IdeaScope } from "#common/operations/idea-operations.ts";
import { mergeCopies, noteChanges } from "#common/stored/merge-copies.ts";
import { readJsonRecord } from "../data/read-json-record.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";

const findIdea = "SELECT record FROM ideas WHERE project = ? AND id = ?";
/**
 * REPLACE removes the old row and inserts a new one, so a saved idea moves to the top of the list.
 */
const saveIdea = "INSERT OR REPLACE INTO ideas (project, id, record, saved_at) VALUES (?, ?, ?, ?)";
/**
 * `rowid` settles the order of saves within the same millisecond.
 */
const listIdeas = "SELECT record FROM ideas WHERE project = ? ORDER BY saved_at DESC, rowid DESC";

/** The owner's ideas for his apps: some belong to a project, the others to none. */
export function ideaFamily(database: Database, projects: Pick<ProjectRegistry, "folderOf">): () => IdeaOperations {
  // Global ideas skip the registry, so they don't depend on `cwd` being a known project.
  const ownerOf = (cwd: string, scope: IdeaScope) => (scope === "global" ? "" : projects.folderOf(cwd));
  const find = (project: string, id: string) => readJsonRecord(database.get(findIdea, [project, id])?.["record"]);
  // Gives undefined for a record that isn't a full card, such as what a delete leaves. The list
  // drops those and a save answers null.
  const read = (record: unknown): IdeaCard | undefined => ideaCardSchema.safeParse(record).data;

  const operations: IdeaOperations = {
    ideaBucketList: ({ cwd, scope }) => outcomeOf(async () => ({
      cards: database.all(listIdeas, [ownerOf(cwd, scope)]).flatMap(({ record }) => read(readJsonRecord(record)) ?? []),
    })),

    ideaBucketSave: ({ cwd, scope, card }) => outcomeOf(async () => {
      const project = ownerOf(cwd, scope);
      const known = find(project, card.id);
      // `scope` comes from the request and overrides the card's own, so a record agrees with the
      // row it is stored in.
      const record = known ? mergeCopies<object>(known, { ...card, scope }) : { ...card, scope };
      database.run(saveIdea, [project, card.id, JSON.stringify(record), Date.now()]);
      return { card: read(record) ?? null };
    }),

    ideaBucketDelete: ({ id, scope, cwd }) => outcomeOf(async () => {
      const project = ownerOf(cwd, scope);
      // Deleting an unknown id writes nothing and still succeeds.
      const known = find(project, id);
      // A window that hasn't heard of it may still change the idea.
      if (known) database.run(saveIdea, [project, id, JSON.stringify(noteChanges<object>(known, {})), Date.now()]);
      return {};
    }),
  };
  return () => operations;
}
