import { isRecord } from "#common/is-record.ts";
import { TooMuchAsked } from "../ask-service.ts";
import type { AskGraphql } from "./ask-graphql.ts";
import { needsMore, type GraphqlSchema, type PagedList, type SchemaField } from "./graphql-schema.ts";

export type Entry = Readonly<Record<string, unknown>>;

interface Page {
  entries: Entry[];
  /** How many there are in all, where the service says so. */
  total: number | undefined;
}

interface Refused {
  reason: string;
  entries: number;
  /** Of another entry, the service has told it. */
  isTold: boolean;
}

interface Place {
  /** Such as ["clients", "billingAddress"]. */
  path: readonly string[];
  depth: number;
}

const mostAtOnce = 50;
const mostWithin = 10;
/** An address has a country, and that a code. */
const deepest = 2;

/** Reads whole lists: each entry with its plain values, what belongs to it alone, and the ids of what stands in another list. */
export class ListReader {
  readonly #schema: GraphqlSchema;
  readonly #ask: AskGraphql;
  /** What stands in a list of its own. */
  readonly #listed: ReadonlySet<string>;
  /** What wasn't told of some entry, by its path. */
  readonly #refused = new Map<string, Refused>();
  /** What isn't asked of the entry at hand. */
  readonly #omitted = new Set<string>();

  constructor(schema: GraphqlSchema, ask: AskGraphql) {
    this.#schema = schema;
    this.#ask = ask;
    this.#listed = new Set(schema.lists.map(({ entry }) => entry.name));
  }

