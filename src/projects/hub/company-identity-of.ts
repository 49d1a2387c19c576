import { resolveCompanyWorkspaceIdentity, type CompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { companyNameOf, type ProjectRecord } from "./project-records.ts";

type CompanyMarks = Pick<ProjectRecord, "name" | "companyName" | "path"> & Partial<Pick<ProjectRecord, "worksFor">>;

/** The company whose accounts, keys and plans a project has; the studio itself without a project. */
export function companyIdentityOf(project: CompanyMarks | null): CompanyWorkspaceIdentity {
  return resolveCompanyWorkspaceIdentity(project?.worksFor ?? {
    companyName: project ? companyNameOf(project) : undefined, projectName: project?.name, projectPath: project?.path,
  });
}
