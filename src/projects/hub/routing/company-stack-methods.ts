import type { ProjectRecord } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";
import { isSameName } from "../project-names.ts";
import { detectCompanyStack, type CompanyStackConfig } from "./company-stack.ts";

interface StackRequest {
  companyName?: string;
  openTabUrls?: readonly string[];
  vaultEntries?: readonly { siteName: string; url?: string; companyName?: string }[];
}

/** Which outside services each company works with. */
export function makeCompanyStackMethods(store: ProjectStore) {
  const isNamed = (name: string) => (project: ProjectRecord) => isSameName(project.name, name) || isSameName(project.companyName, name);
  /** A company may have several projects, and two companies one of the same name: the one at work comes first. */
  const findNamed = (name: string) => [store.activeProject() ?? [], store.getState().projects].flat().find(isNamed(name)) ?? null;

  /** Of the project with this id or name, else of the active one. */
  async function updateCompanyStackConfig(projectKey: string, patch: CompanyStackConfig): Promise<ProjectRecord | null> {
    const id = (store.find(projectKey) ?? findNamed(projectKey) ?? store.activeProject())?.id;
    if (!id) return null;
    store.update(id, ({ companyStack }) => ({ companyStack: { ...companyStack, ...patch } }));
    await store.persist(id);
    return store.find(id);
  }

  return {
    updateCompanyStackConfig,

    /** Learns from the company's open tabs and saved logins what its stack doesn't tell yet. */
    resolveOrDetectCompanyStack({ companyName = "", openTabUrls = [], vaultEntries = [] }: StackRequest): CompanyStackConfig & { detectedFromTabsOrVault: boolean } {
      const company = companyName.trim();
      // What is seen of a company without a project says nothing of the active one.
      const project = company ? findNamed(company) : store.activeProject();
      const isOfCompany = (owner = "") => !company || !owner || [company, project?.companyName || project?.name].some((name) => isSameName(name, owner));
      const logins = vaultEntries.filter((entry) => isOfCompany(entry.companyName)).map(({ siteName, url = "" }) => `${siteName} ${url}`);
      const { stack, isDetected } = detectCompanyStack(project?.companyStack ?? {}, [...openTabUrls, ...logins]);
      if (isDetected && project) void updateCompanyStackConfig(project.id, stack);
      return { ...stack, detectedFromTabsOrVault: isDetected };
    },
  };
}
