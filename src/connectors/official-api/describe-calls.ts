import { shorten } from "#common/text/shorten.ts";
import type { AddonEndpoint, AddonField, AddonSchema } from "#knowledge/addons/addon-types.ts";

/** Of all calls of a service. */
const longestDescribed = 2500;
const longestAbout = 100;
const mostInQuery = 6;
const exampleTime = '{"gte":"2026-01-01","lte":"2026-01-31"}';

/** The calls of a service for the model, each with what it takes, so that nobody has to guess; where there is room, also what that means. */
export function describeCalls({ endpointsJson }: Pick<AddonSchema, "endpointsJson">, isTold = ({ mutating }: AddonEndpoint) => mutating): string {
  const described = endpointsJson.map((endpoint) => describeCall(endpoint, isTold(endpoint))).join("; ");
  return described.length <= longestDescribed ? described : endpointsJson.map((endpoint) => describeCall(endpoint, false)).join("; ");
}

function describeCall({ id, pathTemplate, bodySchema, fields = [], about, mutating }: AddonEndpoint, withMeaning: boolean): string {
  const inPath = [...pathTemplate.matchAll(/\{([^{}]+)\}/g)].flatMap(([, name = ""]) => (name === "account_sid" ? [] : [name]));
  const inBody = typeof bodySchema === "object" && bodySchema !== null ? Object.keys(bodySchema).filter((name) => name !== "idempotency_key") : [];
  const inQuery = fields.flatMap(({ name, place, isInSeconds }) => (place === "query" && !inPath.includes(name) ? [isInSeconds ? `${name}: ${exampleTime}` : name] : [])).slice(0, mostInQuery);
  const meaningOf = (name: string) => fields.find((field) => field.name === name)?.about;
  const taken = [...inPath, ...inQuery, ...inBody].map((name) => (withMeaning && meaningOf(name) ? `${name}: ${shorten(meaningOf(name) ?? "", longestAbout)}` : name));
  return `${id}${taken.length > 0 ? `(${taken.join(", ")})` : ""}${mutating ? " changes" : ""}${withMeaning && about ? ` (${shorten(about, longestAbout)})` : ""}`;
}

/** What the service's own document says of a call, for whoever judges it: a field that is left out can mean "all". */
export function describeMeaning({ description, about, fields = [] }: AddonEndpoint, given: readonly string[]): string {
  const isGiven = ({ name }: AddonField) => given.includes(name.replace(/\..*$/, ""));
  const tell = (field: AddonField) => (field.about ? [`${field.name}${isGiven(field) ? "" : " (not given)"}: ${field.about}`] : []);
  const others = fields.filter((field) => !field.about && !isGiven(field)).map(({ name }) => name);
  return [[description, about].filter(Boolean).join(". "), ...fields.flatMap(tell), others.length > 0 && `It also takes, and isn't given: ${others.join(", ")}`].filter(Boolean).join("\n");
}
