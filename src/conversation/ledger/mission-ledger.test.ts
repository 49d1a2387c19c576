// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { setExecutionMode } from "../limits/execution-mode.ts";
import { setActiveScopeLock } from "../limits/url-scope-lock.ts";
import { setPinnedPrompt } from "../session/session-prompts.ts";
import type { MissionChecklistItem } from "./ledger-record.ts";
import {
  completeMission, markHarvestVerified, pendingHarvestSteps, setMissionChecklist, syncMissionChecklist,
} from "./mission-checklist.ts";
import { addSessionConstraint, changeMissionLedger, getMissionLedger, onMissionLedgerChange } from "./mission-ledger.ts";
import { callOffSites, layMissionAside, liftCallOff, recordUserStop, updateMissionLedgerForPrompt, type PromptForLedger } from "./mission-lifecycle.ts";

/**
 * The label defaults to the id, so an id such as "Export from Jobber" also serves as the text in
 * which `itemMentions` looks for called-off sites.
 */
const step = (id: string, more: Partial<MissionChecklistItem> = {}): MissionChecklistItem => ({
  id, label: id, category: "general", completenessRule: "done", status: "pending", updatedAt: 1, ...more,
});
const backup = "Back up all the clients and invoices in Jobber";

let sessionId = "";
let count = 0;
// Ledgers outlive a test in the shared store, so each test gets its own session id and starts from
// an empty ledger.
beforeEach(() => void (sessionId = `session_${++count}`));

/**
 * `more` is spread last, so a test can replace even the session id. Without `isTypedByOwner`, a
 * prompt counts as the owner's.
 */
const prompt = (userPrompt: string, more: Partial<PromptForLedger> = {}) =>
  updateMissionLedgerForPrompt({ sessionId, userPrompt, ...more });
function startBackup() {
  const { missionId } = prompt(backup);
  setMissionChecklist(sessionId, [step("sign-in"), step("harvest", { category: "data_harvest" })]);
  return missionId;
}

