import { contentsOf } from "#common/net/request-contents.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";

type Sent = Pick<HeldRequest, "url" | "body">;

/** One thing that a request says: "product.price", "12". */
export interface Part {
  name: string;
  value: string;
}

/** What a request says of itself, taken apart from what it tells. */
export interface RequestParts {
  path: string;
  /** What a GraphQL document does: all of them go to one path. "" for any other request. */
  operations: string;
  parts: readonly Part[];
}

export function partsOf({ url, body }: Sent): RequestParts {
  const { pathname = "", searchParams = new URLSearchParams() } = URL.parse(url) ?? {};
  const content = contentsOf(body);
  const operations = operationsIn(content);
  const told = operations === "" ? content : (content as { variables?: unknown }).variables;
  const parts = [...[...searchParams].map(([name, value]) => ({ name, value })), ...partsIn(told ?? "", "")];
  return { path: decoded(pathname), operations, parts: parts.filter(({ value }) => value !== "") };
}

/** What an address names by a number or a code: "/orders/7/ship". */
export function recordsIn(path: string): string[] {
  return path.split("/").filter((part) => /\d/.test(part) && !/^v\d+$/.test(part));
}

/** What the GraphQL document of a request does, if all its values stand beside it; "" for any other content. */
function operationsIn(content: unknown): string {
  const { query = "" } = (content ?? {}) as { query?: unknown };
  if (typeof query !== "string" || !/^\s*(?:query|mutation|subscription|fragment)\b/.test(query)) return "";
  const holdsValues = /["#=]|\((?!\s*\$)[^()]*:\s*[^$\s]/.test(query);
  return holdsValues ? "" : outerFieldsOf(query);
}

/** Without what it wants to be told in answer: those are the innermost parts. */
function outerFieldsOf(document: string): string {
  let rest = document.replace(/\([^()]*\)/g, " ");
  for (let before = ""; before !== rest; ) {
    before = rest;
    rest = rest.replace(/(\{[^{}]*)\{[^{}]*\}/g, "$1 ");
  }
  return rest.replace(/\bfragment\b[^{}]*\{[^{}]*\}|\b(?:query|mutation|subscription)\b|[{}]/g, " ").replace(/\s+/g, " ").trim();
}

function partsIn(value: unknown, name: string): Part[] {
  if (Array.isArray(value)) return value.flatMap((inner) => partsIn(inner, name));
  if (typeof value === "object" && value !== null) return Object.entries(value).flatMap(([inner, part]) => partsIn(part, name ? `${name}.${inner}` : inner));
  return [{ name, value: value === null ? "" : String(value) }];
}

/** The words of names, also of those that are written as one: "unitPrice". */
export function wordsOfName(name: string): string[] {
  return wordsIn(name.replace(/(?<=[\p{Ll}\d])(?=\p{Lu})/gu, " "));
}

/** A text without all that each page writes in its own way. */
export function lettersAndDigits(text: string): string {
  return text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "");
}
