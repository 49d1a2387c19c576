import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { CodeBlueprint, FrameworkDoc } from "./hive-types.ts";

const name = z.string().min(1).max(200);
const line = z.string().max(400).catch("");
const count = z.number().catch(0);

const codeBlueprintSchema: z.ZodType<CodeBlueprint> = z.object({
  blueprintHash: name,
  stackCategory: name,
  patternSummary: line,
  dependenciesJson: z.array(name).max(40).catch([]),
  // With the longest of both kinds, the full caches take a quarter of the page's store.
  codeTemplate: z.string().min(1).max(6000),
  compilerVerifiedCount: count,
  failCount: count,
  updatedAt: line,
});

const frameworkDocSchema: z.ZodType<FrameworkDoc> = z.object({
  docId: name,
  libraryName: name,
  versionTag: line,
  topicSlug: line,
  title: line,
  compactMarkdown: z.string().min(1).max(3000),
});

const blueprints = cache({
  key: "vyra_hive_cached_code_blueprints_v1", schema: codeBlueprintSchema, idOf: ({ blueprintHash }) => blueprintHash, most: 150,
});
const docs = cache({
  key: "vyra_hive_cached_framework_docs_v1", schema: frameworkDocSchema, idOf: ({ docId }) => docId, most: 120,
});

/** Patterns of code that came from the exchange. The same list until the next change. */
export const listCodeBlueprints = blueprints.list;
export const addCodeBlueprints = blueprints.add;
export const readCodeBlueprints = blueprints.read;

export const listFrameworkDocs = docs.list;
export const addFrameworkDocs = docs.add;
export const readFrameworkDocs = docs.read;

function cache<Item extends object>({ key, schema, idOf, most }: {
  key: string;
  schema: z.ZodType<Item>;
  idOf: (item: Item) => string;
  most: number;
}) {
  const none: readonly Item[] = [];
  const stored = storedRecord<readonly Item[]>({ key, schema: entriesOf(schema), initial: none });

  /** What is usable of a delivered list. */
  const read = (delivered: unknown): Item[] =>
    (Array.isArray(delivered) ? delivered : []).flatMap((entry) => schema.safeParse(entry).data ?? []);

  return {
    list: () => stored.getState(),
    read,
    /** A known one is replaced where it stands; once the cache is full, no others get in. */
    add(delivered: unknown): void {
      const items = read(delivered);
      if (items.length === 0) return;
      stored.update((known) => [...new Map([...known, ...items].map((item) => [idOf(item), item])).values()].slice(0, most));
    },
  };
}
