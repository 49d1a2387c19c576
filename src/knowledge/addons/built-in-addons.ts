/*
 * Builds the fixed table of services that can be described without asking any source, together
 * with the HTTP calls that each one offers. The entries hold plain data: every one goes through
 * addon, which adds the shared defaults and turns short call descriptions into full endpoints.
 * This runs once, while the module loads, and sends no request. The two shared constants must
 * therefore stand above the table, since a const can't be read before its line has run, whereas
 * addon may stand below it because function declarations are hoisted. A call's own values win over
 * the defaults, so an exception is written in the call itself.
 */
import type { AddonEndpoint, AddonSchema } from "./addon-types.ts";

/**
 * What an entry has to write down for one call. The id, method and path stay required although
 * Partial makes all fields optional, because in an intersection the required side wins. Base
 * address, authorization mode and the mutating flag may be left out, since addon fills them in. A
 * key that is present replaces its default even when its value is undefined, so leave a key out
 * rather than setting it to undefined. An id has to be unique only within its service:
 * list_accounts stands under both Cloudflare entries, and each of them needs it to find the
 * account_id for its other paths.
 */
type Call = Pick<AddonEndpoint, "id" | "method" | "pathTemplate"> & Partial<AddonEndpoint>;

/**
 * Query fields shared by the four Stripe lists; get_balance goes without them, as a balance is no
 * list. Stripe counts time in whole seconds while JavaScript's Date counts milliseconds, hence the
 * mark on created: the start of 2024 is 1704067200 there, but 1704067200000 from Date. The limit
 * is a plain count and has no mark. The annotation lets the compiler check the fields against the
 * endpoint type. Spreading copies only the reference, so all four endpoints hold the same array,
 * and a change to it in one place would show in all of them. It is spread last, so an id or path
 * added here would replace theirs.
 */
const stripeList: Partial<Call> = { fields: [{ name: "created", place: "query", isInSeconds: true }, { name: "limit", place: "query" }] };
/**
 * Both HighLevel calls need the same version header and the same authorization mode, so they
 * spread this object. The mode takes effect because addon writes "bearer" first and the call's own
 * values after it: list_contacts ends up with "account_bearer". A new call to this service needs
 * the spread too, or it would fall back to "bearer" and carry no version header. There is no
 * annotation here, and TypeScript doesn't look for surplus keys in a spread, so a misspelled key
 * would compile and simply have no effect. The headers object is shared by both endpoints and must
 * not be changed through one of them.
 */
const highLevelCall = { authHeaderMode: "account_bearer", headers: { version: "2021-07-28" } };

