/** Such as { Client: { id: "ID!", name: "String", quotes: "QuoteConnection" } }. A union names its types: { Note: ["ClientNote", "JobNote"] }. */
type Types = Readonly<Record<string, Readonly<Record<string, string>> | readonly string[]>>;
/**
 * May stand in place of a value in the root or in any record; select calls it with the arguments
 * of its field.
 */
type Resolver = (args: Readonly<Record<string, unknown>>) => unknown;

interface Selection {
  alias: string;
  name: string;
  args: Record<string, unknown>;
  /** Only for entries of this type. */
  within?: string;
  /**
   * Empty for a field without braces.
   */
  fields: Selection[];
}

/** As in GraphQL servers for large lists: a page of `all`, from the cursor on. */
export function pageOf(all: readonly unknown[]): Resolver {
  return ({ first = all.length, after = "0" }) => {
    const [from, size] = [Number(after), Number(first)];
    // The cursor is the index of the next entry as text. Of 5 entries, first 2 after "2" gives
    // those at 2 and 3, endCursor "4", and a next page because 4 is less than 5.
    const end = Math.min(all.length, from + size);
    return { nodes: all.slice(from, end), totalCount: all.length, pageInfo: { hasNextPage: end < all.length, endCursor: String(end) } };
  };
}

/** Answers questions in GraphQL, also about its own schema. A resolver that throws leaves a gap, and an error that names it. */
export function graphqlServer(types: Types, root: Readonly<Record<string, unknown>>): (query: string) => { data: unknown; errors?: unknown[] } {
  // Questions about the schema are ordinary fields beside those of the root, so select answers
  // them in the same way as data.
  const schema = { ...root, __schema: { queryType: describe("Query", types) }, __type: ({ name }: Readonly<Record<string, unknown>>) => describe(String(name), types) };
  return (query) => {
    const errors: unknown[] = [];
    const data = select(schema, parse(query), [], errors);
    return errors.length > 0 ? { data, errors } : { data };
  };
}

/**
 * Follows the value and the chosen fields down together. A list is answered entry by entry, with
 * the index added to the path; plain values are returned as they are, and undefined becomes null.
 * All levels add to the same list of errors.
 */
function select(value: unknown, fields: readonly Selection[], path: readonly (string | number)[], errors: unknown[]): unknown {
  if (Array.isArray(value)) return value.map((entry, index) => select(entry, fields, [...path, index], errors));
  if (typeof value !== "object" || value === null) return value ?? null;
  const record = value as Readonly<Record<string, unknown>>;
  const told = fields.flatMap(({ alias, name, args, within, fields: inner }) => {
    // A fragment's fields join those of the record itself, so it adds no step to the path. Records
    // need a __typename to match one.
    if (within) return within === record["__typename"] ? Object.entries(select(value, inner, path, errors) as object) : [];
    try {
      const found = record[name];
      // The inner select runs inside the try, so an error is caught at the nearest field, which
      // becomes null while its neighbours are still answered. The path then reads like clients, 0,
      // name.
      return [[alias, select(typeof found === "function" ? (found as Resolver)(args) : found, inner, [...path, alias], errors)]];
    } catch (error) {
      errors.push({ message: (error as Error).message, path: [...path, alias] });
      return [[alias, null]];
    }
  });
  return Object.fromEntries(told) as unknown;
}

/**
 * Reads the question token by token, each nested pair of braces by another call of readFields. The
 * question must start with its brace: after a leading word such as query, no fields are read.
 */
function parse(query: string): Selection[] {
  // Strings, dots, words and brackets are kept; spaces and commas match nothing and fall out.
  const tokens = query.match(/"(?:[^"\\]|\\.)*"|\.\.\.|\w+|[{}():]/g) ?? [];
  const next = () => tokens.shift() ?? "";
  const comes = (token: string) => tokens[0] === token;
  const readFields = (): Selection[] => {
    const fields: Selection[] = [];
    if (!comes("{")) return fields;
    next();
    while (!comes("}")) {
      const first = next();
      // Past the end next gives empty text and no closing brace can come, so without this the loop
      // wouldn't stop.
      if (!first) throw new Error(`The question has no end: ${query}`);
      if (first === "...") {
        // Skips the word "on"; the type's name follows it.
        next();
        fields.push({ alias: "", name: "", args: {}, within: next(), fields: readFields() });
        continue;
      }
      // In "mine: clients" the first word is the alias and clients the field; without a colon one
      // word is both.
      const name = comes(":") ? (next(), next()) : first;
      const args: Record<string, unknown> = {};
      if (comes("(")) {
        next();
        while (!comes(")")) {
          const argument = next();
          next();
          // Values are read as JSON: "7" in quotes stays text, 7 becomes a number. Variables and
          // enum names aren't supported.
          args[argument] = JSON.parse(next());
        }
        next();
      }
      fields.push({ alias: first, name, args, fields: readFields() });
    }
    next();
    return fields;
  };
  return readFields();
}

/**
 * Describes a type in the form of GraphQL introspection, and gives null for a name that types
 * doesn't have.
 */
function describe(name: string, types: Types): unknown {
  const type = types[name];
  if (!type) return null;
  if (Array.isArray(type)) return { kind: "UNION", name, fields: null, possibleTypes: type.map((possible: string) => ({ name: possible })) };
  const argument = (arg: string, kind: string) => ({ name: arg, defaultValue: null, type: { kind } });
  return {
    kind: "OBJECT", name, possibleTypes: null,
    fields: Object.entries(type).map(([field, written]) => {
      // The written type decides the arguments: a Connection takes first and after, any other
      // field of Query needs an id, and fields elsewhere take none.
      const isPaged = written.includes("Connection");
      const isFound = name === "Query" && !isPaged;
      return { name: field, type: refer(written, types), args: isPaged ? [argument("first", "SCALAR"), argument("after", "SCALAR")] : isFound ? [argument("id", "NON_NULL")] : [] };
    }),
  };
}

/**
 * Peels the written type from the outside: "[Job!]!" becomes NON_NULL of LIST of NON_NULL of Job.
 * The "!" must go first, so that the slice for a list cuts off both brackets.
 */
function refer(written: string, types: Types): unknown {
  if (written.endsWith("!")) return { kind: "NON_NULL", name: null, ofType: refer(written.slice(0, -1), types) };
  if (written.startsWith("[")) return { kind: "LIST", name: null, ofType: refer(written.slice(1, -1), types) };
  const type = types[written];
  // A name that types doesn't have, such as String or ID, counts as a scalar, and so would a
  // misspelt one.
  return { kind: type ? (Array.isArray(type) ? "UNION" : "OBJECT") : "SCALAR", name: written, ofType: null };
}
