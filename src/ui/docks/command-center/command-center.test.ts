// @vitest-environment happy-dom
import { act, createElement } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, test } from "vitest";
import type { AtlasIndex, MasterPlanFile } from "#common/operations/atlas-operations.ts";
import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { AtlasNode, AtlasSection } from "#workbench/atlas/atlas-types.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { initialsOf } from "../../bots/stage/bot-sign.ts";
import { dockProgress, listDockEntries, type BotDockEntry } from "./bots/bot-dock-entry.ts";
import { placesOf, selectionOfSection } from "./inspected-section.ts";
import { initializeMissingPlans } from "./plans/master-plan-actions.ts";
import { settlePlanDraft, usePlanDraft } from "./plans/plan-drafts.ts";
import { findUnreflectedRoutes, planSkeleton, projectNameOf, syncDirective } from "./plans/master-plan-texts.ts";

/**
 * A plan that exists and is empty, unless `more` says otherwise. `more` is spread last, so it wins
 * over these defaults.
 */
const plan = (key: string, fileName: string, more: Partial<MasterPlanFile> = {}): MasterPlanFile => ({ key, fileName, exists: true, content: "", ...more });
/**
 * The master plan names one route in running text and one inside a Markdown link, so that both
 * ways of writing are tried by the route test below.
 */
const plans = [
  plan("master", "MASTER_PLAN.md", { content: "The way leads from /cart to [the list](/products)." }), plan("architecture", "ARCHITECTURE_PLAN.md"),
  plan("truth", "TRUTH_PLAN.md"), plan("theme", "THEME_GUIDE_PLAN.md"),
];
/**
 * Copies the plans it changes, so the shared list stays whole for the other tests.
 */
const missing = (...keys: string[]) => plans.map((one) => (keys.includes(one.key) ? { ...one, exists: false } : one));

it("has the agent bring together what is missing, what has drifted and what no plan names", () => {
  // Drops the heading line, so its wording can change without breaking this test.
  const lines = (text: string) => text.split("\n").slice(1);
  expect(lines(syncDirective("", plans, []))).toEqual([
    'Audit and synchronize all 4 Master Plans (MASTER_PLAN.md, ARCHITECTURE_PLAN.md, TRUTH_PLAN.md, THEME_GUIDE_PLAN.md) for "".',
    "All 4 plan files exist.", "No timestamp drift detected.", "All top-level Atlas routes are reflected in MASTER_PLAN.md.",
  ]);
  // Two plans are missing and a third has drifted, so both findings must show up in one text.
  const drifting = missing("truth", "theme").map((one) => (one.key === "master" ? { ...one, driftWarning: "Old." } : one));
  // Ten routes are two more than the text lists: /0 to /7 are named, /8 and /9 are left out.
  const routes = Array.from({ length: 10 }, (_, index) => `/${index}`);
  expect(lines(syncDirective("Shop", drifting, routes)).slice(1)).toEqual([
    "Missing plans to create: TRUTH_PLAN.md, THEME_GUIDE_PLAN.md", "Detected drift:", "- MASTER_PLAN.md: Old.",
    "Routes discovered in 3D Atlas not yet referenced in MASTER_PLAN.md: /0, /1, /2, /3, /4, /5, /6, /7",
  ]);
});

it("knows which pages the master plan leaves out", () => {
  // Only "/car" may remain. "/" and the empty route are too short, "/later" is a ghost, and the
  // other two are named in the plan. "/car" does occur in the text, but only as the beginning of
  // "/cart".
  const sections = [["/"], ["/cart"], ["/car"], ["/products"], ["/later", "ghost"], [""]].map(([route, status = "built"]) => ({ route, status }));
  expect(findUnreflectedRoutes({ sections } as AtlasIndex, plans)).toEqual(["/car"]);
});

it("begins a plan with its scope", () => {
  // The plan has no title here, so the name comes from the folder. The backslash at the end leaves
  // an empty last part, which must be passed over to reach "shop".
  expect(planSkeleton("TRUTH_PLAN.md", projectNameOf("", "C:\\work\\shop\\"), new Date("2026-03-01T23:30:00Z"))).toBe(
    "# TRUTH_PLAN.md — shop\n\n> Initialized by Vid Ovir (4-Plan Supervisor) on 2026-03-01.\n\n## Authoritative Scope\n" +
      "- [ ] Document active routes, invariants, and verification gates here.\n",
  );
});

// Each row gives the missing plans, a piece of the expected notice, and the files that went
// through the save call. A theme taken from the styles leaves that last list empty, because the
// extraction call writes it by itself.
test.each([
  ["none", [], null, []],
  ["the theme, from the styles", ["theme"], "Vid Ovir initialized 1 missing", []],
  ["the theme, without styles", ["theme"], "Vid Ovir initialized 1 missing", ["THEME_GUIDE_PLAN.md"]],
  ["two, of which one can't be written", ["master", "truth"], "Vid Ovir initialized 1 missing Master Plan file(s) with DLP protection. Full", ["MASTER_PLAN.md"]],
  ["one that can't be written", ["truth"], "Full", []],
] as const)("missing plans are written: %s", async (name, keys, said, files) => {
  const written: string[] = [];
  const offered: Partial<ShellBridge> = {
    atlasSaveMasterPlan: async ({ fileName, content }) => {
      // The truth plan stands for a file that can't be written. It is refused before `written` is
      // added to, so the list holds successful saves only.
      if (fileName === "TRUTH_PLAN.md") return { ok: false, error: "Full" };
      written.push(fileName);
      return { ok: true, dlpRedactionCount: 0, written: { fileName, content } };
    },
    // The name of the case decides the answer: only a name with "without" in it makes the
    // extraction fail. Keep that word when renaming a case.
    atlasExtractThemePlan: async () => (name.includes("without") ? { ok: false, error: "No styles" } : { ok: true, markdown: "", scannedFiles: 1, extractedVarCount: 0, extractedColorCount: 0 }),
  };
  setShellBridge(offered as ShellBridge);
  const notice = await initializeMissingPlans("/shop", missing(...keys), { projectName: "Shop", template: "" });
  // For `null` the `&&` yields `null` itself, so the first case demands that there be no notice at
  // all. The others need only contain the text.
  expect(notice?.text ?? null).toEqual(said && expect.stringContaining(said));
  expect(written).toEqual(files);
});