/** Services that the studio knows without having heard of them from elsewhere. */
export const builtInAddons: readonly AddonSchema[] = [
  addon({
    addon_id: "cloudflare_turnstile", name: "Cloudflare Turnstile", category: "security", domain: "cloudflare.com",
    aliases: ["turnstile", "challenges.cloudflare.com", "dash.cloudflare.com"],
    oauth_portal_url: "https://dash.cloudflare.com/?to=/:account/turnstile",
    description: "Widgets that tell visitors of a website from programs.",
  }, "https://api.cloudflare.com", [
    { id: "list_accounts", method: "GET", pathTemplate: "/client/v4/accounts" },
    { id: "list_widgets", method: "GET", pathTemplate: "/client/v4/accounts/{account_id}/challenges/widgets" },
    {
      id: "create_widget", method: "POST", pathTemplate: "/client/v4/accounts/{account_id}/challenges/widgets",
      bodySchema: { name: "string", domains: "array", mode: "string" }, responseSecretPaths: ["result.secret"],
    },
    {
      id: "get_widget", method: "GET", pathTemplate: "/client/v4/accounts/{account_id}/challenges/widgets/{sitekey}",
      responseSecretPaths: ["result.secret"],
    },
  ]),
  addon({
    addon_id: "cloudflare_dns", name: "Cloudflare DNS", category: "domains", domain: "cloudflare.com",
    aliases: ["dns record", "dns zone"], oauth_portal_url: "https://dash.cloudflare.com",
    description: "The records of the domains that Cloudflare serves, and the tunnels that lead to your own servers.",
  }, "https://api.cloudflare.com", [
    { id: "list_zones", method: "GET", pathTemplate: "/client/v4/zones" },
    { id: "list_dns_records", method: "GET", pathTemplate: "/client/v4/zones/{zone_id}/dns_records" },
    {
      id: "create_dns_record", method: "POST", pathTemplate: "/client/v4/zones/{zone_id}/dns_records",
      bodySchema: { type: "string", name: "string", content: "string", "ttl?": "number", "proxied?": "boolean" },
    },
    {
      id: "update_dns_record", method: "PATCH", pathTemplate: "/client/v4/zones/{zone_id}/dns_records/{record_id}",
      bodySchema: { "type?": "string", "name?": "string", "content?": "string", "ttl?": "number", "proxied?": "boolean" },
    },
    { id: "delete_dns_record", method: "DELETE", pathTemplate: "/client/v4/zones/{zone_id}/dns_records/{record_id}" },
    { id: "list_accounts", method: "GET", pathTemplate: "/client/v4/accounts" },
    { id: "list_tunnels", method: "GET", pathTemplate: "/client/v4/accounts/{account_id}/cfd_tunnel?is_deleted=false" },
    {
      id: "create_tunnel", method: "POST", pathTemplate: "/client/v4/accounts/{account_id}/cfd_tunnel",
      bodySchema: { name: "string", "config_src?": "cloudflare" }, responseSecretPaths: ["result.token", "result.credentials_file.TunnelSecret"],
    },
    {
      id: "set_tunnel_routes", method: "PUT", pathTemplate: "/client/v4/accounts/{account_id}/cfd_tunnel/{tunnel_id}/configurations",
      bodySchema: { config: "{ingress: [{hostname, service}, {service: http_status:404}]}" }, about: "These take the place of all routes that the tunnel has.",
    },
    { id: "delete_tunnel", method: "DELETE", pathTemplate: "/client/v4/accounts/{account_id}/cfd_tunnel/{tunnel_id}" },
  ]),
  addon({
    addon_id: "google_cloud_service_usage", name: "Google Cloud APIs & Keys", category: "cloud", domain: "console.cloud.google.com",
    aliases: ["serviceusage", "google cloud", "maps-backend.googleapis.com", "geocoding-backend.googleapis.com"],
    oauth_portal_url: "https://console.cloud.google.com/apis/dashboard",
    description: "Turns the services of a Google Cloud project on, and holds its API keys.",
  }, "https://serviceusage.googleapis.com", [
    { id: "list_services", method: "GET", pathTemplate: "/v1/projects/{project}/services" },
    { id: "enable_service", method: "POST", pathTemplate: "/v1/projects/{project}/services/{service}:enable" },
    {
      id: "batch_enable_services", method: "POST", pathTemplate: "/v1/projects/{project}/services:batchEnable",
      bodySchema: { serviceIds: "array" },
    },
    { id: "list_keys", method: "GET", baseUrl: "https://apikeys.googleapis.com", pathTemplate: "/v2/projects/{project}/locations/global/keys" },
    {
      id: "get_key_string", method: "GET", baseUrl: "https://apikeys.googleapis.com",
      pathTemplate: "/v2/projects/{project}/locations/global/keys/{name}/keyString", responseSecretPaths: ["keyString"],
    },
  ]),
  addon({
    addon_id: "github", name: "GitHub", category: "code", domain: "github.com",
    aliases: ["api.github.com"], oauth_portal_url: "https://github.com/settings/tokens",
    description: "Repositories with their issues and pull requests.",
  }, "https://api.github.com", [
    { id: "list_repositories", method: "GET", pathTemplate: "/user/repos?sort=pushed" },
    { id: "list_issues", method: "GET", pathTemplate: "/repos/{owner}/{repo}/issues" },
    { id: "list_pull_requests", method: "GET", pathTemplate: "/repos/{owner}/{repo}/pulls" },
    {
      id: "create_issue", method: "POST", pathTemplate: "/repos/{owner}/{repo}/issues",
      bodySchema: { title: "string", "body?": "string", "labels?": "array" },
    },
  ]),
  addon({
    addon_id: "stripe", name: "Stripe", category: "payments", domain: "stripe.com",
    aliases: ["dashboard.stripe.com"], oauth_portal_url: "https://dashboard.stripe.com/apikeys",
    description: "Customers, invoices and payments.",
  }, "https://api.stripe.com", [
    { id: "list_customers", method: "GET", pathTemplate: "/v1/customers", ...stripeList },
    { id: "list_invoices", method: "GET", pathTemplate: "/v1/invoices", ...stripeList },
    { id: "get_balance", method: "GET", pathTemplate: "/v1/balance" },
    { id: "list_payouts", method: "GET", pathTemplate: "/v1/payouts", ...stripeList },
    { id: "list_balance_transactions", method: "GET", pathTemplate: "/v1/balance_transactions", ...stripeList },
  ]),
  addon({
    addon_id: "scryfall", name: "Scryfall", category: "cards", domain: "scryfall.com", aliases: ["api.scryfall.com"], oauth_portal_url: "https://scryfall.com",
    description: "Prices and printings of Magic cards.",
  }, "https://api.scryfall.com", [
    { id: "find_card", method: "GET", pathTemplate: "/cards/named?fuzzy={query}", authHeaderMode: "none", description: "One card by its name, with its prices" },
    { id: "search_cards", method: "GET", pathTemplate: "/cards/search?q={query}", authHeaderMode: "none" },
  ]),
  addon({
    addon_id: "pokemon_tcg", name: "Pokémon TCG", category: "cards", domain: "pokemontcg.io", aliases: ["api.pokemontcg.io"], oauth_portal_url: "https://pokemontcg.io",
    description: "Prices and printings of Pokémon cards.",
  }, "https://api.pokemontcg.io", [
    { id: "find_cards", method: "GET", pathTemplate: "/v2/cards?pageSize=10&q=name:%22{query}%22", authHeaderMode: "x_api_key", authHeaderName: "X-Api-Key" },
    {
      id: "find_prices", method: "GET", pathTemplate: "/v2/cards?pageSize=250&select=set,tcgplayer&q=name:%22{query}%22", authHeaderMode: "x_api_key", authHeaderName: "X-Api-Key",
      description: "What each printing of a card costs",
    },
  ]),
  addon({
    addon_id: "open_meteo", name: "Open-Meteo", category: "weather", domain: "open-meteo.com", aliases: ["api.open-meteo.com"], oauth_portal_url: "https://open-meteo.com",
    description: "The weather at any place, now and for the next days.",
  }, "https://api.open-meteo.com", [
    {
      id: "forecast", method: "GET", authHeaderMode: "none",
      pathTemplate: "/v1/forecast?latitude={latitude}&longitude={longitude}&timezone=auto&current=temperature_2m,precipitation,wind_speed_10m,weather_code&daily=temperature_2m_max,temperature_2m_min,precipitation_sum,wind_gusts_10m_max",
    },
    { id: "find_place", method: "GET", baseUrl: "https://geocoding-api.open-meteo.com", pathTemplate: "/v1/search?count=3&name={query}", authHeaderMode: "none" },
  ]),
  addon({
    addon_id: "square", name: "Square", category: "payments", domain: "squareup.com", aliases: ["connect.squareup.com"], oauth_portal_url: "https://app.squareup.com",
    description: "Payments, orders and customers at your till.",
  }, "https://connect.squareup.com", [
    { id: "list_locations", method: "GET", pathTemplate: "/v2/locations" },
    { id: "get_order", method: "GET", pathTemplate: "/v2/orders/{order_id}" },
    { id: "search_orders", method: "POST", pathTemplate: "/v2/orders/search", bodySchema: { location_ids: "array", "limit?": "number" }, mutating: false },
    { id: "list_payments", method: "GET", pathTemplate: "/v2/payments" },
    { id: "list_customers", method: "GET", pathTemplate: "/v2/customers" },
    {
      id: "refund_payment", method: "POST", pathTemplate: "/v2/refunds",
      bodySchema: { payment_id: "string", amount_money: "{amount, currency}", "reason?": "string", idempotency_key: "string" },
    },
  ]),
  addon({
    addon_id: "hubspot", name: "HubSpot", category: "crm", domain: "hubspot.com", aliases: ["app.hubspot.com"], oauth_portal_url: "https://app.hubspot.com",
    description: "Contacts, companies and deals.",
  }, "https://api.hubapi.com", [
    { id: "list_contacts", method: "GET", pathTemplate: "/crm/v3/objects/contacts" },
    { id: "list_deals", method: "GET", pathTemplate: "/crm/v3/objects/deals" },
    { id: "list_companies", method: "GET", pathTemplate: "/crm/v3/objects/companies" },
    { id: "create_contact", method: "POST", pathTemplate: "/crm/v3/objects/contacts", bodySchema: { properties: "object" } },
  ]),
  addon({
    addon_id: "gohighlevel", name: "HighLevel", category: "crm", domain: "gohighlevel.com", aliases: ["app.gohighlevel.com", "leadconnectorhq.com"], oauth_portal_url: "https://app.gohighlevel.com",
    description: "Contacts and opportunities.",
  }, "https://services.leadconnectorhq.com", [
    { id: "list_contacts", method: "GET", pathTemplate: "/contacts/?locationId={account_sid}", ...highLevelCall },
    { id: "search_opportunities", method: "GET", pathTemplate: "/opportunities/search?location_id={account_sid}", ...highLevelCall },
  ]),
  addon({
    addon_id: "godaddy", name: "GoDaddy", category: "domains", domain: "godaddy.com", aliases: ["dcc.godaddy.com"], oauth_portal_url: "https://dcc.godaddy.com",
    description: "Your domains and their records.",
  }, "https://api.godaddy.com", [
    { id: "list_domains", method: "GET", pathTemplate: "/v1/domains", authHeaderMode: "sso_key" },
    { id: "list_domain_records", method: "GET", pathTemplate: "/v1/domains/{domain}/records", authHeaderMode: "sso_key" },
  ]),
  addon({
    addon_id: "twilio", name: "Twilio", category: "telephony", domain: "twilio.com", aliases: ["console.twilio.com"], oauth_portal_url: "https://console.twilio.com",
    description: "Text messages and calls of your numbers.",
  }, "https://api.twilio.com", [
    { id: "list_messages", method: "GET", pathTemplate: "/2010-04-01/Accounts/{account_sid}/Messages.json?PageSize=20", authHeaderMode: "basic" },
    { id: "list_calls", method: "GET", pathTemplate: "/2010-04-01/Accounts/{account_sid}/Calls.json?PageSize=20", authHeaderMode: "basic" },
  ]),
  addon({
    addon_id: "telnyx", name: "Telnyx", category: "telephony", domain: "telnyx.com", aliases: ["portal.telnyx.com"], oauth_portal_url: "https://portal.telnyx.com",
    description: "Text messages from your receptionist's number.",
  }, "https://api.telnyx.com", [
    { id: "list_phone_numbers", method: "GET", pathTemplate: "/v2/phone_numbers" },
    { id: "send_message", method: "POST", pathTemplate: "/v2/messages", bodySchema: { from: "string", to: "string", text: "string" } },
  ]),
  addon({
    addon_id: "jobber", name: "Jobber", category: "field_service", domain: "getjobber.com",
    aliases: ["getjobber"], oauth_portal_url: "https://secure.getjobber.com",
    description: "Clients, quotes, jobs and invoices of a service company.",
  }),
  addon({
    addon_id: "quickbooks", name: "QuickBooks Online", category: "accounting", domain: "qbo.intuit.com",
    aliases: ["quickbooks"], oauth_portal_url: "https://qbo.intuit.com",
    description: "The books of a small company.",
  }),
];

