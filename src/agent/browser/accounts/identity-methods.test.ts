// @vitest-environment happy-dom
import { beforeAll, describe, expect, it } from "vitest";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { followActiveCompany } from "./company-tabs.ts";

const entry = (id: string, change: Partial<VaultEntry>): VaultEntry =>
  ({ id, siteName: "Shop", url: "", username: "", hasPassword: true, notes: "", updatedAt: 0, ...change });

it("works for the studio while there is no project", () => {
  const agent = createDockedBrowserAgent();
  expect(agent.getActiveProjectIdentityLock()).toEqual({
    companyEntityId: "vyra_bot_studio", companyName: "Vyra Bot Studio", projectName: "vyra-bot (Vyra Bot Studio)",
    projectPath: "C:\\Projects\\vyra-bot", activeTaskGoal: "", matchingVaultAccounts: [], otherCompanyNames: [],
  });
});

describe("with projects", () => {
  const projects = { tea: "", oak: "", client: "" };
  beforeAll(async () => {
    const add = async (companyName: string, projectName: string) =>
      (await projectHub.upsertProjectFromIdentityLock({ companyName, projectName, projectPath: `/work/${projectName}` }))?.id ?? "";
    projects.client = await add("Pardell Tree & Lawn", "garden");
    projects.oak = await add("Oak", "oak-desk");
    await add("Oak", "oak-chair");
    projects.tea = await add("Tea Shop", "tea-app");
  });

  it("follows the project hub, and knows whose credentials are whose", async () => {
    const agent = createDockedBrowserAgent();
    agent.vaultEntries = [
      entry("own", { companyName: "Tea Shop" }),
      entry("oak", { companyName: "Oak" }),
      entry("elm", { projectName: "Elm" }),
      entry("named", { notes: "For the tea app" }),
      entry("unnamed", {}),
    ];
    const lock = agent.getActiveProjectIdentityLock();
    expect(lock).toMatchObject({ companyEntityId: "tea_shop", companyName: "Tea Shop", projectName: "tea-app", projectPath: "/work/tea-app" });
    expect(lock.activeTaskGoal).toBe("Workspace initialized for Tea Shop");
    expect(lock.matchingVaultAccounts.map(({ id }) => id)).toEqual(["own", "named"]);
    expect(lock.otherCompanyNames.toSorted()).toEqual(["Elm", "Oak", "Pardell Tree & Lawn"]);

    await projectHub.selectProject(projects.client);
    expect(agent.getWorkspacePartitionForActiveCompany())
      .toEqual({ partition: "persist:company_lindbrook", companyName: "Pardell Tree & Lawn", companyEntityId: "pardell_tree" });
  });

  it("turns to a page of the company that the owner turns to, and takes empty tabs along", async () => {
    const agent = createDockedBrowserAgent();
    const stop = followActiveCompany(agent);
    const turnTo = async (id: string) => {
      await projectHub.selectProject(id);
      agent.setProjectIdentityLock({ projectPath: `/work/${id}` });
      return agent.tabs.find((tab) => tab.id === agent.activeTabId);
    };
    await turnTo(projects.tea);
    const empty = agent.addTab();
    const tea = agent.addTab({ url: "https://tea.test/" });
    const moreTea = agent.addTab({ url: "https://more-tea.test/" });
    expect((await turnTo(projects.tea))?.id).toBe(moreTea.id);

    expect((await turnTo(projects.oak))?.id).toBe(moreTea.id);
    expect(agent.getState()).toMatchObject({ activeCompanyEntityId: "oak", activeProjectPath: `/work/${projects.oak}` });
    expect(agent.tabs.map(({ partition }) => partition)).toEqual(["persist:company_oak", "persist:company_tea_shop", "persist:company_tea_shop"]);
    agent.switchTab(empty.id);
    agent.updateTabUrlAndTitle(empty.id, "https://oak.test/");
    expect((await turnTo(projects.tea))?.id).toBe(tea.id);
    expect((await turnTo(projects.oak))?.id).toBe(empty.id);
    stop();
  });
});