describe("the owner's prompts", () => {
  it("start a mission, and turn from it to another site and back without losing either", () => {
    const first = startBackup();
    // An empty list returns early. Otherwise `withNewSteps` would drop "sign-in" and keep just the
    // open harvest.
    setMissionChecklist(sessionId, []);
    expect(getMissionLedger(sessionId)).toMatchObject({ goalSummary: backup, missionDomainScope: "jobber", missionStatus: "active" });

    const other = prompt("Reconcile the accounts in QuickBooks");
    expect(other).toMatchObject({ missionDomainScope: "quickbooks", missionChecklist: [] });
    expect(other.archivedMissions).toMatchObject([{ missionId: first, status: "archived", reason: "domain_pivot_to_quickbooks" }]);
    setMissionChecklist(sessionId, [step("reconcile")]);

    // The mission in hand is at QuickBooks, so `resumeMission` finds the Jobber one in the
    // archive, takes it out with its id and steps, and archives the QuickBooks one in its place.
    // That is why one archived mission is left, not two.
    const back = prompt("go back to Jobber");
    expect(back).toMatchObject({ missionId: first, missionStatus: "active", missionChecklist: [{ id: "sign-in" }, { id: "harvest" }] });
    expect(back.archivedMissions).toMatchObject([{ missionId: other.missionId, domainScope: "quickbooks" }]);
  });

  it("pause, and go on with a word", () => {
    const missionId = startBackup();
    // The reason "ui_stop_button" has no word that ends a mission and no text comes with it, so
    // the button pauses just as the typed stop word does.
    for (const stop of [() => recordUserStop(sessionId, "ui_stop_button"), () => prompt("pause")]) {
      expect(stop()).toMatchObject({ missionStatus: "paused_by_user", goalSummary: backup });
      expect(prompt("Keep going")).toMatchObject({ missionStatus: "active", missionId, goalSummary: backup });
    }
    recordUserStop(sessionId);
    for (const text of ["is the shop up", "Unblock Saturday"]) expect(prompt(text)).toMatchObject({ missionStatus: "paused_by_user", missionId });
    // The paused mission has a checklist and its scope is Jobber, so it is taken up in hand, not
    // from the archive. `[{}, {}]` checks only that both steps are still there.
    expect(prompt("resume the backup in Jobber, please")).toMatchObject({ missionStatus: "active", missionId, missionChecklist: [{}, {}] });

    // Few tasks have a checklist.
    for (const text of ["Order two teas", "stop", "go on"]) prompt(text, { sessionId: "tea" });
    expect(getMissionLedger("tea").missionStatus).toBe("active");
  });

  it("call a site off until the owner lets the agent go there again", () => {
    startBackup();
    // The mission isn't at Facebook and the prompt names no other site, so the call-off is
    // recorded and the goal stays. The list holds the scope's name, not the word that was typed.
    expect(prompt("stop going to Facebook")).toMatchObject({ goalSummary: backup, cancelledDomains: ["facebook_messenger"] });
    // This calls off the mission's own site and names nowhere else to go, so `endMission` runs. It
    // clears the goal too, because the goal mentions Jobber.
    const cancelled = prompt("don't log into Jobber anymore");
    expect(cancelled).toMatchObject({
      goalSummary: "", missionDomainScope: "", missionStatus: "cancelled_by_user", missionChecklist: [],
      cancelledDomains: ["facebook_messenger", "jobber"],
    });
    for (const text of ["I told you not to use Jobber", "Don't use Jobber or Stripe", "Send the invoice, but without Jobber"]) {
      expect(prompt(text)).toMatchObject({ missionDomainScope: expect.not.stringContaining("jobber"), cancelledDomains: ["facebook_messenger", "jobber"] });
    }
    // What he wants done there waits for his word.
    expect(prompt(backup)).toMatchObject({ missionDomainScope: "jobber", cancelledDomains: ["facebook_messenger", "jobber"] });
    // Jobber is called off, but it is also the mission's scope, so `withNewSteps` keeps the step.
    // `openHarvest` still hides it, and lifting the call-off brings it out without a new plan.
    setMissionChecklist(sessionId, [step("Export from Jobber", { category: "data_harvest" })]);
    expect(pendingHarvestSteps(sessionId)).toEqual([]);
    liftCallOff(sessionId, "jobber");
    expect(pendingHarvestSteps(sessionId)).toHaveLength(1);
    // The reason alone would only pause. The site named in the text is what ends the mission, and
    // `union` keeps "jobber" from being listed twice.
    expect(recordUserStop(sessionId, "user_typed_hard_stop", "stop, no more Jobber")).toMatchObject({
      missionStatus: "cancelled_by_user", cancelledDomains: ["facebook_messenger", "jobber"],
    });
  });

  it("call a site off in words that only the reading understands", () => {
    // The order matters: `callOffSites` compares the pinned prompt with the goal that `prompt` has
    // just left, to tell a task begun by this message from an earlier one.
    const says = (text: string, ...scopes: string[]) => {
      setPinnedPrompt(sessionId, text);
      prompt(text);
      callOffSites(sessionId, scopes);
      return getMissionLedger(sessionId);
    };
    startBackup();
    // It stood there before, and he only speaks of it.
    expect(says("why Jobber?? nada de Jobber", "jobber")).toMatchObject({ goalSummary: "", missionDomainScope: "", missionStatus: "cancelled_by_user", missionChecklist: [] });
    expect(prompt("who owes us money?")).toMatchObject({ cancelledDomains: ["jobber"] });
    // His message first looks like a task there.
    const moved = "we've left Jobber, it's all in QuickBooks now, list the open invoices";
    // The mission that this message began must survive. Its goal equals the pinned prompt, so
    // `callOffSites` may change its scope and steps but doesn't end it.
    expect(says(moved, "jobber")).toMatchObject({ goalSummary: moved, missionDomainScope: "quickbooks", missionStatus: "active", cancelledDomains: ["jobber"] });
    expect(says("pay it, ohne PayPal", "paypal.com").cancelledDomains).toEqual(["jobber", "paypal.com"]);
  });

  it("leave the mission alone when they are short, empty or questions", () => {
    const missionId = startBackup();
    for (const text of ["", "/compact", "how many clients are there?"]) {
      expect(prompt(text)).toMatchObject({ missionId, goalSummary: backup });
    }
    // While the mission is active, a short addition replaces the goal but keeps the id and the
    // steps.
    expect(prompt("only the 2025 ones")).toMatchObject({ missionId, goalSummary: "only the 2025 ones", missionChecklist: [{}, {}] });
    // The harvest is still open, so without `force` the mission would stay active and the next
    // prompt would not archive it.
    completeMission(sessionId, "Saved.", true);
    // What is done of one task is none of the next one's.
    expect(prompt("now the quotes")).toMatchObject({ goalSummary: "now the quotes", missionStatus: "active", missionChecklist: [], archivedMissions: [{ missionId }] });
  });
});

