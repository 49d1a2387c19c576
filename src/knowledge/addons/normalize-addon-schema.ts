/*
 * Turns a record of unknown shape into an AddonRecord, or null. Reading is lenient from the inside
 * out: a bad optional field is dropped, a bad list item is left out, and only an unusable addon_id
 * rejects the whole record. The small schemas build up to recordSchema, which normalizeAddonSchema
 * runs without throwing.
 */
import { z } from "zod";
import { parseWebAddress, siteNamed } from "#common/net/address.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { withoutUndefined } from "#common/without-undefined.ts";
import type { AddonEndpoint, AddonSchema } from "./addon-types.ts";

/** What a source tells of a service. What it leaves out, another may have told. */
export type AddonRecord = Partial<AddonSchema> & Pick<AddonSchema, "addon_id">;

/**
 * Text that is too long is cut, not refused, and the limit counts what is left after joining
 * lines.
 */
const line = (longest: number) => z.string().transform((text) => firstCharacters(oneLine(text), longest));
const id = line(80).pipe(z.string().min(1));
/**
 * Makes a field optional and turns a failure into undefined, so that one wrong value doesn't cost
 * the record around it.
 */
const given = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined);

const fieldSchema = z.object({ name: line(80), place: z.literal(["path", "query", "body"]), about: given(line(200)), isInSeconds: given(z.boolean()) }).transform((field) => withoutUndefined(field));

const method = z.string().toUpperCase().pipe(z.literal(["GET", "POST", "PUT", "PATCH", "DELETE"]));

/**
 * Id, method, address and path have no fallback: without one of them the call is dropped. A POST
 * that claims mutating false still comes out true, while a GET is mutating only if it says so.
 */
const endpointSchema = z.object({
  id,
  method,
  baseUrl: z.string().refine((address) => parseWebAddress(address) !== null).transform((address) => address.trim().replace(/\/+$/, "")),
  // Without the slash, the path could go on with the name of the host.
  pathTemplate: line(400).transform((path) => (path.startsWith("/") ? path : `/${path}`)),
  authHeaderMode: z.string().catch("bearer"),
  authHeaderName: given(z.string()),
  bodySchema: given(z.unknown()),
  responseSecretPaths: given(z.array(z.string())),
  description: given(line(300)),
  about: given(line(1600)),
  fields: given(listOf(fieldSchema)),
  takesOthers: given(z.boolean()),
  mutating: given(z.boolean()),
}).transform((endpoint): AddonEndpoint => ({ ...endpoint, mutating: endpoint.mutating === true || endpoint.method !== "GET" }));

const otherCallSchema = z.object({ method, pathTemplate: line(400), about: given(line(400)) }).transform((call) => withoutUndefined(call));

const toolSchema = z.union([
  z.string(), z.object({ toolName: given(z.string()), name: given(z.string()), description: given(line(300)) }),
]);

const recordSchema = z.object({
  addon_id: z.string().trim().toLowerCase().pipe(id),
  name: given(line(80)),
  category: given(line(80)),
  domain: given(z.string().transform(siteNamed)),
  aliases: given(listOf(line(120))),
  auth_mode: given(z.string()),
  oauth_portal_url: given(z.string()),
  grok_subtitle: given(line(200)),
  description: given(line(600)),
  agent_tools_json: given(listOf(toolSchema)),
  endpointsJson: given(listOf(endpointSchema)),
  otherCalls: given(listOf(otherCallSchema)),
});

/** A record from any source, without what isn't there or can't be read. Null when it names no add-on. */
export function normalizeAddonSchema(record: unknown): AddonRecord | null {
  const read = recordSchema.safeParse(record);
  return read.success ? withoutUndefined(read.data) : null;
}

/** Those that can be read. */
function listOf<Item>(schema: z.ZodType<Item>) {
  // Items are read one by one: of three calls with one broken, two remain. A value that is no
  // array fails here, and given makes it undefined.
  return z.array(z.unknown()).transform((items) => items.flatMap((item) => {
    const read = schema.safeParse(item);
    return read.success ? [read.data] : [];
  }));
}
