import { z } from "zod";

/** It goes into queries. */
const name = z.string().regex(/^[_A-Za-z]\w*$/);

interface TypeReference {
  kind: string;
  name?: string | null | undefined;
  ofType?: TypeReference | null | undefined;
}

const referenceSchema: z.ZodType<TypeReference> = z.object({
  kind: z.string(),
  name: name.nullish(),
  get ofType() {
    return referenceSchema.nullish();
  },
});
const typeSchema = z.object({
  kind: z.string(),
  name,
  possibleTypes: z.array(z.object({ name })).nullish(),
  fields: z.array(z.object({
    name,
    args: z.array(z.object({ name, defaultValue: z.unknown(), type: z.object({ kind: z.string() }) })),
    type: referenceSchema,
  })).nullish(),
});
type SchemaType = z.infer<typeof typeSchema>;
export type SchemaField = NonNullable<SchemaType["fields"]>[number];

const typeFields = `kind name possibleTypes { name }
  fields { name args { name defaultValue type { kind } } type { kind name ofType { kind name ofType { kind name ofType { kind name } } } } }`;
const withFields = new Set(["OBJECT", "INTERFACE", "UNION"]);
/** Of a large service, all at once would be too long an answer. */
const mostAtOnce = 40;

/** A list that is read page by page. */
export interface PagedList {
  name: string;
  /** What its entries are. */
  entry: SchemaType;
  /** Whether it says how many there are in all. */
  isCounted: boolean;
}

/** All that a service can be asked for, as it says itself: what it offers changes from version to version. */
export class GraphqlSchema {
  readonly #types: ReadonlyMap<string, SchemaType>;
  readonly #root: SchemaType;

  private constructor(root: SchemaType, types: ReadonlyMap<string, SchemaType>) {
    this.#root = root;
    this.#types = types;
  }

  static async read(ask: (query: string) => Promise<Readonly<Record<string, unknown>>>): Promise<GraphqlSchema> {
    const { __schema: schema } = await ask(`{ __schema { queryType { ${typeFields} } } }`);
    const queryType = z.object({ queryType: typeSchema }).safeParse(schema).data?.queryType;
    if (!queryType) throw new Error("The service doesn't tell what it can be asked for.");
    const types = new Map([[queryType.name, queryType]]);
    let missing = namedBy([queryType], types);
    while (missing.length > 0) {
      const learned: SchemaType[] = [];
      for (let at = 0; at < missing.length; at += mostAtOnce) {
        const wanted = missing.slice(at, at + mostAtOnce);
        const answer = await ask(`{ ${wanted.map((type, index) => `t${index}: __type(name: "${type}") { ${typeFields} }`).join("\n")} }`);
        learned.push(...wanted.flatMap((_, index) => typeSchema.safeParse(answer[`t${index}`]).data ?? []));
      }
      for (const type of learned) types.set(type.name, type);
      missing = namedBy(learned, types);
    }
    return new GraphqlSchema(queryType, types);
  }

  /** The lists that can be asked for without knowing anything. */
  get lists(): PagedList[] {
    return (this.#root.fields ?? []).flatMap((field) => this.asList(field) ?? []);
  }

  /** Null for a field that is none. */
  asList({ name: field, type, args }: SchemaField): PagedList | null {
    const { fields = [] } = this.typeOf(type) ?? {};
    const nodes = fields?.find((some) => some.name === "nodes");
    const entry = nodes && this.typeOf(nodes.type);
    const isPaged = ["first", "after"].every((wanted) => args.some((some) => some.name === wanted)) && fields?.some((some) => some.name === "pageInfo");
    return entry && isPaged && !needsMore(args) ? { name: field, entry, isCounted: fields?.some((some) => some.name === "totalCount") ?? false } : null;
  }

  isPlain({ type }: SchemaField): boolean {
    return !withFields.has(leafOf(type).kind);
  }

  typeOf(reference: TypeReference): SchemaType | undefined {
    return this.#types.get(leafOf(reference).name ?? "");
  }

  /** Those that an entry of several types can have. */
  typesWithin({ possibleTypes }: SchemaType): SchemaType[] {
    return (possibleTypes ?? []).flatMap((type) => this.#types.get(type.name) ?? []);
  }

  /** What gives a single entry of a type by its id. */
  finderOf(type: SchemaType): string | undefined {
    return this.#root.fields?.find((field) => leafOf(field.type).name === type.name && field.type.kind !== "LIST" && field.args.filter(isRequired).map((arg) => arg.name).join() === "id")?.name;
  }
}

/** Whether a field can't be asked for without a value that only its caller knows. */
export function needsMore(args: SchemaField["args"]): boolean {
  return args.some(isRequired);
}

function isRequired({ type, defaultValue }: SchemaField["args"][number]): boolean {
  return type.kind === "NON_NULL" && (defaultValue ?? null) === null;
}

function leafOf(reference: TypeReference): TypeReference {
  return reference.ofType ? leafOf(reference.ofType) : reference;
}

function namedBy(types: readonly SchemaType[], known: ReadonlyMap<string, unknown>): string[] {
  const named = types.flatMap(({ fields, possibleTypes }) => [
    ...(fields ?? []).map(({ type }) => leafOf(type)).flatMap(({ kind, name: type }) => (type && withFields.has(kind) ? [type] : [])),
    ...(possibleTypes ?? []).map((type) => type.name),
  ]);
  return [...new Set(named)].filter((type) => !known.has(type));
}
