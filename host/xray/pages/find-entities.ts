/*
 * Derives named things from the flat field paths of an answer. Wrapping objects are peeled off,
 * the fields are sorted by the list that owns them, and names that say nothing give way to one
 * from the request path.
 */
import type { WebInspection } from "#common/operations/xray-operations.ts";
import type { Fields } from "./describe-fields.ts";

export type Entity = WebInspection["erd"]["entities"][number];

/** These say that there is something, and not what. */
const envelope = /^(?:body|content|data|edges?|entries|hits|items?|list|nodes?|objects?|payload|records?|response|results?|rows|values?|:id)$/i;

/** The things that an answer is about: its lists, and the answer itself unless it only wraps them. */
export function findEntities(path: string, fields: Fields): Entity[] {
  const name = path.split("/").findLast((word) => word && !envelope.test(word)) ?? "answer";
  const owners = new Map<string, Fields>();
  // From "/api/orders", `total` and `data[].id` give two owners: "" with `total` and `data[]`, and
  // "data" with `id`.
  for (const [field, type] of Object.entries(withoutWrapping(fields))) {
    const parts = field.split("[].");
    for (const [index, part] of parts.entries()) {
      const owner = parts.slice(0, index).join("[].");
      const isList = index < parts.length - 1;
      if (part) owners.set(owner, { ...owners.get(owner), [isList ? `${part}[]` : part]: type });
    }
  }
  const entities = [...owners].map(([owner, inner]) => ({
    owner, name: owner.split(/[.[\]]+/).findLast((word) => word && !envelope.test(word)) ?? name, fields: ownFields(inner),
  }));
  // In that example "data" is an envelope word, so its entity is called "orders" too, and the
  // outer answer is dropped in its favour.
  const isOnlyWrapping = (answer: Entity) => {
    return entities.some((entity) => entity.owner !== "" && entity.name === name)
      || Object.values(answer.fields).every((type) => type === "list" || type === "object");
  };
  return entities.filter((entity) => entity.owner !== "" || !isOnlyWrapping(entity)).map((entity) => ({ name: entity.name, fields: entity.fields }));
}

/** The fields of the thing itself, without those of what it holds. */
export function ownFields(fields: Fields): Fields {
  return Object.fromEntries(Object.entries(fields).map(([path, type]) => {
    // "customer.email" becomes `customer`, an object, and "data[]" becomes `data`, a list.
    const [field = "", ...inner] = path.split(/\.|(?=\[\])/);
    return [field, inner.length === 0 ? type : inner[0] === "[]" ? "list" : "object"];
  }));
}

/** One of each name, with all of its fields. */
export function mergeEntities(entities: readonly Entity[]): Entity[] {
  const merged = new Map<string, Entity>();
  // On a field that both have, the later type wins.
  for (const { name, fields } of entities) merged.set(name, { name, fields: { ...merged.get(name)?.fields, ...fields } });
  return [...merged.values()];
}

function withoutWrapping(fields: Fields): Fields {
  const entries = Object.entries(fields);
  const [wrapping = ""] = entries[0]?.[0].split(".") ?? [];
  // Peels only if everything lies inside: "data.user.name" alone becomes "user.name". Each round
  // shortens the paths, so the recursion ends.
  if (!envelope.test(wrapping) || entries.some(([path]) => !path.startsWith(`${wrapping}.`))) return fields;
  return withoutWrapping(Object.fromEntries(entries.map(([path, type]) => [path.slice(wrapping.length + 1), type])));
}
