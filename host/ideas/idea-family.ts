import type { Database } from "node-sqlite3-wasm";
import { ideaCardSchema, type IdeaCard, type IdeaOperations, type IdeaScope } from "#common/operations/idea-operations.ts";
import { readJsonRecord } from "../data/read-json-record.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";

/** The owner's ideas for his apps: some belong to a project, the others to none. */
export function ideaFamily(database: Database, projects: Pick<ProjectRegistry, "folderOf">): () => IdeaOperations {
  const ownerOf = (cwd: string, scope: IdeaScope) => (scope === "global" ? "" : projects.folderOf(cwd));
  const list = (project: string): IdeaCard[] =>
    database.all("SELECT record FROM ideas WHERE project = ? ORDER BY saved_at DESC, rowid DESC", [project])
      .flatMap(({ record }) => ideaCardSchema.safeParse(readJsonRecord(record)).data ?? []);

  const operations: IdeaOperations = {
    ideaBucketList: ({ cwd, scope }) => outcomeOf(async () => ({ cards: list(ownerOf(cwd, scope)) })),

    ideaBucketSave: ({ cwd, scope, card }) => outcomeOf(async () => {
      const project = ownerOf(cwd, scope);
      // A page that has kept the card for itself has done so without the picture.
      const imageDataUrl = card.imageDataUrl ?? list(project).find(({ id }) => id === card.id)?.imageDataUrl;
      const record = { ...card, scope, ...(imageDataUrl && { imageDataUrl }) };
      database.run("INSERT OR REPLACE INTO ideas (project, id, record, saved_at) VALUES (?, ?, ?, ?)", [project, card.id, JSON.stringify(record), Date.now()]);
      return { cards: list(project), card: record };
    }),

    ideaBucketDelete: ({ id, scope, cwd }) => outcomeOf(async () => {
      const project = ownerOf(cwd, scope);
      database.run("DELETE FROM ideas WHERE project = ? AND id = ?", [project, id]);
      return { cards: list(project) };
    }),
  };
  return () => operations;
}