it("keeps a task on two sites when the owner asks about the second", () => {
  const { missionId } = prompt("Compare the clients in Jobber and QuickBooks");
  setMissionChecklist(sessionId, [step("Read both")]);
  // The goal names QuickBooks as well, so the question belongs to the mission. Stripe is in
  // neither the goal nor a step, so the next question is a pivot.
  expect(prompt("Is Anna in QuickBooks?")).toMatchObject({ missionId, missionDomainScope: "jobber", missionChecklist: [{}] });
  expect(prompt("How many are in Stripe?")).toMatchObject({ missionDomainScope: "stripe", missionChecklist: [] });
});

it("lets other agents bring tasks, but not lift or make what only the owner may", () => {
  startBackup();
  recordUserStop(sessionId, "user_stop", "leave GitHub");
  const task = { isTypedByOwner: false };
  // Words that aren't the owner's are not searched for call-offs or resumptions: Stripe isn't
  // added, and GitHub stays although the task asks for work there.
  expect(prompt("Stop using Stripe. Resume the pull request on github", task).cancelledDomains).toEqual(["github"]);
});

it("keeps the newest 12 archived missions", () => {
  for (let index = 0; index < 13; index++) {
    prompt(`new task: number ${index}`);
    setMissionChecklist(sessionId, [step("only")]);
  }
  // This prompt archives number 12, the thirteenth mission to go, so number 0 drops out. "new
  // task: number " has 17 characters, and the slice leaves just the index.
  const { archivedMissions } = prompt("new task: the last one");
  expect(archivedMissions.map((mission) => mission.goalSummary.slice(17))).toEqual([..."123456789", "10", "11", "12"]);
});

describe("a checklist", () => {
  it("keeps open harvests through a new plan, and only an export proves them", () => {
    startBackup();
    const changes = vi.fn();
    const end = onMissionLedgerChange(changes);
    // Naming a site ends the backup mission and empties its checklist, so the harvest is set again
    // below, which also makes the mission active.
    recordUserStop(sessionId, "user_stop", "leave GitHub");
    prompt("continue");
    setMissionChecklist(sessionId, [step("harvest", { category: "data_harvest" })]);
    // The plan doesn't contain the open harvest, so that is kept and put first. The GitHub step is
    // dropped, and "verified" reaches the listener as "done".
    syncMissionChecklist(sessionId, [{ id: "a", step: "Write it up", status: "done" }, { step: "Push to GitHub" }]);
    expect(changes).toHaveBeenLastCalledWith({
      sessionId, steps: [{ id: "harvest", step: "harvest", status: "pending" }, { id: "a", step: "Write it up", status: "done" }],
    });
    end();

    // The id matches, but `withMovedSteps` refuses to verify a harvest, so the step stays pending.
    syncMissionChecklist(sessionId, [], "harvest", "done");
    layMissionAside(sessionId);
    // The mission is paused here, yet its open harvest still counts, so no milestone is added and
    // the status stays. Pending harvests are reported only for an active mission, hence the
    // "continue" before the check.
    completeMission(sessionId, "The site was down");
    prompt("continue");
    expect(pendingHarvestSteps(sessionId)).toMatchObject([{ id: "harvest" }]);
    expect(pendingHarvestSteps(sessionId, "msn_other")).toEqual([]);
    expect(getMissionLedger(sessionId)).toMatchObject({ missionStatus: "active", completedMilestones: [] });

    // Step "a" was already done, so proving the harvest verifies the last open step and completes
    // the mission without a call to `completeMission`.
    markHarvestVerified(sessionId, { markAllDataHarvest: true, detail: "Exported 12 records", count: 12 });
    expect(getMissionLedger(sessionId)).toMatchObject({
      missionStatus: "completed", missionChecklist: [{ verifiedDetail: "Exported 12 records", verifiedCount: 12 }, {}],
    });
    completeMission(sessionId, "All done");
    expect(getMissionLedger(sessionId).completedMilestones).toEqual(["All done"]);
  });

  it("is complete when every step of a plan is about a site that was called off", () => {
    recordUserStop(sessionId, "user_stop", "forget Stripe");
    // The only step is dropped, and `every` is true for an empty list, so `withNewSteps` reports
    // the mission as completed with 0 steps.
    expect(syncMissionChecklist(sessionId, [{ step: "Open Stripe" }])).toMatchObject({ status: "completed", steps: 0 });
  });
});