/**
 * Completes one entry of the table. Omit takes away the five fields that are set here, so an entry
 * that tries to give one of them doesn't compile. The base address and the calls may both be
 * missing, as for Jobber and QuickBooks: mapping an empty list gives an empty endpointsJson, and
 * the default address ends up in no endpoint. Such a service can still be found by its names and
 * domain, but has nothing to call. Whoever adds calls to it must pass the address as well, because
 * it comes before them. Addresses in the table end without a slash and paths begin with one; new
 * ones should keep to that.
 */
function addon(
  about: Omit<AddonSchema, "auth_mode" | "grok_subtitle" | "agent_tools_json" | "endpointsJson" | "item_kind">,
  baseUrl = "",
  calls: readonly Call[] = [],
): AddonSchema {
  // The order inside each endpoint matters: defaults first, the call last, so that whatever the
  // call states wins. For search_orders the default for a POST is mutating true, and its own false
  // then replaces it, since it only reads; refund_payment says nothing and stays true. In the same
  // way list_keys keeps its own host instead of the one for the whole service, and the Twilio
  // calls keep "basic" although the add-on itself says "bearer". With the spread in front, all
  // these exceptions would be lost. Records read by normalizeAddonSchema are treated more
  // strictly: there a POST counts as mutating whatever it claims.
  return {
    ...about, auth_mode: "bearer", grok_subtitle: about.description, agent_tools_json: [], item_kind: "addon",
    endpointsJson: calls.map((call) => ({ baseUrl, authHeaderMode: "bearer", mutating: call.method !== "GET", ...call })),
  };
}
