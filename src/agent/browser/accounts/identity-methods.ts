import { resolveCompanyWorkspaceIdentity } from "#common/guards/company-identity.ts";
import type { DockedBrowserAgent, IdentityMethods } from "../core/contract.ts";

export function makeIdentityMethods(agent: DockedBrowserAgent): IdentityMethods {
  return {
    setProjectIdentityLock(lock) {
      agent.identityLock = lock;
      const { partition, companyEntityId, companyName } = agent.getWorkspacePartitionForActiveCompany();
      // A page keeps the cookies it was opened with; an empty tab can still change sides.
      agent.tabs = agent.tabs.map((tab) => (tab.url || tab.adopt ? tab : { ...tab, partition, companyEntityId, companyName }));
      agent.emit();
    },

    getActiveProjectIdentityLock: () => agent.identityLock,

    getWorkspacePartitionForActiveCompany() {
      const { partition, companyDisplayName, companyEntityId } = resolveCompanyWorkspaceIdentity(agent.identityLock ?? {});
      // The client company's sign-ins lie under its first name.
      const isClient = companyEntityId === "pardell_tree";
      return { partition: isClient ? "persist:company_lindbrook" : partition, companyName: companyDisplayName, companyEntityId };
    },
  };
}
