/*
 * Builds the text that tells the model how to work with one connected app: where its website is,
 * which action blocks it can emit, and which export tool the app has. The results are plain
 * strings; nothing here runs an action or checks a connection. buildPluginBlueprintPrompt takes
 * the address from websiteOf and the export line from exportsOf, while offerExport words a single
 * sentence for an app that has no key yet.
 */
import { factsOfTool } from "#common/tools/all-tools.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AppConnector } from "../catalogue/connector-types.ts";
import { jobberBackup, pluginToolOf } from "../exports/plugin-tools.ts";

const jobberPortal = "https://secure.getjobber.com";
/**
 * The model gets each call in the form it should write itself: action({ tool: "navigate", url })
 * gives a vyra_action block around {"tool":"navigate","url":"..."}. Keys with an undefined value
 * drop out of the JSON.
 */
const action = (parameters: object) => `<vyra_action>${JSON.stringify(parameters)}</vyra_action>`;

/** How the model works with one connected app in the docked browser. */
export function buildPluginBlueprintPrompt(connector: AppConnector): string {
  const { id, name, icon, shortDescription, defaultTools, officialProviderId } = connector;
  const portal = websiteOf(connector);
  // Jobber returns here with fixed steps, so a change to the general lines below doesn't reach it.
  if (id === "jobber") {
    return [
      `🔌 MATCHED PLUGIN BLUEPRINT: ${icon} ${name} (Portal: ${jobberPortal})`,
      "- CRITICAL JOBBER EXPORT RULE: Jobber does NOT have an export button inside Settings (/accounts/edit or /settings/export). NEVER click the Gear/Settings icon for exports!",
      `- Step 1 (Clients Export): Navigate to ${jobberPortal}/clients -> click "More Actions" -> click "Export Clients" -> click "Export", and save visible Client rows via db_upsert_record (collection: "jobber_clients").`,
      `- Step 2 (Jobs, Quotes & Invoices): Navigate to ${jobberPortal}/work_orders (Jobs), ${jobberPortal}/quotes (Quotes), ${jobberPortal}/invoices (Invoices), or ${jobberPortal}/reports (Reports -> Export to CSV) and save rows via db_upsert_record.`,
      `- Step 3 (Full Account Backup Archive): Run ${action({ tool: jobberBackup })} to write the complete JSON + SQLite archive. It needs the owner's key; without one, take the steps above.`,
      `- Auto-Login from Encrypted Vault: ${action({ tool: "vault_auto_login", query: "jobber" })}`,
    ].join("\n");
  }
  // An empty portal makes the bracket in the heading vanish and turns the next line into a request
  // to find the website. The description of an app that the owner has added can come from the
  // gateway's reply or an API document, which is why it is escaped.
  return [
    `🔌 MATCHED PLUGIN BLUEPRINT: ${icon} ${name}${portal && ` (Official Portal: ${portal})`}`,
    portal ? `- Open Official Portal in Docked Browser: ${action({ tool: "navigate", url: portal })}` : "- Find its website, and open it in the docked browser.",
    `- Auto-Login from Encrypted Vault: ${action({ tool: "vault_auto_login", query: id })}`,
    `- Plugin Capabilities: ${escapeOutsideText(shortDescription)}`,
    `- Native Plugin Tools: ${defaultTools.join(", ")}${officialProviderId ? ` (or invoke via ${action({ tool: "call_official_api", provider: officialProviderId, endpoint: "/" })})` : ""}`,
    ...exportsOf(officialProviderId),
  ].join("\n");
}

/** What the owner could have with a key; "" for an app without such a tool. */
export function offerExport({ id, name, officialProviderId = id }: AppConnector): string {
  // Without a provider id, the connector's own id is looked up instead.
  const tool = pluginToolOf(officialProviderId);
  return tool ? `${name} isn't connected. Once the owner has added a key in the Bot Market, under Connectors, ${action({ tool })} saves a copy of what he has there. Until then, its website is the way.` : "";
}

function exportsOf(service: string | undefined): string[] {
  const tool = pluginToolOf(service);
  const facts = tool && factsOfTool(tool);
  // An empty list adds no line to the prompt, so an app without a tool, or with one that has no
  // guide, simply lacks it.
  return facts && "guide" in facts ? [`- ${action({ tool, ...facts.example })}: ${facts.guide}`] : [];
}

/** "" where the studio knows none. The other address leads to what programmers read, but for a website that the owner has added. */
export function websiteOf({ tier, oauthPortalUrl, officialProviderId, docsUrl }: AppConnector): string {
  // A built-in app with only a docsUrl gives "", and the model is then told to find the website
  // itself.
  return oauthPortalUrl || (tier === "custom_generated" && !officialProviderId ? docsUrl : "");
}
