// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import * as later from "./later-blocks.ts";
import { buildRealWorldContext } from "./real-world.ts";

vi.mock("./later-blocks.ts", { spy: true });
beforeEach(() => void vi.resetAllMocks());

const plan = (planId: string, status: string) => ({ planId, status, title: planId, version: 2, completedSteps: 1, totalSteps: 4 });
const selected = '"b" | LOCKED planId="b" | v2 (1/4 steps)';
const unlocked = "PLANS WORKSPACE UNLOCKED";

it.each<[string, Partial<later.PlansWorkspaceSnapshot>, string]>([
  ["the selected plan", { activePlanId: "b", plans: [plan("a", "draft"), plan("b", "draft")] }, selected],
  ["another open plan when that one is done", { activePlanId: "a", plans: [plan("a", "completed"), plan("b", "draft")] }, selected],
  ["a new plan when all are done", { activePlanId: "a", plans: [plan("a", "superseded")] }, unlocked],
  ["a new plan when the owner wants one", { isUnlockedForNewPlan: true, plans: [plan("b", "draft")] }, unlocked],
])("points to %s", (_case, snapshot, line) => {
  vi.mocked(later.getPlansWorkspaceSnapshot).mockReturnValue({ plans: [], isUnlockedForNewPlan: false, ...snapshot });
  expect(buildRealWorldContext()).toContain(line);
});

it("names the sites with a saved password", () => {
  const entry = (siteName: string, more: Partial<VaultEntry> = {}): VaultEntry =>
    ({ id: siteName, siteName, url: "", username: "", notes: "", hasPassword: true, updatedAt: 0, ...more });
  const key = entry("Telnyx", { entryType: "api_key" });
  dockedBrowserAgent.vaultEntries = [entry(" Jobber "), entry("Note", { hasPassword: false }), entry(" "), key, entry("Stripe")];
  dockedBrowserAgent.emit();
  expect(buildRealWorldContext()).toContain("(zero plaintext exposed): Jobber, Stripe.");
});
