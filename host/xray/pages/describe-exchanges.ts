import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import type { ApiExchange } from "#common/operations/xray-operations.ts";
import type { PageAnswer } from "../../views/page-answers.ts";
import { describeFields } from "./describe-fields.ts";
import { generalPath } from "./general-path.ts";

/** What the page and its back end say to each other: one of each kind, without any value. */
export function describeExchanges(answers: readonly PageAnswer[], pageUrl: string): ApiExchange[] {
  const exchanges = new Map<string, ApiExchange>();
  for (const answer of answers) {
    const exchange = describeExchange(answer, pageUrl);
    const key = exchange && `${exchange.method} ${exchange.pathPattern} ${exchange.statusCode}`;
    // The browser may have kept the text of another one.
    if (key && !exchanges.get(key)?.responseFields) exchanges.set(key, exchange);
  }
  return [...exchanges.values()];
}

function describeExchange({ method, url, postData, status, body }: PageAnswer, pageUrl: string): ApiExchange | null {
  const { host, pathname, searchParams } = new URL(url);
  const path = generalPath(pathname);
  const responseFields = describeFields(parseData(body));
  const hasAnswer = Object.keys(responseFields).length > 0;
  // Others than its own servers belong to its back end only when they answer with data: most of them count visitors.
  if (!hasAnswer && extractRegistrableDomain(url) !== extractRegistrableDomain(pageUrl)) return null;
  const requestFields = { ...describeFields(Object.fromEntries(searchParams)), ...describeFields(parseData(postData)) };
  return {
    method, pathPattern: host === new URL(pageUrl).host ? path : host + path, statusCode: status,
    ...(Object.keys(requestFields).length > 0 && { requestFields }), ...(hasAnswer && { responseFields }),
  };
}

/** Undefined for texts, pictures and the like. */
function parseData(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return /^[\w.%[\]-]+=[^\n]*$/.test(text) ? Object.fromEntries(new URLSearchParams(text)) : undefined;
  }
}
