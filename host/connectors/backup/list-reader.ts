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
/** By how deep a list lies in an entry: all of them together are one answer. */
const mostWithin = [mostAtOnce, 10, 5];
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
  /** What no question of this kind can ask for: it lies too deep, or needs something that only its caller knows. */
  readonly #leftOut = new Set<string>();
  /** What isn't asked of the entry at hand. */
  readonly #omitted = new Set<string>();

  constructor(schema: GraphqlSchema, ask: AskGraphql) {
    this.#schema = schema;
    this.#ask = ask;
    this.#listed = new Set(schema.lists.map(({ entry }) => entry.name));
  }

  async *read(list: PagedList): AsyncGenerator<Page> {
    const pages = this.#pages(list, { path: [list.name], depth: 0 }, mostAtOnce, (call) => `{ ${call} }`, (data) => data);
    for await (const { entries, total } of pages) yield { entries: await this.#withAllWithin(list, entries, [list.name]), total };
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

  get leftOutFields(): string[] {
    return [...this.#leftOut];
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
        this.#noteRefused(path, reason);
        this.#omitted.add(path);
      }
    }
  }

  #noteRefused(path: string, reason: string, isTold = false): void {
    const known = this.#refused.get(path);
    this.#refused.set(path, { reason, entries: (known?.entries ?? 0) + 1, isTold: isTold || known?.isTold === true });
  }

  /** What two entries in a row don't tell isn't asked of the others. */
  #isLeftOut(path: string): boolean {
    const refused = this.#refused.get(path);
    return this.#omitted.has(path) || (refused !== undefined && !refused.isTold && refused.entries > 1);
  }

  /** Long lists within an entry come in pages of their own. */
  async #withAllWithin(list: PagedList, entries: readonly Entry[], path: readonly string[]): Promise<Entry[]> {
    const whole: Entry[] = [];
    for (const entry of entries) {
      const read: Record<string, unknown> = { ...entry };
      const type = this.#schema.typesWithin(list.entry).find(({ name }) => name === entry["__typename"]) ?? list.entry;
      for (const [name, value] of Object.entries(entry)) {
        const first = pageIn(value);
        const field = type.fields?.find((some) => some.name === name);
        const inner = field && this.#schema.asList(field);
        if (!first) continue;
        const place = [...path, name];
        const all = first.hasMore ? [...first.entries, ...(await this.#restOf({ outer: list.name, type, id: entry["id"], inner }, place, first.next))] : first.entries;
        read[name] = inner ? await this.#withAllWithin(inner, all, place) : all;
      }
      whole.push(read);
    }
    return whole;
  }

  async #restOf({ outer, type, id, inner }: { outer: string; type: PagedList["entry"]; id: unknown; inner: PagedList | null | undefined }, path: readonly string[], after: string): Promise<Entry[]> {
    const finder = this.#schema.finderOf(type);
    if (!finder || !inner || typeof id !== "string") {
      this.#noteRefused(path.join("."), "Jobber tells only the first of them.", true);
      return [];
    }
    const entries: Entry[] = [];
    const pages = this.#pages(inner, { path, depth: 1 }, mostAtOnce, (call) => `{ ${outer}: ${finder}(id: ${JSON.stringify(id)}) { ${call} } }`, (data) => data[outer], after);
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
    const path = place.path.join(".");
    if (this.#isLeftOut(path)) return "";
    const leaveOut = () => (this.#leftOut.add(path), "");
    if (needsMore(args)) return leaveOut();
    if (this.#schema.isPlain(field)) return name;
    const list = this.#schema.asList(field);
    const size = mostWithin[place.depth + 1];
    if (list && this.#listed.has(list.entry.name)) return "";
    if (list) return size === undefined ? leaveOut() : this.#callOf(list, { ...place, depth: place.depth + 1 }, size);
    const within = this.#schema.typeOf(type);
    if (!within) return "";
    const hasId = within.fields?.some((some) => some.name === "id");
    if (hasId && this.#listed.has(within.name)) return `${name} { id }`;
    if (place.depth < deepest) return `${name} { ${this.#fieldsOf(within, { ...place, depth: place.depth + 1 })} }`;
    leaveOut();
    return hasId ? `${name} { id }` : "";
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
