import type { AddonEndpoint, AddonSchema } from "./addon-types.ts";

type Call = Pick<AddonEndpoint, "id" | "method" | "pathTemplate"> & Partial<AddonEndpoint>;

/** Services that the studio knows without having heard of them from elsewhere. */
export const builtInAddons: readonly AddonSchema[] = [
  addon({
    addon_id: "cloudflare_turnstile", name: "Cloudflare Turnstile", category: "security", domain: "cloudflare.com",
    aliases: ["turnstile", "challenges.cloudflare.com", "dash.cloudflare.com"],
    oauth_portal_url: "https://dash.cloudflare.com/?to=/:account/turnstile",
    description: "Widgets that tell visitors of a website from programs.",
  }, "https://api.cloudflare.com", [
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
    description: "The records of the domains that Cloudflare serves.",
  }, "https://api.cloudflare.com", [
    { id: "list_zones", method: "GET", pathTemplate: "/client/v4/zones" },
    { id: "list_dns_records", method: "GET", pathTemplate: "/client/v4/zones/{zone_id}/dns_records" },
    {
      id: "create_dns_record", method: "POST", pathTemplate: "/client/v4/zones/{zone_id}/dns_records",
      bodySchema: { type: "string", name: "string", content: "string", "ttl?": "number", "proxied?": "boolean" },
    },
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
    { id: "list_customers", method: "GET", pathTemplate: "/v1/customers" },
    { id: "list_invoices", method: "GET", pathTemplate: "/v1/invoices" },
    { id: "get_balance", method: "GET", pathTemplate: "/v1/balance" },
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

function addon(
  about: Omit<AddonSchema, "auth_mode" | "grok_subtitle" | "agent_tools_json" | "endpointsJson" | "item_kind">,
  baseUrl = "",
  calls: readonly Call[] = [],
): AddonSchema {
  return {
    ...about, auth_mode: "bearer", grok_subtitle: about.description, agent_tools_json: [], item_kind: "addon",
    endpointsJson: calls.map((call) => ({ baseUrl, authHeaderMode: "bearer", mutating: call.method !== "GET", ...call })),
  };
}
