/*
 * Chooses which outside service, and which of its calls, fits what an agent asks for in words.
 * `pickAddonForIntent` takes a sure match first and otherwise scores the services that have calls;
 * `pickAddonEndpoint` does the same among the calls of one service. In both, equal scores go to
 * whichever stands first, so the order of the lists matters.
 */
import { saysWord } from "#common/text/word-forms.ts";
import { isSameSiteDomain } from "../sites/same-site.ts";
import { isExecutable, listAddonSchemas } from "./addon-registry.ts";
import type { AddonEndpoint, AddonSchema } from "./addon-types.ts";
import { extractHiveLookupDomains } from "./lookup-domains.ts";

const aboutTurnstile = /turnstile|widget|challenges\/widgets|site ?key|secret ?key/;
const aboutGoogleServices = /serviceusage|\benable\b[^]*\bapis?\b|maps-backend|geocoding-backend|batch_enable|list_services|enable_service/;

/** The service whose interface does what is asked. Null sends the agent to the website. */
export function pickAddonForIntent(apiIntent: string, context: string): AddonSchema | null {
  const intent = apiIntent.trim().toLowerCase();
  const text = `${intent} ${context.toLowerCase()}`.trim();
  const candidates = listAddonSchemas().filter(isExecutable);
  if (!text) return null;
  const named = (id: string) => candidates.find((schema) => schema.addon_id === id);
  const isCloudflare = intent === "cloudflare_api" || text.includes("cloudflare");
  // An exact id wins over the patterns. If the service that a pattern points to has no calls,
  // `named` finds nothing and the scores below decide.
  const certain = named(intent)
    ?? (isCloudflare && aboutTurnstile.test(text) ? named("cloudflare_turnstile") : undefined)
    ?? (aboutGoogleServices.test(text) ? named("google_cloud_service_usage") : undefined);
  if (certain) return certain;

  const domains = extractHiveLookupDomains(intent, context);
  const scores = candidates.map(({ domain, aliases, endpointsJson }) => {
    const isOnSite = domain !== "" && domains.some((asked) => asked === domain || isSameSiteDomain(asked, domain));
    const heard = aliases.filter((alias) => alias.length >= 4 && saysWord(text, alias)).length;
    const hasCall = endpointsJson.some(({ id }) => text.includes(id.toLowerCase()));
    // A call's id in the text outweighs the website, and two aliases outweigh either: 12 against
    // 10 and 8. "list_issues" alone gives its service 10.
    return (isOnSite ? 8 : 0) + 6 * heard + (hasCall ? 10 : 0);
  });
  // The 0 also covers an empty list, for which `Math.max` would give -Infinity.
  const best = Math.max(0, ...scores);
  return best > 0 ? (candidates[scores.indexOf(best)] ?? null) : null;
}

type Fits = (endpoint: AddonEndpoint) => boolean;

const hasInId = (...words: string[]): Fits => ({ id }) => words.some((word) => id.toLowerCase().includes(word));
const revealsKey = hasInId("get_key_string");

/** "List addresses" adds nothing, and a widget is no "get": so these look for words. */
const wishes: readonly [RegExp, Fits][] = [
  [/\b(?:creat|new\b|add\b)/, (endpoint) => hasInId("create")(endpoint) || endpoint.method === "POST"],
  [/\benabl/, hasInId("enable")],
  [/\blist/, hasInId("list")],
  [/keystring|secret|\bget\b/, hasInId("get_key_string", "get")],
];

/** The call of a service that does what is asked. */
export function pickAddonEndpoint({ endpointsJson }: AddonSchema, actionText: string): AddonEndpoint | null {
  const [first = null] = endpointsJson;
  const action = actionText.trim().toLowerCase();
  // Without a wish, a call that only reads is taken, but none that reveals a key unless it stands
  // first and no other GET is left.
  if (!action) return endpointsJson.find((endpoint) => endpoint.method === "GET" && !revealsKey(endpoint)) ?? first;
  const named = endpointsJson.find(({ id }) => id.toLowerCase() === action);
  if (named) return named;
  const words = wordsOf(actionText);
  // Only the first wish that matches counts, so "create a list" is about creating.
  const [, fits] = wishes.find(([wish]) => wish.test(words)) ?? [];
  const isNear: Fits = ({ id }) => action.includes(id.toLowerCase()) || id.toLowerCase().includes(action);
  // "List the invoices" isn't for "list_customers", though that may stand first.
  const pointsOf = (endpoint: AddonEndpoint) => {
    // The id's first word is left out, being the verb that `fits` judges. For "Create an invoice",
    // `create_invoice` gets 2 + 1 = 3 and `list_invoices` only 2.
    const [, ...about] = wordsOf(endpoint.id).split(" ");
    return 2 * about.filter((word) => saysWord(words, word)).length + Number((fits ?? isNear)(endpoint));
  };
  return endpointsJson.toSorted((one, other) => pointsOf(other) - pointsOf(one))[0] ?? null;
}

/** "createInvoice" is "create invoice". */
function wordsOf(name: string): string {
  // The split needs the capitals, so it comes before the lower case.
  return name.replace(/([a-z])([A-Z])/g, "$1 $2").replace(/[_.-]/g, " ").toLowerCase();
}
