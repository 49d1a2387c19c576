import { randomUUID } from "node:crypto";
import type { SchemaApiRequest } from "#common/operations/connector-operations.ts";

type Endpoint = SchemaApiRequest["schema"]["endpointsJson"][number];

export interface ServiceRequest {
  address: URL;
  method: string;
  headers: Record<string, string>;
  body: string;
  /** Though it isn't a GET. */
  onlyReads?: boolean;
}

export class IncompleteKey extends Error {}

/** The request that a call of a service makes, with its key where the service wants it. Throws what is missing or wrong. */
export function serviceRequest(endpoint: Endpoint, { pathParams, queryParams = {}, payload }: SchemaApiRequest, key: string): ServiceRequest {
  const used = new Set<string>();
  const path = endpoint.pathTemplate.replace(/\{([^{}]+)\}/g, (_, name: string) => {
    const given = [...Object.entries(pathParams), ...Object.entries(payload)].find(([written]) => plainName(written) === plainName(name));
    const value = textOf(given?.[1] ?? (name === "account_sid" ? accountIn(key) : "")).trim();
    if (!value) throw new Error(`"${endpoint.id}" needs "${name}".`);
    // Browsers and servers read these as steps through the path, also when they are encoded.
    if (value === "." || value === "..") throw new Error(`"${value}" is no "${name}".`);
    if (given) used.add(given[0]);
    return encodeURIComponent(value);
  });
  const address = new URL(endpoint.baseUrl + path);
  // The key was saved for the base address, and a path can name another one: "https://api.test" and "@thief.test".
  if (address.protocol !== "https:" || address.origin !== new URL(endpoint.baseUrl).origin) throw new Error(`"${endpoint.id}" leads elsewhere. Nothing was sent.`);
  const { pathParams: _path, queryParams: _query, ...given } = payload;
  const rest = Object.entries(given).filter(([name, value]) => !used.has(name) && value !== undefined && value !== null && value !== "");
  const isRead = endpoint.method === "GET";
  const inQuery = rest.filter(([name]) => isRead || endpoint.fields?.some((field) => field.place === "query" && field.name === name));
  for (const [name, value] of [...Object.entries(queryParams), ...inQuery]) writeInQuery(address.searchParams, name, value, endpoint.fields);
  const headers: Record<string, string> = { accept: "application/json", "user-agent": "studio", ...endpoint.headers };
  if (!isRead) headers["content-type"] = "application/json";
  addKey({ address, headers }, endpoint, key);
  // Services take a call with the same name only once. Models make up names that were used before.
  const once = typeof endpoint.bodySchema === "object" && endpoint.bodySchema !== null && "idempotency_key" in endpoint.bodySchema && { idempotency_key: randomUUID() };
  return { address, method: endpoint.method, headers, body: isRead ? "" : JSON.stringify({ ...Object.fromEntries(rest.filter((one) => !inQuery.includes(one))), ...once }) };
}

/** "Since December" is "created[gte]=…" for Stripe. A list has commas, but by an API document's usual rule its name stands before each of its values. */
function writeInQuery(query: URLSearchParams, name: string, value: unknown, fields: Endpoint["fields"]): void {
  query.delete(name);
  if (Array.isArray(value) && fields) value.forEach((item) => query.append(name, textOf(item)));
  else if (Array.isArray(value)) query.set(name, value.map(textOf).join(","));
  else if (typeof value === "object" && value !== null) Object.entries(value).forEach(([part, inner]) => writeInQuery(query, `${name}[${part}]`, inner, fields));
  else {
    const [field, part = ""] = name.split(/[[\]]/);
    const isTime = fields?.some((known) => known.name === field && known.isInSeconds);
    query.set(name, isTime ? secondsAt(textOf(value), part) : textOf(value));
  }
}

/** Models count them wrong, so they may write "2026-01-31": the first second of that day here, or its last one for "until" and "after". */
function secondsAt(time: string, part: string): string {
  const isDay = /^\d{4}-\d\d-\d\d$/.test(time);
  const moment = new Date(isDay ? `${time}T${part === "lte" || part === "gt" ? "23:59:59" : "00:00:00"}` : time);
  return /^\d{4}-/.test(time) && !Number.isNaN(moment.getTime()) ? String(Math.floor(moment.getTime() / 1000)) : time;
}

/** Of "account:token". A key alone never gets into an address, where servers keep it. */
function accountIn(key: string): string {
  const end = key.indexOf(":");
  if (key && end < 1) throw new IncompleteKey("This key needs the account before it, with a colon between: ACCOUNT:KEY. Nothing was sent.");
  return key.slice(0, Math.max(0, end));
}

/** Models write "orderId" for "order_id". */
function plainName(name: string): string {
  return name.toLowerCase().replaceAll("_", "");
}

function addKey({ address, headers }: Pick<ServiceRequest, "address" | "headers">, { authHeaderMode, authHeaderName }: Endpoint, key: string): void {
  if (!key) return;
  if (authHeaderMode === "query_key") address.searchParams.set(authHeaderName ?? "api_key", key);
  else if (authHeaderMode === "x_api_key") headers[(authHeaderName ?? "x-api-key").toLowerCase()] = key;
  // "name:secret", or a secret alone.
  else if (authHeaderMode === "basic") headers["authorization"] = `Basic ${Buffer.from(key.includes(":") ? key : `${key}:`).toString("base64")}`;
  else if (authHeaderMode === "sso_key") headers["authorization"] = `sso-key ${key}`;
  // "account:token", where the account stands in the path.
  else if (authHeaderMode === "account_bearer") headers["authorization"] = `Bearer ${key.slice(key.indexOf(":") + 1)}`;
  else if (authHeaderMode !== "none") headers["authorization"] = /^\w+ \S/.test(key) ? key : `Bearer ${key}`;
}

function textOf(value: unknown): string {
  return typeof value === "object" && value !== null ? JSON.stringify(value) : String(value ?? "");
}
