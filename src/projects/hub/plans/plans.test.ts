// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { createProjectHub } from "../project-hub.ts";

/**
 * The project's folder, from path to text. The fake bridge reads and writes here, and a test that
 * sets an entry itself plays the owner or a program who edits the file behind the studio's back.
 */
const files = new Map<string, string>();
let hub: ReturnType<typeof createProjectHub>;
/**
 * While this is set, reading rejects with it. A missing file is another case: it gives a "File not
 * found:" text, and the studio goes on from the text in the record.
 */
let readFailure = "";
/**
 * While this is set, a write resolves with `ok: false` and leaves `files` as it was.
 */
let writeFailure = "";

/**
 * Without a name the step is called like its id, so `step("b", "pending")` stands as "b" in the
 * plan.
 */
const step = (id: string, status: ChecklistStep["status"], name = id): ChecklistStep => ({ id, step: name, verification: "", status });
/**
 * Looks `hub` up at the time of the call, so it also follows a hub that a test has created anew.
 */
const project = () => hub.findProject("tea");

beforeEach(async () => {
  localStorage.clear();
  files.clear();
  [readFailure, writeFailure] = ["", ""];
  // "stale" stands for no file on the disk. A test can tell by it whether the record's text was
  // replaced or left alone.
  const stored = { id: "tea", name: "Tea", path: "/srv/tea", updatedAt: 5, masterPlanExcerpt: "stale" };
  setShellBridge({
    projectsGetHub: async () => ({ projects: [stored], activeProjectId: "tea" }),
    projectsSaveHub: async () => ({ ok: true, paths: {} }),
    async projectReadFile(_path, name) {
      if (readFailure) throw new Error(readFailure);
      // The start of this text is what the studio knows a missing file by. With other words it
      // would be taken for the content of the plan.
      return files.get(name) ?? `File not found: ${name}`;
    },
    async projectsWriteFile({ relativePath, content }) {
      if (writeFailure) return { ok: false, error: writeFailure };
      // What is written is what the next read gives, so calls that follow each other build on the
      // same text, as on a real disk.
      files.set(relativePath, content);
      return { ok: true, files: [...files.keys()] };
    },
    // The id and the path are fixed, so that the line about the reference in the architecture plan
    // can be compared as a whole.
    projectsAddReferenceAsset: async ({ title, mediaType, aiExtractedSpec }) =>
      ({ ok: true, asset: { id: "ref_1", title, mediaType, aiExtractedSpec, relativePath: "docs/references/ref_1_a.png" } }),
  } as Partial<ShellBridge> as ShellBridge);
  // The hub is made after the bridge is set, for `refreshFromDisk` has to find the stored project
  // there.
  hub = createProjectHub();
  await hub.refreshFromDisk();
});
afterEach(() => {
  setShellBridge(null);
  vi.unstubAllGlobals();
});

