import { isRecord } from "#common/is-record.ts";
import { TooMuchAsked } from "../ask-service.ts";
import type { AskGraphql } from "./ask-graphql.ts";
import { RefusedFields } from "./refused-fields.ts";
import { needsMore, type GraphqlSchema, type PagedList, type SchemaField } from "./graphql-schema.ts";

export type Entry = Readonly<Record<string, unknown>>;

interface Page {
  entries: Entry[];
  /** How many there are in all, where the service says so. */
  total: number | undefined;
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

/** By then, a service that had trouble may have none any more. */
const troubleMs = 2000;

/** A list within a list, of which nothing gives the rest. */
class TooLong extends Error {}

/** Reads whole lists: each entry with its plain values, what belongs to it alone, and the ids of what stands in another list. */
export class ListReader {
  readonly #schema: GraphqlSchema;
  readonly #ask: AskGraphql;
  /** What stands in a list of its own. */
  readonly #listed: ReadonlySet<string>;
  readonly #pause: (ms: number) => Promise<void>;
  readonly refused = new RefusedFields();
  /** What no question of this kind can ask for: it lies too deep, or needs something that only its caller knows. */
  readonly #leftOut = new Set<string>();
  /** One entry by itself can tell long lists at once. */
  #isAlone = false;

  constructor(schema: GraphqlSchema, ask: AskGraphql, pause: (ms: number) => Promise<void>) {
    this.#pause = pause;
    this.#schema = schema;
    this.#ask = ask;
    this.#listed = new Set(schema.lists.map(({ entry }) => entry.name));
  }

  async *read(list: PagedList): AsyncGenerator<Page> {
    const pages = this.#pages(list, { path: [list.name], depth: 0 }, mostAtOnce, (call) => `{ ${call} }`, (data) => data);
    for await (const { entries, total } of pages) {
      const whole: Entry[] = [];
      for (const entry of entries) whole.push(await this.#wholeEntry(list, entry));
      yield { entries: whole, total };
    }
  }

  /** `within` writes the question around the list, and `find` what holds it in the answer. */
  async *#pages(list: PagedList, place: Place, size: number, within: (call: string) => string, find: (data: Entry) => unknown, after = ""): AsyncGenerator<Page> {
    const path = place.path.join(".");
    let [cursor, atOnce, most, hasTriedAll] = [after, size, size, true];
    for (;;) {
      const triesAll = !hasTriedAll && this.refused.hasLeftOut(path);
      const count = triesAll ? 1 : atOnce;
      const question = () => within(this.#callOf(list, place, count, cursor));
      const answer = await this.#askFor(question, { path, isSingle: count === 1, triesAll }).catch((error: unknown) => {
        if (!(error instanceof TooMuchAsked) || count === 1) throw error;
        most = Math.ceil(count / 3);
        return null;
      });
      if (!answer) {
        atOnce = Math.ceil(count / 3);
        continue;
      }
      if (!triesAll) atOnce = Math.min(most, atOnce * 3);
      hasTriedAll = triesAll;
      const holder = find(answer);
      const page = pageIn(isRecord(holder) ? holder[list.name] : undefined);
      if (!page) throw new Error(`The list "${path}" wasn't told.`);
      yield page;
      if (!page.hasMore) return;
      if (!page.next || page.next === cursor) throw new Error(`The list "${path}" repeats itself.`);
      cursor = page.next;
    }
  }

  get leftOutFields(): string[] {
    return [...this.#leftOut];
  }

  /** Null where fewer may be told: what is wrong with a single entry keeps nothing of the others back, and some troubles pass. */
  async #askFor(question: () => string, { path: listPath, isSingle, triesAll }: { path: string; isSingle: boolean; triesAll: boolean }): Promise<Entry | null> {
    this.refused.begin(triesAll);
    for (let hasWaited = false; ; ) {
      const { data, withheld } = await this.#ask(question());
      const news = withheld.map(({ path, reason }) => [path.filter((step) => step !== "nodes").join("."), reason] as const).filter(([path]) => !this.refused.isLeftOut(path));
      if (news.length === 0) {
        this.refused.noteTold(listPath);
        return data;
      }
      if (!isSingle) return null;
      const whole = news.find(([path]) => !path.includes("."));
      if (!hasWaited && (whole || news.some(([path]) => this.refused.isAboutToGo(path)))) {
        hasWaited = true;
        await this.#pause(troubleMs);
        continue;
      }
      if (whole) throw new Error(whole[1]);
      // In place of one such field, some services leave out the whole entry.
      for (const [path, reason] of news) this.refused.note(path, reason);
    }
  }

  async #wholeEntry(list: PagedList, entry: Entry): Promise<Entry> {
    try {
      return await this.#withAllWithin(list, entry, [list.name]);
    } catch (error) {
      if (!(error instanceof TooLong)) throw error;
    }
    this.#isAlone = true;
    const alone = await this.#askAlone(list, entry).catch(() => null);
    return this.#withAllWithin(list, alone ?? entry, [list.name]).finally(() => (this.#isAlone = false));
  }

  async #askAlone(list: PagedList, entry: Entry): Promise<Entry | null> {
    const finder = this.#schema.finderOf(this.#typeOf(list, entry));
    if (!finder) return null;
    const { data } = await this.#ask(`{ ${list.name}: ${finder}(id: ${JSON.stringify(entry["id"])}) { ${this.#fieldsOf(list.entry, { path: [list.name], depth: 0 })} } }`);
    const found = data[list.name];
    return isRecord(found) ? found : null;
  }

  #typeOf({ entry: type }: PagedList, entry: Entry): PagedList["entry"] {
    return this.#schema.typesWithin(type).find(({ name }) => name === entry["__typename"]) ?? type;
  }

  /** Long lists within an entry come in pages of their own. */
  async #withAllWithin(list: PagedList, entry: Entry, path: readonly string[]): Promise<Entry> {
    const whole: Record<string, unknown> = { ...entry };
    const type = this.#typeOf(list, entry);
    for (const [name, value] of Object.entries(entry)) {
      const first = pageIn(value);
      const field = type.fields?.find((some) => some.name === name);
      const inner = field && this.#schema.asList(field);
      if (!first) continue;
      const place = [...path, name];
      const entries = first.hasMore ? [...first.entries, ...(await this.#restOf({ outer: list.name, type, id: entry["id"], inner }, place, first.next))] : first.entries;
      const read: Entry[] = [];
      for (const each of entries) read.push(inner ? await this.#withAllWithin(inner, each, place) : each);
      whole[name] = read;
    }
    return whole;
  }

  async #restOf({ outer, type, id, inner }: { outer: string; type: PagedList["entry"]; id: unknown; inner: PagedList | null | undefined }, path: readonly string[], after: string): Promise<Entry[]> {
    const finder = this.#schema.finderOf(type);
    if (!finder || !inner || typeof id !== "string") {
      if (!this.#isAlone) throw new TooLong();
      this.refused.note(path.join("."), "The list is too long to be told at once.", true);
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
    if (this.refused.isLeftOut(path)) return "";
    const leaveOut = () => (this.#leftOut.add(path), "");
    if (needsMore(args)) return leaveOut();
    if (this.#schema.isPlain(field)) return name;
    const list = this.#schema.asList(field);
    const usual = mostWithin[place.depth + 1];
    const size = usual && (this.#isAlone ? mostAtOnce : usual);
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
