import type { CompanySigns, CompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { companyPrefix } from "./partition-names.ts";

/** The client's sign-ins lie under its first name. */
const clientPartition = `${companyPrefix}lindbrook`;
const clientEntityId = "pardell_tree";

interface CompanyPartitionSigns extends CompanySigns {
  /** Holds unless the names tell of the client. */
  canonicalPartition?: string;
}

/** The cookie partition that a company's tabs share. */
export function resolveCompanyPartition(signs: CompanyPartitionSigns): string {
  const folder = signs.projectPath?.split(/[\\/]/).findLast((segment) => segment.trim() !== "");
  const names = [signs.projectName, folder, signs.companyName].map(slugOf);
  if (names.some((name) => name === "lind_brook" || name.includes("lindbrook"))) return clientPartition;
  return signs.canonicalPartition?.trim() || companyPrefix + (slugOf(signs.companyEntityId) || "vyra_bot_studio");
}

/** An identity's own partition, the client's under the one name that is in use. */
export function partitionOfIdentity({ companyEntityId, partition }: CompanyWorkspaceIdentity): string {
  return companyEntityId === clientEntityId ? clientPartition : partition;
}

function slugOf(text = ""): string {
  return text.trim().toLowerCase().replaceAll("&", " and ").replace(/[^a-z0-9]+/g, "_").replace(/^_|_$/g, "");
}
