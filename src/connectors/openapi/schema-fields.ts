import { isRecord } from "#common/is-record.ts";
import { followReferences, nodeIn, textIn, type DocumentNode } from "./document.ts";

const mostSecrets = 6;
const mostFields = 12;
const deepest = 3;

/** A field's last word says what it holds: "secret_scanning" is a setting. */
const secretName = /(?:^|_)(?:secret|token|password|passphrase|apikey|api_key|access_key|private_key|credential|credentials)$/;

/** Tells where a list goes on, and is sent back as it came. */
const placeInList = /(?:page|continuation|next|sync|cursor|offset)_token$/;

function namesSecret(name: string): boolean {
  const words = name.replace(/([a-z\d])([A-Z])/g, "$1_$2").replaceAll("-", "_").toLowerCase();
  return secretName.test(words) && !placeInList.test(words);
}

/** Where the answers of an operation hold secrets. */
export function findSecretPaths(document: DocumentNode, operation: DocumentNode): string[] {
  const found: string[] = [];
  const follow = (node: unknown) => followReferences(document, node, 5);

  function walk(node: unknown, path: readonly string[], depth: number): void {
    const schema = follow(node);
    if (depth > deepest || !isRecord(schema)) return;
    if (schema["items"]) {
      const last = path.at(-1);
      return walk(schema["items"], last === undefined ? path : [...path.slice(0, -1), `${last}[]`], depth + 1);
    }
    // Many documents put an answer together from others.
    for (const part of [schema["allOf"], schema["oneOf"], schema["anyOf"]].flat()) walk(part, path, depth + 1);
    for (const [name, property] of Object.entries(nodeIn(schema, "properties") ?? {})) {
      const field = follow(property);
      const isText = textIn(field, "type") === "string" || !textIn(field, "type");
      if (namesSecret(name) && isText) found.push([...path, name].join("."));
      else if (isRecord(field)) walk(field, [...path, name], depth + 1);
    }
  }

  const responses = nodeIn(operation, "responses");
  for (const status of ["200", "201", "default"]) {
    const response = follow(responses?.[status]);
    walk(jsonSchemaOf(response) ?? (isRecord(response) ? response["schema"] : undefined), [], 0);
  }
  return [...new Set(found)].slice(0, mostSecrets);
}

export function requiredInQuery(document: DocumentNode, operation: DocumentNode): string[] {
  const parameters = Array.isArray(operation["parameters"]) ? operation["parameters"].map((parameter) => followReferences(document, parameter, 4)) : [];
  return [...new Set(parameters.flatMap((parameter) => {
    const name = textIn(parameter, "name");
    return isRecord(parameter) && parameter["in"] === "query" && parameter["required"] === true && /^[\w.-]+$/.test(name) ? [name] : [];
  }))];
}

/** The fields that an operation takes, with their types; "?" stands after those that may be missing. */
export function describeBody(document: DocumentNode, operation: DocumentNode): Record<string, string> | undefined {
  const follow = (node: unknown) => followReferences(document, node, 4);
  const parameters = Array.isArray(operation["parameters"]) ? operation["parameters"].map(follow) : [];
  const schema = jsonSchemaOf(follow(operation["requestBody"])) ?? nodeIn(parameters.find((parameter) => textIn(parameter, "in") === "body"), "schema");
  const parts = partsOf(document, schema);
  const required = parts.flatMap((part) => part["required"] ?? []);
  const fields = parts.flatMap((part) => Object.entries(nodeIn(part, "properties") ?? {})).slice(0, mostFields)
    .map(([name, property]) => [name, `${textIn(follow(property), "type") || "any"}${required.includes(name) ? "" : "?"}`]);
  return fields.length > 0 ? Object.fromEntries(fields) : undefined;
}

/** Many documents put a body together from others. */
function partsOf(document: DocumentNode, node: unknown, depth = 0): DocumentNode[] {
  const schema = followReferences(document, node, 4);
  if (!isRecord(schema) || depth > deepest) return [];
  return [...[schema["allOf"] ?? []].flat().flatMap((part) => partsOf(document, part, depth + 1)), schema];
}

/** Some write "application/json; charset=utf-8", or that any kind will do. */
function jsonSchemaOf(holder: unknown): unknown {
  const kinds = Object.entries(nodeIn(holder, "content") ?? {});
  const [, json] = kinds.find(([kind]) => /^(?:application\/json|\*\/\*)\s*(?:;|$)/i.test(kind)) ?? [];
  return isRecord(json) ? json["schema"] : undefined;
}
