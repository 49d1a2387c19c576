/*
 * Reads the nested schemas of one API operation and turns them into flat lists: dotted paths of
 * secrets in its answers, required query names, body fields with types, and fields with all that
 * is said of them. References are followed at each step, and `partsOf` lays a schema that is put
 * together from others out as a list, which the body functions then go through. Both layouts are
 * understood, a body under `requestBody` with `content` and one given as a parameter with its own
 * `schema`. The functions share nothing but the limits below, so the order in which they are
 * called doesn't matter.
 */
import { isRecord } from "#common/is-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import type { AddonEndpoint, AddonField } from "#knowledge/addons/addon-types.ts";
import { followReferences, nodeIn, textIn, type DocumentNode } from "./document.ts";
import { serverIn } from "./server-address.ts";

const mostSecrets = 6;
/**
 * Counted before equal names from several parts fall together, so fewer than 12 may come out.
 */
const mostFields = 12;
/**
 * Fields beyond this are cut off, and `takesOthers` then tells that there are more.
 */
const mostDescribed = 60;
const longestAbout = 200;
/**
 * Ends the descent into schemas that contain themselves. `walk` and `partsOf` count from 0,
 * `fieldsWithin` from 1, so a field's name has at most three levels, as in "a.b.c".
 */
const deepest = 3;
const fewestWords = 5;

/** A field's last word says what it holds: "secret_scanning" is a setting. */
const secretName = /(?:^|_)(?:secret|token|password|passphrase|apikey|api_key|access_key|private_key|credential|credentials)$/;

/** Tells where a list goes on, and is sent back as it came. */
const placeInList = /(?:page|continuation|next|sync|cursor|offset)_token$/;

function namesSecret(name: string): boolean {
  // Brings the ways of writing to one: "clientSecret" becomes "client_secret" and "X-API-Key"
  // becomes "x_api_key". "APIKey" has no small letter before its "K" and becomes "apikey", which
  // is why the pattern knows that form too.
  const words = name.replace(/([a-z\d])([A-Z])/g, "$1_$2").replaceAll("-", "_").toLowerCase();
  return secretName.test(words) && !placeInList.test(words);
}

/** Where the answers of an operation hold secrets. */
export function findSecretPaths(document: DocumentNode, operation: DocumentNode): string[] {
  const found: string[] = [];
  const follow = (node: unknown) => followReferences(document, node, 5);

  // Each step into a list, a part or a field costs one level. Parts keep the path as it is, since
  // their fields belong to the same object in the answer.
  function walk(node: unknown, path: readonly string[], depth: number): void {
    const schema = follow(node);
    if (depth > deepest || !isRecord(schema)) return;
    if (schema["items"]) {
      // A list marks the name that leads to it: from ["keys"] the path goes on as ["keys[]"], and
      // a field within gives "keys[].secret". A list at the very top has no name to mark, so its
      // paths begin within the element.
      const last = path.at(-1);
      return walk(schema["items"], last === undefined ? path : [...path.slice(0, -1), `${last}[]`], depth + 1);
    }
    // Many documents put an answer together from others.
    for (const part of [schema["allOf"], schema["oneOf"], schema["anyOf"]].flat()) walk(part, path, depth + 1);
    for (const [name, property] of Object.entries(nodeIn(schema, "properties") ?? {})) {
      const field = follow(property);
      // A field without a type counts as text, and then its name decides. An object named "token"
      // isn't a secret itself, but is searched for some.
      const isText = textIn(field, "type") === "string" || !textIn(field, "type");
      if (namesSecret(name) && isText) found.push([...path, name].join("."));
      else if (isRecord(field)) walk(field, [...path, name], depth + 1);
    }
  }

  const responses = nodeIn(operation, "responses");
  for (const status of ["200", "201", "default"]) {
    const response = follow(responses?.[status]);
    // OpenAPI 3 keeps the schema under `content`, Swagger 2 directly at the answer.
    walk(jsonSchemaOf(response) ?? (isRecord(response) ? response["schema"] : undefined), [], 0);
  }
  // The same path turns up again when several answers share a schema. Equal ones go first, so that
  // they take no place from others.
  return [...new Set(found)].slice(0, mostSecrets);
}

/**
 * Names with other signs, such as "filter[id]", are left out even if required, and so is a
 * `required` that isn't the boolean true.
 */
export function requiredInQuery(document: DocumentNode, operation: DocumentNode): string[] {
  return [...new Set(parametersOf(document, operation).flatMap((parameter) => {
    const name = textIn(parameter, "name");
    return isRecord(parameter) && parameter["in"] === "query" && parameter["required"] === true && /^[\w.-]+$/.test(name) ? [name] : [];
  }))];
}

