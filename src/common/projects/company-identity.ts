import { checksumOf } from "../text/checksum.ts";

export interface CompanyWorkspaceIdentity {
  companyEntityId: string;
  companyDisplayName: string;
  partition: string;
}

export interface CompanySigns {
  companyEntityId?: string | undefined;
  companyName?: string | undefined;
  projectName?: string | undefined;
  projectPath?: string | undefined;
}

interface ProjectMarks {
  name: string;
  companyName?: string | undefined;
  path: string;
  worksFor?: CompanySigns | undefined;
}

const studioAliases = new Set([
  "vyra_bot_studio", "vyra_bot", "vyra_studio", "vyra", "quendrel_studio", "quendrel", "daravor", "default_workspace",
]);
const clientAliases = new Set([
  "pardell_tree", "pardell_tree_lawn", "pardell_tree_and_lawn", "pardell", "lindbrook",
]);

/** A partition's name is the name of a folder as well. */
const longestSlug = 80;

/** The company whose accounts, keys and plans a project has; the studio itself without a project. */
export function companyIdentityOf(project: ProjectMarks | null): CompanyWorkspaceIdentity {
  return resolveCompanyWorkspaceIdentity(project?.worksFor ?? {
    companyName: project?.companyName || project?.name, projectName: project?.name, projectPath: project?.path,
  });
}

/** The company that a workspace, a project or a stored record belongs to; the studio itself when nothing names one. */
export function resolveCompanyWorkspaceIdentity(signs: CompanySigns): CompanyWorkspaceIdentity {
  const companyName = signs.companyName?.trim() ?? "";
  const projectName = signs.projectName?.trim() ?? "";
  const client = () => identity("pardell_tree", companyName || "Pardell Tree & Lawn");
  const studio = () => identity("vyra_bot_studio", "Vyra Bot Studio");

  const entity = companySlugOf(signs.companyEntityId);
  if (clientAliases.has(entity)) return client();
  if (studioAliases.has(entity)) return studio();
  if (entity) return identity(entity, companyName || entity);

  const company = companySlugOf(companyName);
  if (namesClient(company)) return client();
  if (company && !studioAliases.has(company)) return identity(company, companyName);

  const folder = signs.projectPath?.split(/[\\/]/).findLast((segment) => segment.trim() !== "");
  for (const slug of [companySlugOf(projectName), companySlugOf(folder)]) {
    if (namesClient(slug)) return client();
    if (!slug || studioAliases.has(slug) || slug.startsWith("vyra_bot")) continue;
    return identity(slug, companyName || projectName || slug);
  }
  return studio();
}

function identity(companyEntityId: string, companyDisplayName: string): CompanyWorkspaceIdentity {
  return { companyEntityId, companyDisplayName, partition: `persist:company_${companyEntityId}` };
}

function namesClient(slug: string): boolean {
  return clientAliases.has(slug) || slug.includes("pardell_tree") || slug.includes("lindbrook");
}

/** Letters beyond a to z keep their number, so that two companies never share an id; a partition allows no others. */
function companySlugOf(text = ""): string {
  const slug = text
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\p{M}]+/gu, "_")
    .replace(/[^a-z0-9_]/gu, (letter) => `u${letter.codePointAt(0)?.toString(16)}`)
    .replace(/^_|_$/g, "");
  return slug.length <= longestSlug ? slug : slug.slice(0, longestSlug - 7) + checksumOf(slug);
}
