// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import { projectHub } from "#projects/hub/project-hub.ts";
import { setConnected } from "../catalogue/connections.ts";
import { activeWorkspaceId } from "../official-api/workspace.ts";
import { chooseApiFirstOrBrowser } from "./api-first.ts";
import { connectedAppsFor } from "./connected-apps-for.ts";
import { asServiceCall } from "./service-of-tool.ts";

/**
 * Connects in the active workspace, the one that the prompt block asks about.
 */
const connect = (id: string) => setConnected({ id }, true, activeWorkspaceId());
// The cases rely on this: the second one about Stripe expects that Stripe isn't connected.
beforeEach(() => localStorage.clear());

// The columns are the request, the apps connected for it, what the text has to contain and what it
// mustn't. The weather service appears without being connected, because the request names its
// topic. For Xero, the line break right after "website" shows that no address was told.
it.each<[string, string[], string[], string[]]>([
  ["Book a table", [], [], ["ACTIVE CONNECTED APPS"]],
  ["Will the weather hold?", [], ["open_meteo", "forecast(latitude, longitude)"], ["square"]],
  ["Book a table", ["square"], ["refund_payment(payment_id, amount_money, reason?) changes", "AllowedScopes=[read, change]"], ["BLUEPRINT", "scryfall"]],
  ["List my Stripe customers", ["stripe"], ['before you open its website, such as {"tool":"call_official_api","provider":"stripe","action":"list_'], []],
  ["List my Stripe customers", [], [], ["before you open its website"]],
  ["Send my Xero invoices", ["xero"], ["only on its website\n", "Find its website"], ["google.com/search"]],
  ["Export my Jobber clients", ["jobber"], ["only on its website: https://secure.getjobber.com", "CRITICAL JOBBER EXPORT RULE", "jobber_full_account_backup"], []],
  ["Check my Stripe payouts", ["stripe"], ['{"tool":"stripe_export_payout_reconciliation","query":"2026-01-01 to 2026-03-31"}'], ["godaddy_sync"]],
])("tells of what may help: %s with %j", (request, connected, told, untold) => {
  connected.forEach(connect);
  // With an empty address, only the words of the request can tell which app is meant.
  const text = connectedAppsFor(request, "");
  for (const part of told) expect(text).toContain(part);
  for (const part of untold) expect(text).not.toContain(part);
});

it("takes a tool of that list for the call that it stands for", () => {
  // "query" isn't taken for the name of an action: the provider is set and the question goes
  // along.
  expect(asServiceCall({ tool: "stripe_query", query: "Who owes me?" })).toEqual({ tool: "call_official_api", provider: "stripe", query: "Who owes me?" });
  expect(asServiceCall({ tool: "square_get_order", payload: { order_id: 7 } })).toEqual({ tool: "call_official_api", provider: "square", action: "get_order", payload: { order_id: 7 } });
  expect(asServiceCall({ tool: "square.get_order" })).toEqual({ tool: "call_official_api", provider: "square", action: "get_order" });
  expect(asServiceCall({ tool: "Square", action: "get_order" })).toEqual({ tool: "call_official_api", provider: "square", action: "get_order" });
  // A bare call name tells no provider, so it comes back unchanged. The same call finds Square
  // once that is connected, two lines on.
  expect(asServiceCall({ tool: "getOrder" })).toEqual({ tool: "getOrder" });
  connect("square");
  expect(asServiceCall({ tool: "getOrder" })).toEqual({ tool: "call_official_api", provider: "square", action: "getOrder" });
  // Square is still connected here, but it isn't handed a call that it doesn't have.
  expect(asServiceCall({ tool: "unheard_of" })).toEqual({ tool: "unheard_of" });
  // The provider's id differs from the start of the tool's name, and the action that was given is
  // kept.
  expect(asServiceCall({ tool: "cloudflare_manage_dns_and_tunnel", action: "list_zones" })).toEqual({ tool: "call_official_api", provider: "cloudflare_dns", action: "list_zones" });
  const plugin = (parameters: object) => asServiceCall({ tool: "execute_plugin_tool", ...parameters });
  // Without any name, the call becomes the Jobber backup.
  expect(plugin({})).toEqual({ tool: "jobber_full_account_backup" });
  // For a plugin's tool the arguments move up beside its name; for a call to a service, as in the
  // next case, they become the payload.
  expect(plugin({ pluginId: "jobber", toolName: "jobber_full_account_backup", args: { query: "2025" } })).toEqual({ tool: "jobber_full_account_backup", query: "2025" });
  expect(plugin({ siteName: "stripe", command: "stripe_list_invoices", args: { limit: 5 } })).toEqual({ tool: "call_official_api", provider: "stripe", action: "list_invoices", payload: { limit: 5 } });
  // A tool that names itself is treated as if it named none, and isn't passed on under its own
  // name.
  expect(plugin({ toolName: "execute_plugin_tool" })).toEqual({ tool: "jobber_full_account_backup" });
});

// "add" asks for "create", which create_hook contains. "turn on" asks for "enable", which neither
// id contains, so the first endpoint is taken. The patterns also match within words: "address"
// contains "add" and leads to create_hook.
it.each([
  ["add a new webhook", "create_hook"],
  ["turn on the webhook", "list_hooks"],
  ["what is my address", "create_hook"],
])('"%s" calls %s', (userPrompt, endpoint) => {
  // list_hooks comes first, so falling back to the first endpoint can be told from finding
  // create_hook.
  const executableEndpoints = [{ id: "list_hooks" }, { id: "create_hook" }];
  const facts = { executableAddonId: "hooks", executableEndpoints, userPrompt, currentUrl: "" };
  expect(chooseApiFirstOrBrowser({ ...facts, hasVaultCredential: true }).preferredAction).toBe(endpoint);
  // The same request without a credential goes to the browser, whatever endpoint would have
  // fitted.
  expect(chooseApiFirstOrBrowser({ ...facts, hasVaultCredential: false }).mode).toBe("browser_fallback");
});

it("tells where an app is connected that isn't here", async () => {
  const made = await projectHub.createNewProject({ name: "Tea" });
  setConnected({ id: "stripe" }, true, made.ok ? made.project.id : "");
  // The new project becomes the active one, so Stripe is now connected only in the project before
  // it.
  await projectHub.createNewProject({ name: "Oak" });
  expect(connectedAppsFor("List my Stripe customers", "")).toContain("is connected only for Tea, and not here");
});
