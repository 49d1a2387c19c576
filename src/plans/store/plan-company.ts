import { companyIdentityOf, resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { observable } from "#platform/state/observable.ts";

/** The company whose plans this window shows. */
export const companyOnScreen = observable<string>(companyOfProject(null));

/** Companies have several names for one key; without any it is the company on screen. */
export function companyKeyOf(companyEntityId?: string): string {
  return companyEntityId?.trim() ? resolveCompanyWorkspaceIdentity({ companyEntityId }).companyEntityId : companyOnScreen.getState();
}

/** The company that a project's plans belong to; the studio's own without a project. */
export function companyOfProject(project: Parameters<typeof companyIdentityOf>[0]): string {
  return companyIdentityOf(project).companyEntityId;
}