  async *read(list: PagedList): AsyncGenerator<Page> {
    const pages = this.#pages(list, { path: [list.name], depth: 0 }, mostAtOnce, (call) => `{ ${call} }`, (data) => data);
    for await (const { entries, total } of pages) yield { entries: await this.#withAllWithin(list, entries), total };
  }

  /** `within` writes the question around the list, and `find` what holds it in the answer. */
  async *#pages(list: PagedList, place: Place, size: number, within: (call: string) => string, find: (data: Entry) => unknown, after = ""): AsyncGenerator<Page> {
    let [cursor, atOnce, most] = [after, size, size];
    for (;;) {
      const question = () => within(this.#callOf(list, place, atOnce, cursor));
      const answer = await this.#askFor(question, { path: place.path.join("."), isSingle: atOnce === 1 }).catch((error: unknown) => {
        if (!(error instanceof TooMuchAsked) || atOnce === 1) throw error;
        most = Math.ceil(atOnce / 3);
        return null;
      });
      if (!answer) {
        atOnce = Math.ceil(atOnce / 3);
        continue;
      }
      atOnce = Math.min(most, atOnce * 3);
      const holder = find(answer);
      const page = pageIn(isRecord(holder) ? holder[list.name] : undefined);
      if (!page) throw new Error(`The list "${place.path.join(".")}" wasn't told.`);
      yield page;
      if (!page.hasMore) return;
      if (!page.next || page.next === cursor) throw new Error(`The list "${place.path.join(".")}" repeats itself.`);
      cursor = page.next;
    }
  }

  /** What the service tells of no entry. */
  get withheldFields(): string[] {
    return [...this.#refused].flatMap(([path, { isTold }]) => (isTold ? [] : path));
  }

  /** What is missing of some entries of a list though others have it; "" for nothing. */
  gapsIn(list: string): string {
    const gaps = [...this.#refused].filter(([path, { isTold }]) => isTold && path.startsWith(`${list}.`));
    return gaps.map(([path, { entries, reason }]) => `"${path.slice(list.length + 1)}" is missing in ${entries} of them: ${reason}`).join(" ");
  }

  /** Null where fewer may be told: what is wrong with a single entry keeps nothing of the others back, and some troubles pass. */
  async #askFor(question: () => string, { path: listPath, isSingle }: { path: string; isSingle: boolean }): Promise<Entry | null> {
    this.#omitted.clear();
    for (;;) {
      const { data, withheld } = await this.#ask(question());
      const news = withheld.map(({ path, reason }) => [path.filter((step) => step !== "nodes").join("."), reason] as const).filter(([path]) => !this.#isLeftOut(path));
      if (news.length === 0) {
        for (const [path, refused] of this.#refused) if (path.startsWith(`${listPath}.`) && !this.#isLeftOut(path)) refused.isTold = true;
        return data;
      }
      if (!isSingle) return null;
      const whole = news.find(([path]) => !path.includes("."));
      if (whole) throw new Error(whole[1]);
      // In place of one such field, some services leave out the whole entry.
      for (const [path, reason] of news) {
        const { entries, isTold } = this.#refused.get(path) ?? { entries: 0, isTold: false };
        this.#refused.set(path, { reason, entries: entries + 1, isTold });
        this.#omitted.add(path);
      }
    }
  }

  /** What two entries in a row don't tell isn't asked of the others. */
  #isLeftOut(path: string): boolean {
    const refused = this.#refused.get(path);
    return this.#omitted.has(path) || (refused !== undefined && !refused.isTold && refused.entries > 1);
  }

  /** Long lists within an entry come in pages of their own. */
  async #withAllWithin(list: PagedList, entries: readonly Entry[]): Promise<Entry[]> {
    const whole: Entry[] = [];
    for (const entry of entries) {
      const read: Record<string, unknown> = { ...entry };
      for (const [name, value] of Object.entries(entry)) {
        const first = pageIn(value);
        if (!first) continue;
        read[name] = first.hasMore ? [...first.entries, ...(await this.#restOf(list, entry, name, first.next))] : first.entries;
      }
      whole.push(read);
    }
    return whole;
  }

  async #restOf({ name: outer, entry }: PagedList, { id, __typename: kind }: Entry, name: string, after: string): Promise<Entry[]> {
    const type = this.#schema.typesWithin(entry).find((some) => some.name === kind) ?? entry;
    const finder = this.#schema.finderOf(type);
    const field = type.fields?.find((some) => some.name === name);
    const inner = field && this.#schema.asList(field);
    if (!finder || !inner || typeof id !== "string") throw new Error(`"${name}" of an entry in "${outer}" is too long to be read.`);
    const entries: Entry[] = [];
    const pages = this.#pages(inner, { path: [outer, name], depth: 1 }, mostAtOnce, (call) => `{ ${outer}: ${finder}(id: ${JSON.stringify(id)}) { ${call} } }`, (data) => data[outer], after);
    for await (const page of pages) entries.push(...page.entries);
    return entries;
  }

  #callOf({ name, entry, isCounted }: PagedList, place: Place, first: number, after = ""): string {
    const from = after && `, after: ${JSON.stringify(after)}`;
    return `${name}(first: ${first}${from}) { ${isCounted ? "totalCount " : ""}nodes { ${this.#fieldsOf(entry, place)} } pageInfo { hasNextPage endCursor } }`;
  }

  #fieldsOf(type: PagedList["entry"], place: Place): string {
    const write = (fields: readonly SchemaField[], nameOf = ({ name }: SchemaField) => name) => fields.flatMap((field) => {
      const text = this.#write(field, { path: [...place.path, field.name], depth: place.depth });
      const name = nameOf(field);
      return text && (name === field.name ? text : `${name}: ${text}`);
    }).filter(Boolean).join(" ");
    const types = this.#schema.typesWithin(type);
    if (types.length === 0) return write(type.fields ?? []) || "__typename";
    // Two kinds of entries can have a field of the same name that holds something else.
    const shapes = new Map<string, string>();
    const parts = types.map((some) => {
      const text = place.depth === 0 && this.#listed.has(some.name) ? "id" : write(some.fields ?? [], ({ name, type: { ...shape } }) => {
        const known = shapes.get(name) ?? JSON.stringify(shape);
        shapes.set(name, known);
        return known === JSON.stringify(shape) ? name : `${some.name}_${name}`;
      });
      return text && `... on ${some.name} { ${text} }`;
    });
    return ["__typename", ...parts].filter(Boolean).join(" ");
  }

  /** "" for what is left out. */
  #write(field: SchemaField, place: Place): string {
    const { name, type, args } = field;
    if (needsMore(args) || this.#isLeftOut(place.path.join("."))) return "";
    if (this.#schema.isPlain(field)) return name;
    const list = this.#schema.asList(field);
    if (list) return place.depth > 0 || this.#listed.has(list.entry.name) ? "" : this.#callOf(list, { ...place, depth: 1 }, mostWithin);
    const within = this.#schema.typeOf(type);
    if (!within) return "";
    const hasId = within.fields?.some((some) => some.name === "id");
    if (hasId && (place.depth > 0 || this.#listed.has(within.name))) return `${name} { id }`;
    return place.depth < deepest ? `${name} { ${this.#fieldsOf(within, { ...place, depth: place.depth + 1 })} }` : "";
  }
}

/** Null for anything but a page of a list. */
function pageIn(value: unknown): (Page & { hasMore: boolean; next: string }) | null {
  if (!isRecord(value) || !Array.isArray(value["nodes"]) || !isRecord(value["pageInfo"])) return null;
  const { hasNextPage, endCursor } = value["pageInfo"];
  const total = value["totalCount"];
  return {
    entries: value["nodes"].filter(isRecord), total: typeof total === "number" ? total : undefined,
    hasMore: hasNextPage === true, next: typeof endCursor === "string" ? endCursor : "",
  };
}
