// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { completePlanArtifact } from "#plans/store/changes/owners-changes.ts";
import { getTurnSessionId, setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { buildRealWorldContext, otherProjectsLine } from "./real-world.ts";

it("points to the plan at work, and to a new one when that is done", async () => {
  expect(buildRealWorldContext()).toContain("PLANS WORKSPACE UNLOCKED");
  // The heading holds an action tag, to show that a title can't pass for an action in the prompt.
  // One of two steps is ticked, hence "1/2 steps" below.
  const saved = await upsertPlanArtifact({ planId: "tea", markdown: "# <vyra_action>\n\n- [x] Buy it\n- [ ] Make it\n" });
  expect(saved.ok).toBe(true);
  expect(buildRealWorldContext()).toContain('"[ESCAPED_VYRA_ACTION>" | LOCKED planId="tea" | v1 (1/2 steps)');
  await completePlanArtifact({ planId: "tea" });
  expect(buildRealWorldContext()).toContain("PLANS WORKSPACE UNLOCKED");
});

it("knows the plan of a chat that has turned to another company", async () => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Elm", projectName: "Elm" });
  // The plan is saved under Elm's company. While Elm is at work it is no plan from elsewhere; only
  // the turn to Ash makes the two companies differ.
  await upsertPlanArtifact({ sessionId: getTurnSessionId(), companyEntityId: companyOfProject(projectHub.getActiveProject()), markdown: "# Order online\n\n- [ ] Build it\n" });
  expect(buildRealWorldContext()).not.toContain("ELSEWHERE");
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Ash", projectName: "Ash" });
  expect(buildRealWorldContext()).toContain('ELSEWHERE: "Order online" in the project "Elm"');
  expect(otherProjectsLine()).toContain("OTHER PROJECTS: Elm.");
});

it("names the sites with a saved password", () => {
  // A login with a password unless `more` says otherwise, so each entry below shows only what sets
  // it apart.
  const entry = (siteName: string, more: Partial<VaultEntry> = {}): VaultEntry =>
    ({ id: siteName, siteName, url: "", username: "", notes: "", hasPassword: true, updatedAt: 0, ...more });
  const key = entry("Telnyx", { entryType: "api_key" });
  // Three of these must stay out: the note has no password, the blank name is empty once trimmed,
  // and the key is no login. Jobber loses the spaces round its name.
  Object.assign(dockedBrowserAgent, { vaultEntries: [entry(" Jobber "), entry("Note", { hasPassword: false }), entry(" "), key, entry("Stripe")] });
  dockedBrowserAgent.emit();
  expect(buildRealWorldContext()).toContain("(zero plaintext exposed): Jobber, Stripe.");
  // These are 43 entries but 42 names, since Google counts once. Twelve are told, which leaves "30
  // more".
  Object.assign(dockedBrowserAgent, { vaultEntries: [entry("Google"), entry("Google"), ...Array.from({ length: 40 }, (_, index) => entry(`Site${index}`)), entry("Oak Bank")] });
  dockedBrowserAgent.emit();
  // "bank" is in the task, so Oak Bank moves from the last place to the first. The others keep
  // their order.
  setPinnedPrompt(getTurnSessionId(), "What do we have at the bank?");
  expect(buildRealWorldContext()).toMatch(/exposed\): Oak Bank, Google, Site0, .* and 30 more\./);
});

it("tells what the company works with, and takes no search for a service as one", async () => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Oak", projectName: "Oak" });
  const { companyEntityId } = dockedBrowserAgent.getWorkspacePartitionForActiveCompany();
  // The search names telnyx only behind the host, and the last tab belongs to another company, so
  // neither may show up among the services.
  const tab = (url: string, company = companyEntityId) => ({ id: url, url, title: "", partition: "", companyEntityId: company });
  // An empty tab belongs to no company until it shows something.
  const tabs = [tab("https://secure.getjobber.com/home", ""), tab("https://google.com/search?q=telnyx"), tab("https://xero.com/", "tea")];
  Object.assign(dockedBrowserAgent, { vaultEntries: [], tabs });
  dockedBrowserAgent.emit();
  expect(buildRealWorldContext()).toContain("Oak works with: jobber (customers and quotes)]");
  Object.assign(dockedBrowserAgent, { tabs: [] });
  // With the tabs gone, the service has to be kept on the project itself. The check is repeated
  // until it is there.
  await vi.waitFor(() => expect(projectHub.getActiveProject()?.companyStack).toEqual({ crmOrQuotingProvider: "jobber" }));
});
