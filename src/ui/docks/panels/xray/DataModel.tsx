/*
 * Lists each entity of an inspected page as a card of its fields. A field shows a plain word for
 * its type, or an arrow to another entity where its name matches one. Those links are inferred
 * from the names alone.
 */
import type { WebInspection } from "#common/operations/xray-operations.ts";

type Entity = WebInspection["erd"]["entities"][number];

/**
 * A type that isn't listed here is shown as it stands.
 */
const plainTypes: Readonly<Record<string, string>> = {
  string: "text", number: "number", boolean: "yes or no", date: "date", key: "key", list: "list", object: "details", null: "empty",
};

/** The things that an app keeps, each with its fields, and which of them hold others. */
export function DataModel({ entities }: { entities: readonly Entity[] }) {
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(160px,1fr))] items-start gap-2">
      {entities.map(({ name, fields }) => (
        <li key={name} className="overflow-hidden rounded-control border border-line bg-raised">
          <h4 className="truncate border-b border-line px-2 py-1 font-medium" title={name}>{name}</h4>
          <dl className="grid grid-cols-[minmax(0,1fr)_auto] gap-x-2 px-2 py-1">
            {Object.entries(fields).map(([field, type]) => {
              // A match takes the place of the type's word, so a list called "orders" shows an
              // arrow and not "list".
              const held = heldEntity(field, type, entities);
              return (
                <div key={field} className="contents">
                  <dt className="truncate" title={field}>{field}</dt>
                  <dd className={held ? "text-running" : "text-soft"}>{held ? `→ ${held}` : (plainTypes[type] ?? type)}</dd>
                </div>
              );
            })}
          </dl>
        </li>
      ))}
    </ul>
  );
}

/** The field "customer" of an order leads to "customers". */
function heldEntity(field: string, type: string, entities: readonly Entity[]): string | undefined {
  // Only these two types can hold another entity; a text field named "customer" stays text.
  if (type !== "list" && type !== "object") return undefined;
  // Case and one last "s" are dropped on both sides alike, so "Customers" meets "customer", and
  // "address" still meets itself as "addres".
  const single = (word: string) => word.toLowerCase().replace(/s$/, "");
  // The first match in the list wins, and its name is given as written, not in the shortened form.
  return entities.find(({ name }) => single(name) === single(field))?.name;
}
