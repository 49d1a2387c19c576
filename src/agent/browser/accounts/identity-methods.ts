/*
 * Tells which company and project the agent works for, and turns it to another project. Both
 * getters look the workspace up at each call and keep nothing, so they follow a change of project
 * at once. The lock adds the goal and the vault's accounts to it; the setter passes the change on
 * to the project info, the tabs and the stored path.
 */
import { projectAtWork } from "#agent/task/take-task-facts.ts";
import { usualFirstStep } from "#common/projects/new-project-record.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { turnProjectInfoTo } from "../../ide-bridge/bridge-state.ts";
import type { DockedBrowserAgent, IdentityMethods } from "../core/contract.ts";
import { findActiveWorkspace } from "./active-workspace.ts";
import { findMatchingVaultAccounts, findOtherCompanyNames } from "./company-records.ts";
import { showTabOfActiveCompany } from "./company-tabs.ts";

export function makeIdentityMethods(agent: DockedBrowserAgent): IdentityMethods {
  return {
    getWorkspacePartitionForActiveCompany() {
      const { partition, companyName, companyEntityId } = findActiveWorkspace(agent);
      return { partition, companyName, companyEntityId };
    },

    getActiveProjectIdentityLock() {
      const { partition: _, ...workspace } = findActiveWorkspace(agent);
      const project = projectAtWork();
      // The usual first step says nothing about the task, so the last prompt is used instead while
      // only that one is in progress.
      const stepInProgress = project?.checklist.find(({ step, status }) => status === "in_progress" && step !== usualFirstStep)?.step;
      return {
        ...workspace,
        activeTaskGoal: stepInProgress || project?.lastTaskPrompt || "",
        matchingVaultAccounts: findMatchingVaultAccounts(agent.vaultEntries, workspace),
        otherCompanyNames: findOtherCompanyNames(agent.vaultEntries, projectHub.getState().projects, workspace.companyEntityId),
      };
    },

    setProjectIdentityLock({ projectName, projectPath, companyName }) {
      turnProjectInfoTo(agent, { projectName: projectName || companyName, projectPath });
      showTabOfActiveCompany(agent);
      agent.setActiveProjectPath(projectPath ?? "");
    },
  };
}
