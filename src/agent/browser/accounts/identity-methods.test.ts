// @vitest-environment happy-dom
import { beforeAll, describe, expect, it, vi } from "vitest";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { currentTask } from "#agent/task/take-task-facts.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { runInOwnTab } from "../tabs/run-in-own-tab.ts";
import { followActiveCompany } from "./company-tabs.ts";
import { loadAccountPartitionState } from "./map/account-map.ts";

/**
 * The change is spread last, so it wins over the blanks. An entry without a change names no
 * company, project or note, and each test sets just the field by which it wants the entry to be
 * recognised.
 */
const entry = (id: string, change: Partial<VaultEntry>): VaultEntry =>
  ({ id, siteName: "Shop", url: "", username: "", hasPassword: true, notes: "", updatedAt: 0, ...change });

// Has to stay above the group below: the project hub is shared by the tests of this file, and it
// is without projects only until that group's `beforeAll` has run.
it("works for the studio while there is no project", () => {
  const agent = createDockedBrowserAgent();
  // Compares the whole lock, so this also fails if the partition slips into it; a lock carries the
  // names, and the partition is asked for separately.
  expect(agent.getActiveProjectIdentityLock()).toEqual({
    companyEntityId: "vyra_bot_studio", companyName: "Vyra Bot Studio", projectName: "vyra-bot (Vyra Bot Studio)",
    projectPath: "C:\\Projects\\vyra-bot", activeTaskGoal: "", matchingVaultAccounts: [], otherCompanyNames: [],
  });
});