it("shows bots and the coding programs that are there, with how far each is", () => {
  const program = (platform: string, isConnected: boolean) => ({ platform, isConnected, label: `${platform} IDE` }) as BridgeProgram;
  // Two connected programs of one platform must become a single entry, and the one that isn't
  // connected must not appear. The bot comes first.
  const entries = listDockEntries([{ id: "ann", name: "Ann", icon: "🍵" } as BotRecord], [program("cursor", true), program("cursor", true), program("vscode", false)]);
  expect(entries.map(({ id, isExternalMcp }) => [id, isExternalMcp])).toEqual([["ann", false], ["cursor", true]]);
  const progress = (...statuses: string[]) => dockProgress({ autonomousChecklist: statuses.map((status) => ({ status })) } as unknown as BotDockEntry);
  // Three of four steps done give 75. An empty checklist must give 0 and not the NaN of a division
  // by zero.
  expect([progress("done", "done", "done", "pending"), progress()]).toEqual([75, 0]);
  // The double space must not count as an empty word, and a third word adds no letter.
  expect([initialsOf("vyra  bot extra"), initialsOf("")]).toEqual(["VB", ""]);
});

/**
 * `b.ts` stands in both parts on purpose: a selection made from this section must list it once.
 */
const section = (id: string, status: AtlasSection["status"], progressPct = 50): AtlasSection => ({
  id, title: id, route: `/${id}`, status, progressPct,
  subsections: [{ id: `${id}-a`, title: "A", files: ["a.ts", "b.ts"] }, { id: `${id}-b`, title: "B", files: ["b.ts"] }],
});

it("shows a section of the board as the map would", () => {
  // 100 and 99 lie on either side of the line between a tested section and one that still needs
  // testing.
  const statuses = [section("x", "fault"), section("x", "built", 100), section("x", "built", 99), section("x", "coding"), section("x", "ghost")];
  expect(statuses.map((one) => selectionOfSection(one).status)).toEqual(["fault", "complete_tested", "needs_testing", "partially_coded", "planning"]);
  expect(selectionOfSection(section("cart", "fault"))).toMatchObject({ files: ["a.ts", "b.ts"], hasRuntimeFault: true, description: "2 sub-views · Route /cart" });
});

it("finds what a bot has, also a part of a section and one that has another id by now", () => {
  const part = { id: "pay", title: "Pay", route: "/cart/pay", files: [], children: [] } as Partial<AtlasNode> as AtlasNode;
  // "pay" is only a node below "cart" and no section, so it can be found only by searching the
  // tree.
  const map = { sections: [section("cart", "built")], nodes: { orb: [], human_tree: [{ ...part, id: "cart", children: [part] }], architecture: [] } };
  // One assignment for each way: the first is found as a node by its id, the second by its route
  // since its id is unknown, and the third by neither, so it drops out.
  const found = placesOf([{ sectionId: "pay", route: "/cart/pay" }, { sectionId: "folder:cart", route: "/cart" }, { sectionId: "gone", route: "" }], map);
  expect(found.map(({ id }) => id)).toEqual(["pay", "cart"]);
});

it("keeps what the owner types into a plan while it is being saved, and loses none of it without a question", async () => {
  // React expects this flag wherever `act` is used, and warns without it.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  // `dispatchEvent` returns false once a listener has called `preventDefault`, which is how the
  // page asks before leaving. The event must be cancelable, or that call would have no effect.
  const isAskedOnLeaving = () => !dispatchEvent(new Event("beforeunload", { cancelable: true }));
  let [draft, change] = [undefined, () => {}] as ReturnType<typeof usePlanDraft>;
  // Hands the hook's result out to the test at each render, so `draft` and `change` are current
  // after every `act`.
  const Editor = () => void ([draft, change] = usePlanDraft("/tea", "TRUTH_PLAN.md"));
  await act(async () => createRoot(document.createElement("div")).render(createElement(Editor)));
  await act(async () => change({ text: "Green tea and", basedOn: "" }));
  // The save finishes with an older text than the draft holds. The draft must stay and count from
  // "Green tea" on, so leaving still raises the question.
  await act(async () => settlePlanDraft("/tea", "TRUTH_PLAN.md", "Green tea", "Green tea"));
  expect([draft, isAskedOnLeaving()]).toEqual([{ text: "Green tea and", basedOn: "Green tea" }, true]);
  // Now the saved text is the draft's text, so the draft goes away and the question with it.
  await act(async () => settlePlanDraft("/tea", "TRUTH_PLAN.md", "Green tea and", "Green tea and"));
  expect([draft, isAskedOnLeaving()]).toEqual([undefined, false]);
});