/** The fields that an operation takes, with their types; "?" stands after those that may be missing. */
export function describeBody(document: DocumentNode, operation: DocumentNode): Record<string, string> | undefined {
  const follow = (node: unknown) => followReferences(document, node, 4);
  const parts = partsOfBody(document, operation);
  // The lists of all parts are pooled, because one part may require a field that another declares.
  const required = parts.flatMap((part) => part["required"] ?? []);
  // A required text gives "string", an optional one "string?", and one without a type "any?".
  // Where two parts declare the same name, the later one's type holds.
  const fields = parts.flatMap((part) => Object.entries(nodeIn(part, "properties") ?? {})).slice(0, mostFields)
    .map(([name, property]) => [name, `${textIn(follow(property), "type") || "any"}${required.includes(name) ? "" : "?"}`]);
  return fields.length > 0 ? Object.fromEntries(fields) : undefined;
}

/** All that the document says of what an operation takes. */
export function describeFields(document: DocumentNode, operation: DocumentNode): Pick<AddonEndpoint, "fields" | "takesOthers"> & { aboutBody?: string } {
  // Parameters in headers and cookies are left out. Swagger 2 writes choices and default at the
  // parameter itself, OpenAPI 3 in its `schema`, so both are handed on.
  const parameters = parametersOf(document, operation).flatMap((parameter) => {
    const place = textIn(parameter, "in");
    return place === "path" || place === "query" ? [fieldOf(textIn(parameter, "name"), place, parameter, nodeIn(parameter, "schema"))] : [];
  });
  const parts = partsOfBody(document, operation);
  const inBody = fieldsWithin(document, parts);
  const aboutBody = [...new Set(parts.map((part) => oneLine(textIn(part, "description"))).filter(Boolean))].join(" ");
  const fields = [...parameters, ...inBody].filter(({ name }) => name);
  const hasOthers = (part: DocumentNode) => Boolean(part["additionalProperties"] ?? part["patternProperties"] ?? part["oneOf"] ?? part["anyOf"]);
  // A body is declared, but no field of it could be read, as with a list or plain text.
  const isBodyUnknown = inBody.length === 0 && (operation["requestBody"] !== undefined || parametersOf(document, operation).some((parameter) => /^(?:body|formData)$/.test(textIn(parameter, "in"))));
  // With 70 fields, 60 are kept and this becomes true, so that the cut list doesn't pass for a
  // complete one.
  const takesOthers = isBodyUnknown || parts.some(hasOthers) || fields.length > mostDescribed;
  return { ...(fields.length > 0 && { fields: fields.slice(0, mostDescribed) }), ...(takesOthers && { takesOthers }), ...(aboutBody && { aboutBody }) };
}

/** What a call does may stand beside it: with its answers, at the group that it belongs to, or in the document's first words. */
export function describeAround(document: DocumentNode, operation: DocumentNode, place: unknown): string[] {
  const groups: readonly unknown[] = Array.isArray(document["tags"]) ? document["tags"] : [];
  const own: readonly unknown[] = Array.isArray(operation["tags"]) ? operation["tags"] : [];
  // The prefix also lets "2XX" through, but not "default".
  const answers = Object.entries(nodeIn(operation, "responses") ?? {}).filter(([status]) => status.startsWith("2")).map(([, answer]) => followReferences(document, answer, 4));
  const body = followReferences(document, operation["requestBody"], 4);
  // The order here is the order of the texts in the result. A group counts only if the operation
  // names it.
  const told = [place, nodeIn(operation, "externalDocs"), body, ...answers, ...callbacksOf(operation), ...groups.filter((group) => own.includes(textIn(group, "name"))), serverIn(document), nodeIn(document, "info")];
  const ofMaker = Object.entries(operation).flatMap(([name, value]) => (name.startsWith("x-") && typeof value === "string" ? oneLine(value) : []));
  const texts = [...told.map((node) => oneLine(textIn(node, "description") || textIn(node, "summary"))), ...ofMaker];
  // "OK", "Successful response"
  return texts.filter((text) => text.split(" ").length >= fewestWords);
}

/** Whom a service tells of it afterwards: by name, then by address, then by method. */
function callbacksOf(operation: DocumentNode): unknown[] {
  const within = (node: unknown) => (isRecord(node) ? Object.values(node) : []);
  const callbacks = within(operation["callbacks"]);
  // Two steps down from a callback's name, past address and method, stand the operations that
  // carry the descriptions. The callbacks themselves are kept as well, in case they have one.
  return [...callbacks, ...callbacks.flatMap(within).flatMap(within)];
}

