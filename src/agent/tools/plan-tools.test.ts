// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it } from "vitest";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { completePlanArtifact, deletePlanArtifact } from "#plans/store/changes/owners-changes.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { getPlansWorkspaceSnapshot } from "#plans/store/plan-store.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { resultOf } from "../browser/actions/step-result.ts";
import { withUsualNames } from "../browser/actions/usual-names.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { planTools } from "./plan-tools.ts";

/**
 * The owner's words decide in many of these cases whether a text changes a plan or begins one, so
 * each case sets its own. The object itself matters too: two calls that share it count as one
 * task.
 */
const taskOf = (ownersWords: string) => ({ ...currentTask(), ownersWords });
/**
 * Calls a handler as the agent would, with the parameters under their usual names. `tool` is
 * spread last, so that parameters can't replace it. The default words ask for no new plan.
 */
async function run(tool: keyof typeof planTools, parameters: object = {}, task = taskOf("Go on with the plan")): Promise<string> {
  // The handlers touch only these three parts of the context, hence the cast further down.
  const context = { logActivity: () => {}, signal: new AbortController().signal, task };
  // An answer is a plain string or, where a plan waits for approval, a record; resultOf brings
  // both to one form.
  return resultOf(await planTools[tool](withUsualNames({ ...parameters, tool } as AgentAction), context as unknown as ExtendedToolContext)).text;
}
/**
 * The plan written last comes first. The store isn't emptied between the tests, so they must run
 * in this order and clear away what they add.
 */
const plans = () => getPlansWorkspaceSnapshot().plans;
/**
 * Without an id it reads the plan that was at work last, and of it the newest revision.
 */
const text = async (planId = plans()[0]?.planId ?? "") => (await fetchPlanArtifact(planId))?.revisions.at(-1)?.markdown;

