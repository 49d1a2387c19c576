export const jobberBackup = "jobber_full_account_backup";

/** The tools that copy what a connected service holds for the owner into files of his own. They change nothing there. */
const pluginTools: Readonly<Record<string, { pluginId: string; site: string }>> = {
  [jobberBackup]: { pluginId: "jobber", site: "getjobber.com" },
  stripe_export_payout_reconciliation: { pluginId: "stripe", site: "stripe.com" },
  godaddy_sync_domain_records: { pluginId: "godaddy", site: "godaddy.com" },
  ghl_sync_contacts_and_opportunities: { pluginId: "gohighlevel", site: "gohighlevel.com" },
};

/** "" for any other tool. */
export function siteOfPluginTool(toolName: string): string {
  return Object.hasOwn(pluginTools, toolName) ? (pluginTools[toolName]?.site ?? "") : "";
}

export function pluginToolOf(pluginId: string | undefined): string | undefined {
  return Object.keys(pluginTools).find((tool) => pluginTools[tool]?.pluginId === pluginId);
}