/** "options.payDeposit" */
function fieldsWithin(document: DocumentNode, parts: readonly DocumentNode[], path = "", depth = 1): AddonField[] {
  return parts.flatMap((part) => Object.entries(nodeIn(part, "properties") ?? {})).flatMap(([name, property]) => {
    const node = followReferences(document, property, 4);
    // The parent comes first, then its own fields with its name and a dot in front.
    const within = depth < deepest ? fieldsWithin(document, partsOf(document, node), `${path}${name}.`, depth + 1) : [];
    return [fieldOf(path + name, "body", node), ...within];
  });
}

/**
 * Text, choices and default are each taken from the first of `described` that has one, so they may
 * come from different nodes.
 */
function fieldOf(name: string, place: AddonField["place"], ...described: readonly unknown[]): AddonField {
  const text = described.map((node) => oneLine(textIn(node, "description"))).find(Boolean);
  const choices = described.map(choicesOf).find(Boolean);
  // Compared with undefined, so that false, 0 and "" are kept as defaults. Null, lists and objects
  // are all of type "object" and are dropped.
  const usual = described.map((node) => (isRecord(node) ? node["default"] : undefined)).find((value) => value !== undefined && typeof value !== "object");
  const about = [text, choices && `One of: ${choices}.`, usual !== undefined && `Without it: ${String(usual)}.`].filter(Boolean).join(" ");
  return { name, place, ...(about && { about: firstCharacters(about, longestAbout) }) };
}

/** "0 (new), 1 (packed)": of mere numbers, many documents tell the meaning beside them. */
function choicesOf(node: unknown): string {
  // Choices may also be written as one schema for each value. An empty result lets `fieldOf` try
  // its next node.
  const named: readonly unknown[] = isRecord(node) ? [node["oneOf"], node["anyOf"]].flat().filter((one) => isRecord(one) && one["const"] !== undefined) : [];
  // { const: 3, title: "wedding" } gives "3 (wedding)". Without title and description the pattern
  // matches nothing, so no empty brackets appear and "4" stands alone.
  if (named.length > 0) return named.map((one) => [isRecord(one) && String(one["const"]), (textIn(one, "title") || textIn(one, "description")).replace(/.+/, "($&)")].filter(Boolean).join(" ")).join(", ");
  const choices: unknown = isRecord(node) ? node["enum"] : undefined;
  if (!isRecord(node) || !Array.isArray(choices)) return "";
  const names: unknown = node["x-enum-varnames"] ?? node["x-enumNames"] ?? node["x-enum-descriptions"];
  // Names belong to values by position: [0, 1] with ["open", "closed"] gives "0 (open), 1
  // (closed)". A value beyond the end of the names stays bare.
  return choices.map((choice, place) => `${String(choice)}${Array.isArray(names) && names[place] !== undefined ? ` (${String(names[place])})` : ""}`).join(", ");
}

/**
 * Reads the operation alone; parameters that stand at the path must have been merged into it
 * before.
 */
function parametersOf(document: DocumentNode, operation: DocumentNode): unknown[] {
  const { parameters } = operation;
  return Array.isArray(parameters) ? parameters.map((parameter) => followReferences(document, parameter, 4)) : [];
}

function partsOfBody(document: DocumentNode, operation: DocumentNode): DocumentNode[] {
  const inParameter = parametersOf(document, operation).find((parameter) => textIn(parameter, "in") === "body");
  return partsOf(document, jsonSchemaOf(followReferences(document, operation["requestBody"], 4)) ?? nodeIn(inParameter, "schema"));
}

/** Many documents put a body together from others. */
function partsOf(document: DocumentNode, node: unknown, depth = 0): DocumentNode[] {
  const schema = followReferences(document, node, 4);
  if (!isRecord(schema) || depth > deepest) return [];
  // The schema itself comes after its parts, so in `describeBody` its own word on a field replaces
  // theirs.
  return [...[schema["allOf"], schema["oneOf"], schema["anyOf"]].flat().flatMap((part) => partsOf(document, part, depth + 1)), schema];
}

/** Some write "application/json; charset=utf-8", or that any kind will do. */
function jsonSchemaOf(holder: unknown): unknown {
  const kinds = Object.entries(nodeIn(holder, "content") ?? {});
  // After "json" only a semicolon or the end may follow, which keeps out
  // "application/json-patch+json".
  const [, json] = kinds.find(([kind]) => /^(?:application\/json|\*\/\*)\s*(?:;|$)/i.test(kind)) ?? [];
  return isRecord(json) ? json["schema"] : undefined;
}