describe("with projects", () => {
  const projects = { tea: "", oak: "", client: "" };
  // The order counts. Tea Shop is added last and is therefore the project at work when the first
  // test below starts, without a call to `selectProject`.
  beforeAll(async () => {
    const add = async (companyName: string, projectName: string) =>
      (await projectHub.upsertProjectFromIdentityLock({ companyName, projectName, projectPath: `/work/${projectName}` }))?.id ?? "";
    projects.client = await add("Pardell Tree & Lawn", "garden");
    projects.oak = await add("Oak", "oak-desk");
    // A second project of one company, so that the list of other companies can be seen to name Oak
    // once.
    await add("Oak", "oak-chair");
    projects.tea = await add("Tea Shop", "tea-app");
  });

  it("follows the project hub, and knows whose credentials are whose", async () => {
    const agent = createDockedBrowserAgent();
    // Each entry can be told by one thing alone: its company, a company in other capitals, a
    // project without a company, a mention in the notes, or nothing at all.
    agent.vaultEntries = [
      entry("own", { companyName: "Tea Shop" }),
      entry("oak", { companyName: "oak" }),
      entry("elm", { projectName: "Elm" }),
      entry("named", { notes: "For the tea app" }),
      entry("unnamed", {}),
    ];
    const lock = agent.getActiveProjectIdentityLock();
    expect(lock).toMatchObject({ companyEntityId: "tea_shop", companyName: "Tea Shop", projectName: "tea-app", projectPath: "/work/tea-app" });
    // No task has run for this project yet, so the goal is the text that it was given when the hub
    // entered it.
    expect(lock.activeTaskGoal).toBe("Workspace initialized for Tea Shop");
    // "unnamed" belongs to nobody that can be made out, so it isn't offered as a login of Tea
    // Shop, and it adds no name to the other companies either.
    expect(lock.matchingVaultAccounts.map(({ id }) => id)).toEqual(["own", "named"]);
    // Sorted because the order is of no account here. "Elm" is known from the vault alone, by its
    // project name; the vault's "oak" and the two projects of "Oak" come out as one name, in the
    // spelling of the projects.
    expect(lock.otherCompanyNames.toSorted()).toEqual(["Elm", "Oak", "Pardell Tree & Lawn"]);

    // The id says "pardell_tree" and the partition "company_lindbrook": a partition can't be put
    // together from a company's id in every case, so callers have to ask for it.
    await projectHub.selectProject(projects.client);
    expect(agent.getWorkspacePartitionForActiveCompany())
      .toEqual({ partition: "persist:company_lindbrook", companyName: "Pardell Tree & Lawn", companyEntityId: "pardell_tree" });
  });

  it("files keys under a name by which the company finds them again", async () => {
    // Only a name is given here. The company's name from the lock is then resolved again and must
    // lead to the same id, or whatever is filed under that name would be looked for under another
    // company.
    const opened = await projectHub.createNewProject({ name: "vyra-shop" });
    const { companyEntityId, companyName } = createDockedBrowserAgent().getActiveProjectIdentityLock();
    expect([opened.ok, companyEntityId, resolveCompanyWorkspaceIdentity({ companyName }).companyEntityId]).toEqual([true, "vyra_shop", "vyra_shop"]);
  });

  it("works for no company of the owner's in a chat without a project, whatever a coding program has open", async () => {
    const agent = createDockedBrowserAgent();
    await projectHub.selectProject(projects.tea);
    // The same project is open in the coding program and in the hub, so after the hub sets it
    // aside, only this leftover could still point to Tea Shop.
    agent.projectInfo = { projectName: "tea-app", projectPath: "/work/tea-app", syncedAt: 1, routes: [], keyFiles: [] };
    expect(agent.getActiveProjectIdentityLock().companyEntityId).toBe("tea_shop");
    projectHub.setProjectAside();
    agent.setProjectIdentityLock({});
    expect(agent.getActiveProjectIdentityLock()).toMatchObject({ companyEntityId: "vyra_bot_studio", projectName: "vyra-bot (Vyra Bot Studio)" });
  });

  it("turns to a page of the company that the owner turns to, and takes empty tabs along", async () => {
    const agent = createDockedBrowserAgent();
    const stop = followActiveCompany(agent);
    // Does what a change of project takes: the hub selects, then the lock tells the agent. The
    // path is built from the id just to be recognisable in `activeProjectPath`, and differs from
    // the one in the hub.
    const turnTo = async (id: string) => {
      await projectHub.selectProject(id);
      agent.setProjectIdentityLock({ projectPath: `/work/${id}` });
      return agent.tabs.find((tab) => tab.id === agent.activeTabId);
    };
    await turnTo(projects.tea);
    // Has no address yet, which is why it may change companies; the two pages after it stay with
    // Tea Shop.
    const empty = agent.addTab();
    const tea = agent.addTab({ url: "https://tea.test/" });
    const moreTea = agent.addTab({ url: "https://more-tea.test/" });
    expect((await turnTo(projects.tea))?.id).toBe(moreTea.id);

    // Oak has no page of its own yet, so the Tea Shop page stays in front although the studio now
    // works for Oak.
    expect((await turnTo(projects.oak))?.id).toBe(moreTea.id);
    expect(agent.getState()).toMatchObject({ activeCompanyEntityId: "oak", activeProjectPath: `/work/${projects.oak}` });
    // In the order in which the tabs were added: the empty one has gone over to Oak's partition,
    // the two pages have kept theirs.
    expect(agent.tabs.map(({ partition }) => partition)).toEqual(["persist:company_oak", "persist:company_tea_shop", "persist:company_tea_shop"]);
    // Who signs in to a page of the other company now is that company's account.
    agent.syncPassiveTabAccountSignals(moreTea.id, ["ana@tea.test"]);
    expect(loadAccountPartitionState().primaryEmailByCompany).toEqual({ tea_shop: "ana@tea.test" });
    // With an address the empty tab becomes Oak's first page. From here on both companies have one
    // to return to.
    agent.switchTab(empty.id);
    agent.updateTabUrlAndTitle(empty.id, "https://oak.test/");
    expect((await turnTo(projects.tea))?.id).toBe(moreTea.id);
    // `tea` is the older of the two Tea Shop pages. Coming back to it two lines on shows that the
    // page last looked at counts, not the newest.
    agent.switchTab(tea.id);
    expect((await turnTo(projects.oak))?.id).toBe(empty.id);
    expect((await turnTo(projects.tea))?.id).toBe(tea.id);
    // Ends the following, so that projects chosen in later tests don't move the tabs of this
    // agent.
    stop();
  });

  it("keeps a task in its tab when the studio turns to another company, and holds its next step back", async () => {
    const agent = createDockedBrowserAgent();
    agent.readPageSnapshot = async () => "PAGE";
    // Stands for the tool itself: "Opened." as the answer means that the step was run, any other
    // text that it was held back.
    const open = vi.fn(async () => "Opened.");
    const navigate = async () => (await runInOwnTab({ agent, action: { tool: "navigate" }, signal: new AbortController().signal, task: currentTask() }, open)).text;
    await projectHub.selectProject(projects.oak);
    // Each tab is added while its company is at work, and so becomes a page of that company.
    const oak = agent.addTab({ url: "https://oak.test/" });
    await projectHub.selectProject(projects.tea);
    const tea = agent.addTab({ url: "https://tea.test/" });
    // From here a task is running, and the first step ties it to the Tea Shop tab that is in
    // front.
    chatStore.setBusy("session");
    expect(await navigate()).toBe("Opened.");

    await projectHub.selectProject(projects.oak);
    agent.setProjectIdentityLock({});
    // The two ids part: the task keeps its tab as the active one, while the owner is shown Oak's.
    expect(agent.getState()).toMatchObject({ activeTabId: tea.id, ownersTabId: oak.id });
    expect(await navigate()).toContain('navigate was not run, because the studio works for "Oak" now');
    // The same step passes at the second try: the change of company is reported once, and then the
    // task may go on knowing it.
    expect(await navigate()).toBe("Opened.");
    // The chat store is shared as well; left busy, it would let the next test run as if inside a
    // task.
    chatStore.setBusy(null);
  });
});

it("keeps the owner's sign-ins when a task begins a project", async () => {
  const agent = createDockedBrowserAgent();
  // Read before the project is created, because creating it puts it to work. Which company this is
  // depends on what the tests above left selected; the checks below only compare with it.
  const [before, { companyEntityId, companyName }] = [agent.getWorkspacePartitionForActiveCompany(), agent.getActiveProjectIdentityLock()];
  // The second argument hands the company over, so the new project doesn't become a company called
  // "Cup Finder".
  const created = await projectHub.createNewProject({ name: "Cup Finder" }, { companyEntityId, companyName });
  expect(agent.getActiveProjectIdentityLock()).toMatchObject({ projectName: "Cup Finder", companyEntityId });
  expect(agent.getWorkspacePartitionForActiveCompany()).toEqual(before);
  // `created.ok &&` gives false for a failed creation, which can't equal the id, so a failure
  // shows up here too.
  expect(created.ok && companyOfProject(created.project)).toBe(companyEntityId);
  // Its name is no company's.
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Elm", projectName: "elm", projectPath: "/work/elm" });
  // Elm is at work now, so the former company counts as another one, by its own name and not by
  // that of its project.
  const { otherCompanyNames } = agent.getActiveProjectIdentityLock();
  expect(otherCompanyNames).toContain(companyName);
  expect(otherCompanyNames).not.toContain("Cup Finder");
});
