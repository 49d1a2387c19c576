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
  let [depth, heads, fields] = [0, "", ""];
  for (const sign of document.replace(/"""[^]*?"""|"(?:\\.|[^"\\])*"|#.*/g, " ")) {
    if (sign === "{" || sign === "(") depth++;
    if (depth === 0) heads += sign;
    if (depth === 1) fields += sign;
    if (sign === "}" || sign === ")") depth--;
    if (sign === "}" && depth === 0) heads += ";";
  }
  const [end = "", ...definitions] = heads.split(";").reverse();
  const areQueries = definitions.length > 0 && definitions.every((head) => /^\s*(?:query\b|fragment\s+\w+\s+on\b|$)/.test(head));
  return areQueries && end.trim() === "" && depth === 0 && !soundsLikeDeed(`http://page/${encodeURIComponent(`${heads} ${fields}`)}`);
}