describe("the checklist and the master plan", () => {
  it("changes only its own lines in the milestone section, and takes over what was ticked there", async () => {
    // The line ends are those of Windows. The studio changes the text with plain ones and puts
    // these back when it saves.
    files.set("MASTER_PLAN.md", "# Mine\r\n\r\n## Milestones\r\n\r\n- [x] Cart\r\n- [ ] Gift cards, by hand\r\n\r\n## Later\r\n\r\nMore.\r\n");
    // "Cart" is ticked in the file before it is a step. That tick doesn't count: the status handed
    // in here wins, and the box is open afterwards. The point about gift cards is no step, so it
    // stays, below the steps.
    await hub.updateProjectChecklist("active", [step("a", "in_progress", "Cart"), step("b", "pending", "Menu")]);
    await hub.updateProjectChecklist("tea", [step("a", "in_progress", "Cart"), step("b", "in_progress", "Menu")]);
    expect(files.get("MASTER_PLAN.md")?.replaceAll("\r\n", "\n")).toBe(
      "# Mine\n\n## Milestones & Order of Operations\n\n- [ ] Cart *(IN PROGRESS)*\n- [ ] Menu *(IN PROGRESS)*\n\n- [ ] Gift cards, by hand\n\n## Later\n\nMore.\n",
    );
    // This time the tick is set after the studio has written the step, so it is news from the
    // owner. The mark for "in progress" still stands behind it in the file, and is gone from the
    // line after the next write.
    files.set("MASTER_PLAN.md", String(files.get("MASTER_PLAN.md")).replace("[ ] Cart", "[x] Cart"));
    await hub.addChecklistStep("tea", "Checkout");
    expect(project()?.checklist.map(({ step: name, status }) => `${name} ${status}`)).toEqual(["Cart done", "Menu in_progress", "Checkout pending"]);
    // Here the line ends themselves are compared. The added step brings a verification text along,
    // while those made by `step` have none and so get no such ending.
    expect(files.get("MASTER_PLAN.md")).toContain("- [x] Cart\r\n- [ ] Menu *(IN PROGRESS)*\r\n- [ ] Checkout — *Verification: Verified complete*\r\n\r\n- [ ] Gift cards, by hand");
  });

  it("knows a milestone with another bullet, and writes it once", async () => {
    const steps = [step("a", "in_progress", "Cart"), step("b", "pending", "Menu")];
    // Star bullets with wide gaps must be known as the same two steps. Otherwise the studio's own
    // lines would be added to them and both would stand twice.
    files.set("MASTER_PLAN.md", "# Mine\n\n## Milestones\n\n*   [x] Cart\n*   [ ] Menu\n");
    await hub.updateProjectChecklist("tea", steps);
    await hub.followMasterPlan("tea");
    await hub.addChecklistStep("tea", "Till");
    expect(files.get("MASTER_PLAN.md")?.match(/^.*\[.\] \w+/gm)).toEqual(["- [ ] Cart", "- [ ] Menu", "- [ ] Till"]);
    files.set("MASTER_PLAN.md", "# Mine\n\n## Milestones\n\n1. [x] Cart\n2. [ ] Menu\n3. [ ] Till\n");
    await hub.addChecklistStep("tea", "Stock");
    // "Stock" starts in progress, because "Cart" is done and the others are pending. In the test
    // above "Checkout" stayed pending, since "Menu" was in progress already.
    expect(project()?.checklist.map(({ status }) => status)).toEqual(["done", "pending", "pending", "in_progress"]);
    expect(files.get("MASTER_PLAN.md")?.match(/^.*\[.\] \w+/gm)).toEqual(["- [x] Cart", "- [ ] Menu", "- [ ] Till", "- [ ] Stock"]);
  });

  // Every form says the same: "Cart" is done and "Menu" isn't. A box with `~` counts as open, and
  // escaped brackets, check marks and spaces at the end must not become part of the name.
  it.each([
    "1) [x] Cart\n2) [ ] Menu", "• [✓] Cart\n• [~] Menu", "☑ Cart\n☐ Menu", "- ✅ Cart\n- [ ] Menu", "- \\[x\\] Cart\n- \\[ \\] Menu", "- [x]  Cart  \n- [ ] Menu\t",
  ])("knows its milestones in whichever form somebody has saved them: %j", async (points) => {
    await hub.updateProjectChecklist("tea", [step("a", "in_progress", "Cart"), step("b", "pending", "Menu")]);
    // `[^]*` also matches line breaks, so this replaces all from the first step to the end of the
    // file and leaves the heading above.
    files.set("MASTER_PLAN.md", files.get("MASTER_PLAN.md")?.replace(/- \[ \] Cart[^]*/, `${points}\n`) ?? "");
    await hub.addChecklistStep("tea", "Till");
    expect(project()?.checklist.map(({ step: name, status }) => `${name} ${status}`)).toEqual(["Cart done", "Menu pending", "Till in_progress"]);
    // From the blank line to the end of the file only these three lines may stand. A form that
    // wasn't recognised would be left over below them as a point of the owner's.
    expect(files.get("MASTER_PLAN.md")).toMatch(/\n\n- \[x\] Cart\n- \[ \] Menu\n- \[ \] Till .*\n$/);
  });

  it("knows the milestone section by what it holds, whatever the owner calls it", async () => {
    const before = "# Bäckerei\n\nFür Ostern.\n\n";
    const after = "## Budget\n\n- [ ] Backofen\n";
    const steps = [step("a", "done", "Speisekarte"), step("b", "pending", "Bestellformular"), step("c", "pending", "Newsletter")];
    const points = "- [x] Speisekarte\n  - [x] Brote\n- [ ] Bestellformular\n";
    // Two of the three points at the margin are steps, and 2 * 2 > 3, so this section is taken for
    // the milestones. The indented "Brote" doesn't count. "Budget" holds no step and keeps its
    // place and its text.
    files.set("MASTER_PLAN.md", `${before}## Meilensteine\n\n${points}- [ ] Fest\n\n${after}`);
    await hub.updateProjectChecklist("tea", steps);
    expect(files.get("MASTER_PLAN.md")).toBe(`${before}## Milestones & Order of Operations\n\n${points}- [ ] Newsletter\n\n- [ ] Fest\n\n${after}`);
    // The owner's heading is back, and the ticks have changed places. Following must find the list
    // under this name too, or it would see neither the opened step nor the ticked one.
    files.set("MASTER_PLAN.md", `${before}## Meilensteine\n\n- [ ] Speisekarte\n- [x] Bestellformular\n- [ ] Newsletter\n\n${after}`);
    await hub.followMasterPlan("tea");
    expect(project()?.checklist.map(({ status }) => status)).toEqual(["pending", "done", "pending"]);
    await hub.compileThreeSsotPlans("tea");
    // Compiling must not add a second list below his: the pattern catches headings with M or B and
    // points at the margin, and finds one milestone section.
    expect(files.get("MASTER_PLAN.md")?.match(/^(?:## [MB]|- \[).*/gm)).toEqual([
      "## Milestones & Order of Operations", "- [ ] Speisekarte", "- [x] Bestellformular", "- [ ] Newsletter", "## Budget", "- [ ] Backofen",
    ]);

    // His list may have stood there before its steps were milestones.
    files.set("MASTER_PLAN.md", `${before}## Meilensteine\n\n- [x] Teig\n  - [x] Mehl\n- [ ] Ofen\n\n${after}`);
    await hub.addChecklistStep("tea", "Lieferung");
    // Neither "Teig" nor "Ofen" is a step yet, so nothing tells that this section is a list of
    // milestones. It keeps its name beside the studio's own section.
    expect(files.get("MASTER_PLAN.md")).toContain("## Meilensteine");
    // Now both points become steps at once, and neither stands in the milestone section yet. So
    // the list moves there with its parts, and its old heading goes. If only one of them had
    // become a step, the section would have stayed.
    await hub.updateProjectChecklist("tea", [step("d", "done", "Teig"), step("e", "pending", "Ofen"), step("f", "pending", "Lieferung")]);
    expect(files.get("MASTER_PLAN.md")).toBe(`${before}${after}\n## Milestones & Order of Operations\n\n- [x] Teig\n  - [x] Mehl\n- [ ] Ofen\n- [ ] Lieferung\n`);

    // Steps in two sections: neither can be the one list, so both stay.
    const phases = "# Bäckerei\n\n## Frühling\n\n- [ ] Speisekarte\n\n## Sommer\n\n- [ ] Newsletter\n";
    // One step beside one line of prose: 1 * 2 is not more than 2, so the section is not a list of
    // milestones.
    const costs = "# Bäckerei\n\n## Kosten\n\nHöchstens 500 €.\n\n- [ ] Newsletter\n";
    for (const others of [phases, costs]) {
      files.set("MASTER_PLAN.md", others);
      await hub.updateProjectChecklist("tea", steps);
      // The owner's text has to stand unchanged in front, with the studio's section after it.
      expect(files.get("MASTER_PLAN.md")).toContain(`${others}\n## Milestones`);
    }
  });

  it("takes no tick over from the notes that the plan quotes", async () => {
    // Both steps are ticked in the notes, which compiling quotes in the master plan. Reading those
    // ticks as progress would finish steps that were only talked about.
    files.set("NOTES.md", "# Talked about\n\n- [x] Cart\n- [x] Menu\n");
    await hub.updateProjectChecklist("tea", [step("a", "in_progress", "Cart"), step("b", "pending", "Menu")]);
    await hub.compileThreeSsotPlans("tea");
    // A section of the owner's own for what is done does count. So "Menu" is done by this tick,
    // while "Cart", ticked in the quoted notes alone, stays in progress.
    files.set("MASTER_PLAN.md", `${files.get("MASTER_PLAN.md")}\n## Done\n\n- [x] Menu\n`);
    await hub.followMasterPlan("tea");
    expect(files.get("MASTER_PLAN.md")).toContain("### Talked about\n\n- [x] Cart");
    expect(project()?.checklist.map(({ status }) => status)).toEqual(["in_progress", "done"]);
  });

  it("knows a milestone again whose box he has taken away", async () => {
    // Points without a box, one of them numbered. The two that are steps get a box according to
    // their status; the part below "Cart" and the call to the baker are not steps and get none.
    files.set("MASTER_PLAN.md", "# Mine\n\n## Milestones\n\n- Cart\n  - Add\n2. Menu\n- Call the baker\n");
    await hub.updateProjectChecklist("tea", [step("a", "done", "Cart"), step("b", "pending", "Menu")]);
    expect(files.get("MASTER_PLAN.md")).toBe("# Mine\n\n## Milestones & Order of Operations\n\n- [x] Cart\n  - Add\n- [ ] Menu\n\n- Call the baker\n");
  });

  it("leaves the parts of a step with it", async () => {
    // "Gift cards" is no step and stands between two that are. It moves below the steps together
    // with its own part, which must not end up under "Menu".
    files.set("MASTER_PLAN.md", "# Mine\n\n## Milestones\n\n- [ ] Cart\n  - [x] Add\n  - [ ] Remove\n- [ ] Gift cards\n  - [ ] By hand\n- [ ] Menu\n");
    const steps = [step("a", "done", "Cart"), step("b", "pending", "Menu")];
    // The parts keep their own boxes: "Remove" stays open although "Cart" is done.
    const expected = "- [x] Cart\n  - [x] Add\n  - [ ] Remove\n- [ ] Menu\n\n- [ ] Gift cards\n  - [ ] By hand\n";
    await hub.updateProjectChecklist("tea", steps);
    expect(files.get("MASTER_PLAN.md")).toBe(`# Mine\n\n## Milestones & Order of Operations\n\n${expected}`);
    await hub.compileThreeSsotPlans("tea");
    expect(files.get("MASTER_PLAN.md")).toContain(`\n\n${expected}\n`);
  });

  it("tells steps of the same name apart", async () => {
    // The two steps of one name differ only in their parts and their place. A lookup by name alone
    // would give both the same parts, or tick both.
    files.set("MASTER_PLAN.md", "# Mine\n\n## Milestones\n\n- [ ] Run the tests\n  - [ ] Cart\n- [ ] Ship\n- [ ] Run the tests\n  - [ ] Menu\n");
    const steps = [step("a", "done", "Run the tests"), step("b", "pending", "Ship"), step("c", "pending", "Run the tests")];
    // Runs three times, once for each character. A list that swapped or doubled the parts on being
    // written again would show it here.
    for (const _time of "123") await hub.updateProjectChecklist("tea", steps);
    expect(files.get("MASTER_PLAN.md")).toMatch(/Operations\n\n- \[x\] Run the tests\n  - \[ \] Cart\n- \[ \] Ship\n- \[ \] Run the tests\n  - \[ \] Menu\n$/);
    await hub.followMasterPlan("tea");
    expect(project()?.checklist.map(({ status }) => status)).toEqual(["done", "pending", "pending"]);
  });

  it("writes a step once, also where its name was copied out of the plan with its marks", async () => {
    // The name carries the marks that the studio writes behind a step. They must be taken off
    // before names are compared, or the step wouldn't be found in its own line.
    const steps = [step("a", "in_progress", "Cart *(IN PROGRESS)* — *Verification: Ok*")];
    for (const status of ["in_progress", "in_progress", "done"] as const) await hub.updateProjectChecklist("tea", steps.map((one) => ({ ...one, status })));
    expect(files.get("MASTER_PLAN.md")).toMatch(/Operations\n\n- \[x\] Cart\n$/);
  });

  it("keeps a milestone open that the owner has opened again while a program was writing", async () => {
    await hub.updateProjectChecklist("tea", [step("a", "done", "Cart"), step("b", "pending", "Menu")]);
    await hub.acquireTurnBatonForCodingAgent({ projectId: "tea" });
    // The program has the turn, so "Cart" is opened in the record alone and the file keeps its old
    // tick. That tick must not be read later as something new.
    await hub.updateProjectChecklist("tea", [step("a", "pending", "Cart"), step("b", "pending", "Menu")]);
    // The studio is opened anew, or the owner has a second window.
    hub = createProjectHub();
    await hub.forceReclaimTurnBaton("tea");
    // Shows that the file still lags behind, without which the next lines would prove nothing.
    expect(files.get("MASTER_PLAN.md")).toContain("- [x] Cart");
    await hub.followMasterPlan("tea");
    await hub.addChecklistStep("tea", "Checkout");
    expect(project()?.checklist.map(({ status }) => status)).toEqual(["pending", "pending", "in_progress"]);
    // From here on the boxes really change in the file, one at a time with a reading in between. A
    // tick set after the opening counts again, so "Cart" ends as done.
    files.set("MASTER_PLAN.md", String(files.get("MASTER_PLAN.md")).replace("[ ] Menu", "[x] Menu"));
    await hub.followMasterPlan("tea");
    files.set("MASTER_PLAN.md", String(files.get("MASTER_PLAN.md")).replace("[ ] Cart", "[x] Cart"));
    await hub.followMasterPlan("tea");
    expect(project()?.checklist.map(({ status }) => status)).toEqual(["done", "done", "in_progress"]);
  });

  it("leaves no step behind that was replaced, be it while a program was writing, nor the usual ones", async () => {
    // There is no checklist yet, so compiling writes its usual phases. One of them is ticked next,
    // as work that somebody has done.
    await hub.compileThreeSsotPlans("tea");
    const worked = "- [x] Phase 1: Architecture, Data Models & Core Scaffolding";
    // The inner `replace` changes only the first "x", which is the tick, so it gives the open line
    // to look for.
    files.set("MASTER_PLAN.md", String(files.get("MASTER_PLAN.md")).replace(worked.replace("x", " "), worked));
    await hub.updateProjectChecklist("tea", [step("a", "pending", "Cart")]);
    await hub.acquireTurnBatonForCodingAgent({ projectId: "tea" });
    // Neither name reaches the file while the program has the turn, so "Cart" still stands there.
    // After two changes the studio must still know that "Cart" was its own line and take it out.
    for (const name of ["Basket", "Bag"]) await hub.updateProjectChecklist("tea", [step("a", "pending", name)]);
    hub = createProjectHub();
    await hub.forceReclaimTurnBaton("tea");
    await hub.updateProjectChecklist("tea", [step("a", "done", "Bag")]);
    // The usual phases that were still open are gone, as are "Cart" and "Basket". The ticked phase
    // stays below the steps, for it records finished work.
    expect(files.get("MASTER_PLAN.md")?.match(/^- \[.*/gm)).toEqual(["- [x] Bag", worked]);
  });

  it("follows what others tick in the file, and leaves it alone", async () => {
    // One name begins with the other, so names must match as a whole. Otherwise the tick on "Cart"
    // would finish "Cart and menu" too.
    await hub.updateProjectChecklist("tea", [step("a", "in_progress", "Cart"), step("b", "pending", "Cart and menu")]);
    const ticked = "- [x] Cart *(IN PROGRESS)*\n- [ ] Cart and menu";
    files.set("MASTER_PLAN.md", ticked);
    await hub.followMasterPlan("tea");
    expect(project()?.checklist.map(({ status }) => status)).toEqual(["done", "pending"]);
    // Following only reads: the missing heading isn't added, nor is the mark behind the ticked
    // step removed.
    expect(files.get("MASTER_PLAN.md")).toBe(ticked);
  });

  it("takes over what the owner renames, splits, moves, takes out or opens again there, and nothing that a program has taken out", async () => {
    const steps = [step("a", "done", "Menu"), step("b", "in_progress", "Cart and till"), step("c", "pending", "Letters"), step("d", "pending", "Run the tests"), step("e", "pending", "Search")];
    const milestones = () => project()?.checklist.map(({ id, step: name, status }) => `${id} ${name}: ${status}`);
    const write = (...points: string[]) => files.set("MASTER_PLAN.md", `# Tea\n\n## Milestones & Order of Operations\n\n${points.join("\n")}\n`);
    await hub.updateProjectChecklist("tea", steps);
    // "Cart" and "Till" each share a word with "Cart and till", so they are its two parts. "Run
    // all tests" shares two words with "Run the tests", which is enough, as 2 * 2 >= 3. "Letters"
    // has no successor and is taken out. "By hand" resembles nothing, and several new points stand
    // in the same place, so it stays the owner's own.
    write("- [ ] Menu", "- [ ] Search", "- [ ] Cart *(IN PROGRESS)*", "- [ ] Till", "- [x] Run all tests", "- [ ] By hand");
    await hub.followMasterPlan("tea");
    // The first part keeps the id, and the second gets `b_2`. The order is that of the file, so
    // "Search" comes second.
    expect(milestones()).toEqual(["a Menu: pending", "e Search: pending", "b Cart: in_progress", "b_2 Till: pending", "d Run all tests: done"]);
    await hub.addChecklistStep("tea", "Stock");
    // The new step goes behind the other steps, but before the point that is the owner's.
    expect(files.get("MASTER_PLAN.md")?.match(/(?<=^- \[.\] )\w+/gm)).toEqual(["Menu", "Search", "Cart", "Till", "Run", "Stock", "By"]);

    await hub.acquireTurnBatonForCodingAgent({ projectId: "tea" });
    // A program has ticked one step, renamed another and dropped the rest. The tick and the new
    // name are taken over, but the dropped steps stay in the checklist.
    write("- [x] Menu", "- [ ] Search for teas");
    await hub.completeCodingAgentTurnAndReclaimBaton({ projectId: "tea" });
    await hub.followMasterPlan("tea");
    const others = ["b Cart: in_progress", "b_2 Till: pending", "d Run all tests: done", expect.stringContaining("Stock: pending")];
    expect(milestones()).toEqual(["a Menu: done", "e Search for teas: pending", ...others]);

    await hub.updateProjectChecklist("tea", [step("a", "done", "Menu"), step("b", "pending", "Cart")]);
    // Two steps are gone and two points are new, with no word in common, so nothing tells which
    // became which. When no step is left, the points become a new checklist, with ids counted from
    // 1.
    write("- [x] Bakery", "- [ ] Oven");
    await hub.followMasterPlan("tea");
    expect(milestones()).toEqual(["milestone_1 Bakery: done", "milestone_2 Oven: pending"]);
  });

  it("never writes over a long plan without milestones, one that can't be read, or beside a coding program", async () => {
    // A long text without milestones counts as the owner's own work. The call succeeds and the
    // checklist is saved, but the file stays as it is.
    const authored = `# Mine\n${"x".repeat(5000)}`;
    files.set("MASTER_PLAN.md", authored);
    expect(await hub.updateProjectChecklist("tea", [step("a", "pending")])).toMatchObject({ ok: true });
    // A failed read must not be taken for a missing file, or the old text from the record would be
    // written over a plan that is still there.
    readFailure = "The disk is gone.";
    expect(await hub.updateProjectChecklist("tea", [step("a", "done")])).toEqual({
      ok: false, message: "MASTER_PLAN.md could not be read, so it stays as it is: The disk is gone.",
    });
    expect(files.get("MASTER_PLAN.md")).toBe(authored);
    // The status is in the record although the plan couldn't be changed; the text of the plan in
    // the record is still the first one.
    expect(project()).toMatchObject({ checklist: [{ status: "done" }], masterPlanExcerpt: "stale" });

    readFailure = "";
    files.set("MASTER_PLAN.md", "# Short");
    await hub.acquireTurnBatonForCodingAgent({ projectId: "tea", milestoneTitle: "The program's task" });
    await hub.updateProjectChecklist("tea", [step("b", "in_progress")]);
    expect(files.get("MASTER_PLAN.md")).toBe("# Short");
    // While the program has the turn, the new list goes into the record's text alone. The title
    // that the program gave for its task isn't replaced by the step in progress either.
    expect(project()).toMatchObject({
      masterPlanExcerpt: expect.stringContaining("- [ ] b *(IN PROGRESS)*"), workspaceState: { telemetry: { activeMilestoneTitle: "The program's task" } },
    });
    expect(await hub.savePlanOrFile("tea", "TRUTH_PLAN.md", "x")).toMatchObject({ ok: false, message: expect.stringContaining("Blocked by Single-Writer Turn Baton") });
    // An environment file is held back in a folder further down too. The notes below are not among
    // the files kept from the owner during a program's turn.
    expect(await hub.savePlanOrFile("tea", "apps/shop/.env.local", "x")).toMatchObject({ ok: false });
    expect(await hub.savePlanOrFile("tea", "NOTES.md", "x")).toMatchObject({ ok: true });
    expect(await hub.compileThreeSsotPlans()).toMatchObject({ ok: false, filesUpdated: [] });
  });

  it("completes the project with its last step, and times each step from its own start", async () => {
    // Only the date is faked. Real timers go on, so that waiting for the hub can't get stuck.
    vi.useFakeTimers({ now: 1000, toFake: ["Date"] });
    const telemetry = () => project()?.workspaceState.telemetry;
    await hub.updateProjectChecklist("tea", [step("a", "in_progress"), step("b", "pending")]);
    vi.setSystemTime(5000);
    // The same step is handed in again four seconds later. Its start must stay at 1000, or saving
    // the list would set its clock back.
    await hub.updateProjectChecklist("tea", [step("a", "in_progress"), step("b", "pending")]);
    expect(telemetry()).toMatchObject({ activeMilestoneId: "a", milestoneStartedAt: 1000 });
    await hub.updateProjectChecklist("tea", [step("a", "done"), step("b", "in_progress")]);
    expect(telemetry()).toMatchObject({ activeMilestoneId: "b", milestoneStartedAt: 5000 });
    await hub.updateProjectChecklist("tea", [step("a", "done"), step("b", "done")]);
    expect(project()).toMatchObject({ status: "completed", completedAt: 5000, workspaceState: { telemetry: { activeMilestoneId: null, milestoneStartedAt: null } } });
    // A step that is open again opens the project too, without a call of its own.
    await hub.updateProjectChecklist("tea", [step("a", "done"), step("b", "pending")]);
    expect(project()?.status).toBe("in_progress");
    vi.setSystemTime(9000);
    await hub.setProjectStatus("tea", "completed");
    expect(project()).toMatchObject({ status: "completed", completedAt: 9000 });
    vi.useRealTimers();
  });
});

describe("the three plans", () => {
  it("are compiled around what the owner has written, and once more without doubling anything", async () => {
    files.set("MASTER_PLAN.md", "# Tea\n\nSells tea.\n");
    files.set("NOTES.md", "# Notes\n\nkey sk-abcdefghijklmnopqrstuvwx");
    files.set("ARCHITECTURE.md", "# Old\n\n## 4. Database\n\nPostgres.\n");
    await hub.addReferenceAssetToProject({ projectId: "tea", fileName: "shelf.png", mediaType: "image", userNotes: "Like this shelf." });
    // The reference is added at the end of the last section, after a blank line, and the owner's
    // text before it stays.
    expect(files.get("ARCHITECTURE.md")).toMatch(/Postgres\.\n\n- \*\*\[shelf\.png\]\(docs\/references\/ref_1_a\.png\)\*\* \(`image`\): Like this shelf\.\n$/);
    const compile = async () => {
      expect(await hub.compileThreeSsotPlans("tea")).toMatchObject({
        ok: true, filesUpdated: ["MASTER_PLAN.md", "ARCHITECTURE.md", "TRUTH_PLAN.md", "PROJECT_TRUTH.md"],
      });
      // What follows these two marks is cut off before comparing, so the two runs are compared by
      // the rest of their text.
      return [...files.values()].join("\n").replace(/(?:Architect:|Ledger —) .*/g, "");
    };
    const first = await compile();
    // Compiling reads its own output here. A section that it didn't recognise as its own would be
    // there twice.
    expect(await compile()).toBe(first);
    expect(files.get("MASTER_PLAN.md")).toContain("\n\nSells tea.\n\n## 1. Executive Summary & Scope\n");
    expect(files.get("MASTER_PLAN.md")).toContain("- [ ] Phase 1: Architecture, Data Models & Core Scaffolding\n");
    // The notes are quoted with their heading two levels deeper, so that it can't pass for a
    // section of the plan, and with the key in them masked.
    expect(files.get("MASTER_PLAN.md")).toContain("### Notes\n\nkey [REDACTED_SECRET_1]\n");
    expect(files.get("ARCHITECTURE.md")?.match(/shelf\.png/g)).toHaveLength(1);
    expect(files.get("ARCHITECTURE.md")).toContain("\n## 4. Database\n\nPostgres.\n");
    expect(files.get("TRUTH_PLAN.md")).toContain("## 2. Verified Milestone Checkpoints");

    // Only one section of each plan is the studio's, however the owner calls his own.
    const past = "## Milestones of last year\n\nShelves.\n";
    // This heading begins like the studio's own. Comparing only its first words would replace the
    // owner's shelves with the studio's list.
    files.set("ARCHITECTURE.md", `${files.get("ARCHITECTURE.md")}\n${past}`);
    files.set("MASTER_PLAN.md", `# Tea\n\n## Milestones\n\n- [ ] By hand\n\n${past}`);
    await compile();
    expect(files.get("ARCHITECTURE.md")).toContain(past);
    expect(files.get("MASTER_PLAN.md")).toContain(past);
    expect(files.get("MASTER_PLAN.md")?.match(/By hand/g)).toHaveLength(1);

    const authored = "# Mine\n\n- [ ] **Phase 1** Cart\n";
    files.set("MASTER_PLAN.md", authored);
    // The master plan counts as written by hand, so it is left out of the names: three files
    // instead of four.
    expect(await hub.compileThreeSsotPlans("tea")).toMatchObject({ message: expect.stringContaining("preserved authored"), filesUpdated: { length: 3 } });
    expect(files.get("MASTER_PLAN.md")).toBe(authored);
    writeFailure = "The disk is full.";
    // The master plan is left alone, so the first write that can fail is that of the architecture
    // plan.
    expect(await hub.compileThreeSsotPlans("tea")).toEqual({ ok: false, message: "ARCHITECTURE.md was not saved: The disk is full.", filesUpdated: [] });
  });

  it("take clips in, two at a time, and change no record when a write fails", async () => {
    // Both clips start before either has been written. They must take turns: if both read the same
    // text, the later write would drop the earlier clip.
    await Promise.all(["One", "Two"].map((title) => hub.clipWebResearchToProject({ title, url: "https://tea.test", content: ` ${title}. ` })));
    expect(files.get("RESEARCH.md")).toMatch(/^# Tea — .+\n\n### 🌐 One \(.+\)\n- \*\*Source URL\*\*: https:\/\/tea\.test\nOne\.\n\n### 🌐 Two .+\n.+\nTwo\.\n$/);
    const known = project()?.researchPlanExcerpt;
    writeFailure = "The disk is full.";
    expect(await hub.clipWebResearchToProject({ content: "Three" })).toEqual({ ok: false, message: "RESEARCH.md was not saved: The disk is full." });
    // The record follows only a write that succeeded, so it doesn't show a clip that the file
    // lacks.
    expect(project()?.researchPlanExcerpt).toBe(known);
    expect(await hub.readProjectFile("tea", "truth_plan.md")).toBe("");
    // The truth plan is also looked for under this name when the usual file is missing, and small
    // letters in the request make no difference.
    files.set("PROJECT_TRUTH.md", "old name");
    expect(await hub.readProjectFile("tea", "truth_plan.md")).toBe("old name");
  });
});

it("backs a project's chats up from their first message", async () => {
  const message = (id: string) => ({ id, role: "user" as const, content: id, timestamp: 1 });
  // The chat holds its second message itself, and its count says that one older message lies in
  // cold storage.
  const chat = { id: "c", title: "", projectId: "tea", botId: "", createdAt: 0, updatedAt: 0, provider: "", model: "", messages: [message("m2")], coldMessageCount: 1 };
  const projectsExportBackup = vi.fn(async () => ({ ok: true, message: "Saved." }));
  const cold = { chatColdAppend: vi.fn(), chatColdSearch: vi.fn(), chatColdLoadPage: async () => ({ messages: [message("m1")], hasMore: false, totalColdCount: 1 }) };
  setShellBridge({ projectsExportBackup, ...cold } as Partial<ShellBridge> as ShellBridge);
  chatStore.updateSessions(() => [chat]);
  expect(await hub.exportProjectBackup("tea", [chat])).toEqual({ ok: true, message: "Saved." });
  // The older message has to come first, so the backup holds the chat in its right order.
  expect(projectsExportBackup).toHaveBeenCalledWith(expect.objectContaining({ sessions: [expect.objectContaining({ messages: [message("m1"), message("m2")] })] }));
  const oak = await hub.upsertProjectFromIdentityLock({ projectName: "Oak" });
  // The same chat is handed in for another project. It belongs to "tea", so this backup has no
  // chats.
  await hub.exportProjectBackup(oak?.id ?? "", [chat]);
  expect(projectsExportBackup).toHaveBeenLastCalledWith(expect.objectContaining({ sessions: [] }));
});

it("asks Gemini about a reference without its key in the address, and does without a good answer", async () => {
  const key = "AIza-a-made-up-key-for-tests";
  await updateSettings((settings) => ({ ...settings, providers: { ...settings.providers, gemini_byok: { ...settings.providers.gemini_byok, apiKey: key } } }));
  // The palette is a number instead of a list, and the notes are missing. The answer is still
  // used: its summary is kept, and the other two are filled in. The variable is read when the
  // request is made, so a later value changes the next answer.
  let text = '{"summary":"A shelf","colorPaletteHex":7}';
  // The first part is marked as a thought and must be skipped, for joined with the second it would
  // no longer be JSON.
  const fetched = vi.fn<typeof fetch>(async () => Response.json({ candidates: [{ content: { parts: [{ text: "Hm", thought: true }, { text }] } }] }));
  vi.stubGlobal("fetch", fetched);
  const reference = { title: "Shelf", mediaType: "image", dataUrl: "data:image/webp;base64,AAAA", textContent: "SSN 512-34-6789" };
  expect(await hub.extractReferenceSpecWithGemini(reference)).toMatchObject({ summary: "A shelf", colorPaletteHex: { length: 3 }, apiOrSchemaNotes: [] });
  const [address, init] = fetched.mock.calls[0] ?? [];
  expect(String(address)).not.toContain(key);
  expect(new Headers(init?.headers).get("x-goog-api-key")).toBe(key);
  // The data address is split into its type and its content, which are sent as separate fields.
  expect(String(init?.body)).toContain('"inlineData":{"mimeType":"image/webp","data":"AAAA"}');
  expect(String(init?.body)).not.toContain("512-34-6789");
  text = "no JSON";
  // Without a readable answer the owner's notes serve as the summary, and the call doesn't reject.
  expect(await hub.extractReferenceSpecWithGemini({ ...reference, userNotes: "Oak" })).toMatchObject({ summary: "Oak" });
});

it("tells aloud how the project stands", async () => {
  vi.useFakeTimers({ now: 0, toFake: ["Date"] });
  await hub.acquireTurnBatonForCodingAgent({ projectId: "tea", milestoneTitle: "Cart" });
  // The third question differs from the first only in its capital and its question mark, so it
  // isn't queued again: the report counts two.
  for (const question of ["One?", "Two?", "one"]) await hub.enqueueArchitectureDecision({ question, optionA: { label: "Yes" }, optionB: { label: "No" } });
  await hub.appendNoteToProjectState("tea", "Buy cups");
  // The task began at 0, which must count as a start like any other: 65 seconds are told as 1
  // minute and 5 seconds.
  vi.setSystemTime(65_000);
  expect(hub.buildSpokenSitrepSummary()).toBe(
    '<vyra_speak emotion="serious" mode="tactical_brief"> Tactical sitrep for Tea. Platform is zerudoravoz in director mode. '
      + "Turn baton is currently held by CODING AGENT. Roadmap progress: 0 of 0 milestones complete. "
      + "Active task is Cart, elapsed time 1 minutes 5 seconds, watchdog status ON TRACK. 2 architectural decision is waiting in your non-blocking queue. "
      + "You also have 1 unread cross-project inbox notes. </vyra_speak>",
  );
  vi.useRealTimers();
});