// The plan "Shop" that this test makes stays in the store, and the later tests count on it.
it("takes a plan through its changes as a model asks for them", async () => {
  // Without content, changes or a summary, upsertPlan hands save() undefined, which refuses before
  // the store is called.
  expect(await run("upsert_plan_artifact")).toMatch(/^⚠️ .*requires non-empty `content`/);
  expect(await run("upsert_plan_artifact", { markdown: "# Shop\n\n## Goal\n\nSell tea.\n\n## Steps\n\n- [ ] Buy tea\n- [ ] Open" }))
    .toMatch(/^✅ Saved Blueprint "Shop" \(Plan v1, id: "plan_\w+".* \(0\/2 steps\)/);

  // Only the first entry can be read. The second has an empty heading and a number for its
  // content, the third is no record, and both drop out without failing the call.
  const operations = [{ heading: "Rollback", content: "Close again." }, { heading: "", content: 1 }, "no operation"];
  expect(await run("upsert_plan_artifact", { operations })).toMatch(/^✅ Non-destructively updated "Shop" -> v2 .*Rollback/);
  // The list comes as JSON text, under `steps` instead of `checklistUpdates`, and with "completed"
  // for "done".
  expect(await run("patch_plan_artifact", { steps: '[{"step":"Buy tea","status":"completed"}]' })).toContain("Plan v3");
  expect(await text()).toMatch(/Sell tea\.[^]*- \[x\] Buy tea\n- \[ \] Open[^]*Close again\./);
  // The text opens "Buy tea" again, but the plan keeps it done. The answer has to say so, as the
  // owner may have wanted a fresh plan.
  expect(await run("upsert_plan_artifact", { content: "# Shop\n\n## Steps\n\n- [ ] Buy tea\n- [ ] Open" })).toMatch(/Done in it already, though you have them open: "Buy tea"\. .*"createNewSeparatePlan":true/);
  // Neither status exists. "removed" is read as pending, so "Open" stays in the plan and the model
  // must hear of it; "Buy cups" is new, and nothing is said about it.
  const others = [{ task: "Open", status: "removed" }, { name: "Buy cups", status: "new" }];
  expect(await run("patch_plan_artifact", { steps: others })).toMatch(/Still open in the plan: "Open" \(no step can be "removed"\)\. To take/);
  expect(await run("patch_plan_artifact")).toMatch(/^⚠️ .*requires `operations`/);

  // A title alone is enough of a change where it differs from that of the active plan.
  expect(await run("patch_plan_artifact", { title: "Tea house" }, taskOf("Call the plan Tea house"))).toContain('"Tea house" -> Plan v');
  expect(await text()).toMatch(/^# Tea house\n[^]*Sell tea/);

  // The version comes as text, and the undo may pass over several revisions at once.
  expect(await run("undo_plan_update", { targetVersion: "1" })).toContain("stands at v1 again");
  // The rollback section came with v2, so v1 can't hold it.
  expect(await text()).not.toContain("Close again.");
  // Redo climbs a single version from v1, to v2.
  expect(await run("redo_plan_update")).toContain("stands at v2 again");
  // All of the changes above, the new title among them, went into one plan.
  expect(plans()).toHaveLength(1);
});

// Text that is merely missing from a rewrite stays in the plan; it goes only with
// `allowSectionRemovals`.
it("takes out what the owner wants gone, and nothing that was only left out", async () => {
  const task = taskOf("Write a plan for a fair");
  const table = (...rows: string[]) => `| Cost | € |\n| --- | --- |\n${rows.join("\n")}`;
  await run("upsert_plan_artifact", { content: `# Fair\n\n## Costs\n\n${table("| Tent | 90 |", "| Ads | 50 |")}\n\n## Newsletter\n\n- [ ] Write it` }, task);
  // Against the saved plan this lacks the row "Ads" and the section "Newsletter". The tent's new
  // price is a changed row and not a lost one, so the answer counts 1 row.
  const rewritten = { content: `# Fair\n\n## Costs\n\n${table("| Tent | 80 |")}` };
  expect(await run("upsert_plan_artifact", rewritten)).toMatch(/lacks 1 row.*, "Newsletter", so.*"allowSectionRemovals":true/);
  expect(await text()).toMatch(/Ads[^]*Write it/);
  // The first names a section of the plan with an empty text, the second one that the plan doesn't
  // have, with no text at all.
  const gone = [{ heading: "Newsletter", content: "" }, { heading: "Music" }];
  // With no steps the patch has nothing to write and is refused; with one step it is saved. The
  // warning about "Newsletter" must come both times.
  for (const steps of [[], ["Book the tent"]]) {
    expect(await run("patch_plan_artifact", { operations: gone, steps })).toMatch(/lacks "Newsletter".*"allowSectionRemovals":true/);
  }
  expect(await text()).toContain("Write it");
  // The same operations now count, as planChangesIn lets empty ones through with this flag.
  // "Music" must not come into being as an empty section.
  expect(await run("patch_plan_artifact", { operations: gone, allowSectionRemovals: true })).toMatch(/^✅/);
  expect(await text()).not.toMatch(/Newsletter|Music/);
  // The flag is given as text. The exact comparison below shows that the row "Ads" and the step
  // added in the loop are gone, too.
  await run("upsert_plan_artifact", { ...rewritten, allowSectionRemovals: "true" });
  expect(await text()).toBe(`${rewritten.content}\n`);
  await run("patch_plan_artifact", { steps: ["Advertise", { step: "Book the tent", status: "done" }] });
  // No title, heading or step is the same as before, yet the owner asked for a translation, so it
  // has to become a later version of the same plan.
  const translated = { content: "# Messe\n\n## Schritte\n\n- [x] Zelt mieten\n- [ ] Werben\n- [ ] Aufbauen", allowSectionRemovals: true };
  expect(await run("upsert_plan_artifact", translated, taskOf("Translate it into German"))).toMatch(/"Messe" \(Plan v[2-9]/);
  // Leaves "Shop" as the only plan for the next test.
  await deletePlanArtifact(plans()[0]?.planId ?? "");
});

// The owner's words, the chat, the titles and the steps each tip the balance somewhere below.
it("keeps plans apart that have nothing in common, and gives a plan back its name with its text", async () => {
  const known = plans();
  const save = (content: string, ownersWords: string, sessionId = "chat") =>
    run("upsert_plan_artifact", { content }, { ...taskOf(ownersWords), sessionId });
  // One task for both saves: the first makes v1 and is noted on the task, so the second doesn't
  // begin another plan, though the words still ask for one.
  const task = { ...taskOf("Write a plan for a tea shop"), sessionId: "chat" };
  expect(await run("upsert_plan_artifact", { content: "# Shop for tea\n\n## Steps\n\n- [ ] Buy tea" }, task)).toContain('"Shop for tea" (Plan v1');
  expect(await run("upsert_plan_artifact", { content: "# Tea shop\n\n## Steps\n\n- [ ] Buy tea\n- [ ] Open" }, task)).toContain('"Tea shop" (Plan v2');
  // The model sends just the new section under a title of its own. The words ask for a section, so
  // it belongs to the active plan, which takes over the title until the undo.
  expect(await save("# Way back\n\n- [ ] Close", "Add a rollback section")).toContain('"Way back" (Plan v3');
  expect(await run("undo_plan_update")).toContain('"Tea shop" stands at v2 again');
  // Another chat reaches the same plan by its title. After the undo to v2 the next version is v3
  // once more.
  expect(await save("# Shop for tea\n\n## Steps\n\n- [ ] Open\n- [ ] Buy cups", "And the cups?", "other chat")).toContain('"Shop for tea" (Plan v3');
  // It would take the place of the shop's steps.
  expect(await save("# Payroll\n\n## Steps\n\n- [ ] Ask the accountant", "Plan how to move the payroll, and do it")).toContain('"Payroll" (Plan v1');
  // This chat has just worked on the tea shop, but "one for a sale" asks for a plan of its own.
  expect(await save("# Sale\n\n- [ ] Choose a week\n- [ ] Lower the prices\n- [ ] Tell the customers", "And one for a sale", "other chat")).toContain('"Sale" (Plan v1');
  // The words don't mention a plan. Neither title nor step matches another one, which is enough to
  // keep it apart.
  expect(await save("# Hiring\n\n- [ ] Place an ad", "Wir brauchen jemanden für den Laden", "third chat")).toContain('"Hiring" (Plan v1');
  // "hiring" is found in spite of its small letter. "Sail" isn't taken for "Sale": a merge into a
  // guessed plan would be worse than a refusal that lists the names.
  expect(await run("merge_plan_artifacts", { source: "hiring", target: "Sail" })).toMatch(/"Sail" could not be loaded\. The plans are "Hiring"/);
  // `known` holds "Shop" here. With nothing known, slice(0, -0) would be empty and delete nothing.
  for (const { planId } of plans().slice(0, -known.length)) await deletePlanArtifact(planId);
});

it("makes next week's plan one of its own, though this week's is called so, too", async () => {
  // A count, as plans().length - known also works where it is 0.
  const known = plans().length;
  const content = "# Weekly plan\n\n## Monday\n\n- [ ] Water the plants\n- [ ] Call Ana";
  await run("upsert_plan_artifact", { content }, taskOf("Make me a plan for this week"));
  // The tick makes v2 and tells the two weeks apart: the plan for next week must not inherit it.
  await run("patch_plan_artifact", { steps: [{ step: "Call Ana", status: "done" }] });
  // The very same text as below; only the owner's words differ, and they lead to v3 here and to a
  // new v1 there.
  expect(await run("upsert_plan_artifact", { content }, taskOf("Make the plan shorter"))).toContain("Plan v3");
  expect(await run("upsert_plan_artifact", { content }, taskOf("Make me a plan for next week"))).toContain('"Weekly plan" (Plan v1');
  expect(await text()).toBe(`${content}\n`);
  for (const { planId } of plans().slice(0, plans().length - known)) await deletePlanArtifact(planId);
});

it("writes to the plan that a text names, whichever was at work last", async () => {
  const known = plans();
  // One request for two plans: the kitchen must get its own, although the garden was already made
  // for this task and shares the step "Set a budget".
  const task = taskOf("Write a plan for the garden and one for the kitchen");
  const garden = "# Garden\n\n- [ ] Set a budget\n- [ ] Dig\n- [ ] Sow";
  await run("upsert_plan_artifact", { content: garden }, task);
  expect(await run("upsert_plan_artifact", { content: "# Kitchen\n\n- [ ] Set a budget\n- [ ] Measure\n- [ ] Order" }, task)).toContain('"Kitchen" (Plan v1');
  // A later chat, in which neither plan has been at work. The kitchen was written last, so taking
  // the latest plan would hit the wrong one.
  const later = { ...taskOf("Add watering to the garden plan"), sessionId: "later chat" };
  expect(await run("upsert_plan_artifact", { content: `${garden}\n- [ ] Water` }, later)).toContain('"Garden" (Plan v2');
  // A title may stand where an id is expected.
  expect(await run("patch_plan_artifact", { planId: "Kitchen", steps: [{ step: "Measure", status: "done" }] }, later)).toContain('"Kitchen" -> Plan v2');
  // No planId this time: the title leads back to the garden, though the kitchen was changed just
  // before.
  expect(await run("patch_plan_artifact", { title: "Garden", operations: [{ heading: "Pond", content: "Small." }] }, later)).toContain('"Garden" -> Plan v3');
  expect(await run("undo_plan_update", { planId: "Kitchen" }, later)).toContain('"Kitchen" stands at v1 again');
  for (const { planId } of plans().slice(0, -known.length)) await deletePlanArtifact(planId);
});

// The first entry fills the %s of the name, the second is spread into the action.
it.each([["sections", { operations: [{ heading: "Beds", content: "Two." }] }], ["steps", { steps: ["Dig", "Sow"], summary: "A garden by May" }]])(
  "begins a plan of its own also where it comes in single %s, and takes no summary of a change for the plan",
  async (_, written) => {
    const known = plans().length;
    const shop = "# Bakery\n\nSell bread.\n\n- [ ] Buy flour\n- [ ] Open";
    await run("upsert_plan_artifact", { content: shop }, taskOf("Write a plan for a bakery"));
    expect(await run("upsert_plan_artifact", { title: "Yard", ...written }, taskOf("Now write a plan for the yard"))).toContain('"Yard" (Plan v1');
    // The pattern is anchored at both ends, so "A garden by May" would break it if the summary got
    // into the text.
    expect(await text()).toMatch(/^# Yard\n\n## (?:Beds\n\nTwo\.|.*Checklist\n\n- \[ \] Dig\n- \[ \] Sow)\s*$/);
    // The words ask for a plan for the roof, but the action's title names one that is there, and
    // that one is to be changed.
    const ticked = { title: "Bakery", steps: [{ step: "Buy flour", status: "done" }], summary: "Bought the flour" };
    expect(await run("upsert_plan_artifact", ticked, taskOf("Write a plan for the roof, and tick the flour"))).toContain('"Bakery" -> v2');
    // Looked up by title, not by its place in the list. The checklist follows "Sell bread."
    // directly, so the summary has left no trace.
    expect(await text(plans().find(({ title }) => title === "Bakery")?.planId)).toContain("Sell bread.\n\n- [x] Buy flour");
    for (const { planId } of plans().slice(0, plans().length - known)) await deletePlanArtifact(planId);
  },
);

it("reads what a model has filled in without need, and lists in whichever form", async () => {
  const known = plans().length;
  // Values that say nothing: they must neither point to a plan nor count as a change.
  const empty = { planId: "none", changeSummary: "N/A", operations: null, createNewSeparatePlan: "false" };
  expect(await run("upsert_plan_artifact", { ...empty, content: "# Bikes\n\n## Rent\n\nDaily.\n\n1) [ ] Buy bikes" }, taskOf("Write a plan for the bikes"))).toContain('"Bikes" (Plan v1');
  // Makes the boats the latest plan, so that the bikes are reached below only by their id.
  expect(await run("upsert_plan_artifact", { ...empty, content: "# Boats\n\n- [ ] Buy boats" }, taskOf("Write a plan for the boats"))).toContain('"Boats" (Plan v1');
  const bikes = { planId: plans().find(({ title }) => title === "Bikes")?.planId };
  // A single record instead of a list, `section` for the heading and `body` as lines, which are
  // joined by line breaks.
  await run("patch_plan_artifact", { ...bikes, operations: { section: "Rent", body: ["Weekly.", "1) [ ] Buy bikes"] }, allowSectionRemovals: true });
  // Steps as Markdown: the mark ticks the first, and the second has none and is added as open.
  await run("patch_plan_artifact", { ...bikes, steps: "- [x] Buy bikes\n- Buy locks" });
  // The new step takes the next number of the numbered list.
  expect(await text(bikes.planId)).toBe("# Bikes\n\n## Rent\n\nWeekly.\n\n1. [x] Buy bikes\n2. [ ] Buy locks\n");
  // The whole line that names a plan is given as its id, and the version with a "v"; planIn takes
  // the id out of the line.
  expect(await run("undo_plan_update", { planId: `"Bikes" (id: ${bikes.planId}, 1/2 steps)`, targetVersion: "v1" })).toContain("stands at v1 again");
  for (const { planId } of plans().slice(0, plans().length - known)) await deletePlanArtifact(planId);
});

it("begins another plan only where one is wanted, and waits with a risky one", async () => {
  // The others have deleted their plans, so the first is "Shop".
  const [shop] = plans();
  // The id is that of "Shop", which must stay as it is: create_plan_artifact makes a new plan
  // whatever id it gets.
  const risky = { content: "# Wages\n\nMove the payroll.\n\n- [ ] Begin", planId: shop?.planId };
  expect(await run("create_plan_artifact", risky)).toMatch(/^\[PLAN_APPROVAL_GATE_PAUSED\] Saved Blueprint "Wages" \(Plan v1/);
  // The heading brings its own marks, which must not be doubled in the text.
  const another = { title: "Garden", operations: [{ heading: "## Beds", content: "Two." }] };
  const task = taskOf("Write a brand-new plan for the garden");
  expect(await run("patch_plan_artifact", another, task)).toContain('"Garden" (Plan v1');
  // Neither title nor id, and the same task: it goes to the garden just made, not to yet another
  // new plan.
  expect(await run("patch_plan_artifact", { operations: [{ heading: "Pond", content: "Small." }] }, task)).toContain('"Garden" -> Plan v2');
  expect(await text()).toContain("# Garden\n\n## Beds\n\nTwo.\n\n## Pond");
  expect(plans().map(({ title }) => title)).toEqual(["Garden", "Wages", "Shop"]);

  expect(await run("merge_plan_artifacts", { sourcePlanId: plans()[0]?.planId, target: shop?.planId })).toContain('Merged into "Shop"');
  // A completed plan takes in no more text, so even "Go on with the plan" begins a new one below.
  await completePlanArtifact({ planId: shop?.planId ?? "" });
  expect(await run("upsert_plan_artifact", { content: "# Next" })).toContain('"Next" (Plan v1');
  // The flag, again as text, makes a second plan although title and text are the same.
  expect(await run("upsert_plan_artifact", { content: "# Next", createNewSeparatePlan: "true" })).toContain('"Next" (Plan v1');
});