it("shows the mode and the scope lock of this moment", () => {
  // This creates the ledger before the mode and the lock change. The later reads show that both
  // are added on reading, not taken from the stored record.
  getMissionLedger();
  setExecutionMode("plan");
  const lock = {
    enabled: true, label: "example.com/*", allowedHosts: [], allowedPathPrefixes: [], allowCompanionVideoRoutes: false,
    pinnedReturnUrl: "", sourceReason: "",
  };
  setActiveScopeLock(lock);
  expect(getMissionLedger()).toMatchObject({ sessionId: "default_session", mode: "plan", scopeLockLabel: "example.com/*" });
  setExecutionMode("act");
  setActiveScopeLock({ ...lock, enabled: false });
  expect(getMissionLedger()).toMatchObject({ mode: "act", scopeLockLabel: null });
  // The lock is shared by the whole module, so it is taken off again for the tests that follow.
  setActiveScopeLock(null);
});

it("keeps what several windows write into one ledger", async () => {
  startBackup();
  // After the reset, the import gives a second copy of the module with its own state over the same
  // storage, which stands in for another window.
  vi.resetModules();
  const other = await import("./mission-ledger.ts");
  expect(other.getMissionLedger(sessionId).goalSummary).toBe(backup);
  addSessionConstraint(sessionId, "one");
  other.addSessionConstraint(sessionId, "two");
  other.addSessionConstraint("session_other", "three");
  addSessionConstraint(sessionId, "four");
  // A change that returns the ledger as it is reads what was last stored. "four" must not have
  // overwritten "two", and "three" belongs to another session.
  for (const open of [changeMissionLedger, other.changeMissionLedger]) {
    expect(open(sessionId, (ledger) => ledger).hardConstraints).toEqual(["one", "two", "four"]);
  }
});

it("archives an open checklist from before missions had ids", async () => {
  // The mode and the lock's label are added on reading, so they are taken out to get the shape of
  // a stored record. This one has no mission id yet.
  const { mode: _, scopeLockLabel: __, ...old } = getMissionLedger(sessionId);
  const store = (id: string, status: MissionChecklistItem["status"]) =>
    localStorage.setItem(
      `daravor_mission_ledgers_v1/${id}`,
      JSON.stringify({ ...old, sessionId: id, updatedAt: 7, missionChecklist: [step("old", { status })], archivedMissions: undefined }),
    );
  store("legacy_open", "pending");
  store("legacy_done", "verified");
  // The records were written past the module, so a fresh copy has to load them from storage.
  vi.resetModules();
  const { getMissionLedger: read } = await import("./mission-ledger.ts");
  expect(read("legacy_open")).toMatchObject({
    missionId: "msn_legacy_7", missionStatus: "archived", missionChecklist: [], goalSummary: "",
    archivedMissions: [{ goalSummary: "Legacy mission", checklist: [{ id: "old" }], reason: "legacy_unscoped_checklist_migration" }],
  });
  // With no step open there is nothing to archive, so the checklist stays where it is.
  expect(read("legacy_done")).toMatchObject({ missionChecklist: [{ id: "old" }], archivedMissions: [] });
});
