import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { isRecord } from "#common/is-record.ts";
import type { SentRequest } from "../request-likeness.ts";
import { tellingHeaders } from "../telling-headers.ts";

const queryParts = new Set(["query", "variables", "operationName", "extensions"]);

/** Whether a request asks in GraphQL: there, whatever changes something is called a mutation. Like an address, a query may still sound like a deed. */
export function isGraphQuery({ url, body, headers }: Omit<SentRequest, "method">): boolean {
  if (!/^\s*[[{]/.test(body) || !body.includes('"query"')) return false;
  // Servers take what the address or a header says before the content.
  const asksElsewhere = [...(URL.parse(url)?.searchParams.keys() ?? [])].some((name) => queryParts.has(name)) || /^[^:]*method/m.test(tellingHeaders(headers));
  if (asksElsewhere) return false;
  try {
    const content: unknown = JSON.parse(body);
    const questions = Array.isArray(content) ? content : [content];
    return questions.every((part) => isRecord(part) && Object.keys(part).every((name) => queryParts.has(name)) && typeof part["query"] === "string" && onlyAsks(part["query"]));
  } catch {
    return false;
  }
}

function onlyAsks(document: string): boolean {
  let [depth, head, fields] = [0, "", ""];
  const definitions: Definition[] = [];
  for (const sign of document.replace(/"""[^]*?"""|"(?:\\.|[^"\\])*"|#.*/g, " ")) {
    if (sign === "{" || sign === "(") depth++;
    if (depth === 0) head += sign;
    if (depth === 1) fields += sign;
    if (sign === "}" || sign === ")") depth--;
    if (sign !== "}" || depth > 0) continue;
    definitions.push({ head, fields });
    [head, fields] = ["", ""];
  }
  const areQueries = definitions.length > 0 && definitions.every((definition) => /^\s*(?:query\b|fragment\s+\w+\s+on\b|$)/.test(definition.head));
  return areQueries && head.trim() === "" && depth === 0 && !soundsLikeDeed(`http://page/${encodeURIComponent(askedOfServer(definitions))}`);
}

interface Definition {
  head: string;
  /** The outermost ones. */
  fields: string;
}

/** What the server itself is asked for. The records that it answers with have fields of their own, such as "outOfStockThreshold". */
function askedOfServer(definitions: readonly Definition[]): string {
  const isFragment = ({ head }: Definition) => /^\s*fragment\b/.test(head);
  const asked = definitions.filter((definition) => !isFragment(definition));
  // Also by way of a fragment, which may hold others.
  for (const { fields } of asked) {
    const named = new Set([...fields.matchAll(/\.\.\.\s*(\w+)/g)].map(([, name]) => name));
    asked.push(...definitions.filter((other) => !asked.includes(other) && named.has(/^\s*fragment\s+(\w+)/.exec(other.head)?.[1])));
  }
  return asked.map(({ head, fields }) => `${head} ${fields}`).join(" ");
}
