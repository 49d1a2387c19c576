// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { needsMissionChecklist, seedMissionChecklist } from "./checklist-seeds.ts";
import { compactWithLedger } from "./ledger-compaction.ts";
import { buildPinnedLedgerBlock } from "./ledger-prompt.ts";
import { markHarvestVerified, setMissionChecklist, syncMissionChecklist } from "./mission-checklist.ts";
import { addSessionConstraint, getMissionLedger, recordAuditedFile } from "./mission-ledger.ts";
import { recordUserStop, updateMissionLedgerForPrompt } from "./mission-lifecycle.ts";
import { setExecutionMode, setModeOfTask } from "../limits/execution-mode.ts";
import { setTaskAtWork, type TaskFacts } from "../limits/task-facts.ts";
import { checkSurgicalApiBudget, recordSurgicalApiSpend } from "./surgical-budget.ts";
import { distillWatchedVideo, recordWatchedVideo } from "./watched-videos.ts";

// ledger.mode says "plan" in both halves of this test. What differs is whether the mode was set
// for one task or chosen for the chat.
it("tells of the button that ends plan mode only where it stays", () => {
  const task = { sessionId: "mode", executionMode: "act" } as TaskFacts;
  setTaskAtWork(task);
  setModeOfTask(task, "plan");
  // The lookahead reaches to the end of that line, since the dot stops at a line break.
  expect(buildPinnedLedgerBlock("mode")).toMatch(/PLAN MODE (?!.*Proceed)/);
  setExecutionMode("plan");
  expect(buildPinnedLedgerBlock("mode")).toContain("until user clicks [⚡ Proceed & Execute]");
  // The mode and the task at work are shared by the whole module. Left as they are, they would put
  // the next tests in plan mode, where "ACT MODE" is expected.
  setExecutionMode("act");
  setTaskAtWork(null);
});

// Fills one ledger with something for nearly each section, then checks the text from both ends.
// The goal names reels and Messenger, which is what lets the watched videos appear without any
// hints.
it("writes the whole ledger for the model", () => {
  const userPrompt = "Export the 2025 reels list from Messenger and the Jobber quotes";
  const { missionId } = updateMissionLedgerForPrompt({ sessionId: "block", userPrompt });
  setMissionChecklist("block", seedMissionChecklist(userPrompt, "https://secure.getjobber.com/home"));
  // A stopped mission isn't active, so its checklist is withheld though the steps are still
  // stored. "continue" makes the same mission active again, and the steps come back below.
  recordUserStop("block", "user_stop");
  expect(buildPinnedLedgerBlock("block")).not.toContain("MISSION_CHECKLIST");
  updateMissionLedgerForPrompt({ sessionId: "block", userPrompt: "continue" });
  // This proves the sign-in step, the first of the two seeded ones. Its detail then shows up
  // twice: behind the step, and as the verified export.
  markHarvestVerified("block", { category: "browser_action", detail: "Signed in to Jobber" });
  addSessionConstraint("block", "Task filter: last year");
  recordAuditedFile("block", "src/a.ts");
  // One more than the 18 that the block lists, so that the line about earlier videos is needed.
  for (let index = 1; index <= 19; index++) recordWatchedVideo("block", { url: `https://fb.watch/v${index}`, topicSummary: "Roofs" });

  const lines = buildPinnedLedgerBlock("block").split("\n");
  // The first video has fallen out of the list, yet the numbers still count from it: the list
  // begins at #2.
  expect(lines.slice(0, 7)).toEqual([
    "<pinned_task_ledger>",
    "EXECUTION_MODE: ⚡ ACT MODE",
    `PRIMARY_GOAL [missionId=${missionId}, status=active]: ${userPrompt}`,
    "SESSION_CONSTRAINTS: Task filter: last year (said earlier: what he wants in his newest message goes first)",
    "WATCHED_VIDEOS_COUNT: 19 unique video(s) completed (DO NOT re-watch these):",
    "  ...(1 earlier videos also recorded in ledger)",
    '  #2 [fb.watch:v2] "Shared Video" — Roofs',
  ]);
  // Six lines come before the videos, and #2 to #19 take the next 18, so index 24 is the first
  // line after them.
  expect(lines.slice(24)).toEqual([
    "AUDITED_FILES (1): src/a.ts",
    "MISSION_CHECKLIST (1/2 verified — DO NOT call finish_task while any data_harvest step is [ ]):",
    "  [x] Authenticate into secure.getjobber.com in Docked Browser (or verify OAuth token) -> Signed in to Jobber",
    expect.stringMatching(/^ {2}\[ \] Run harvest_structured_web_data .* \(Window: 2025-01-01\.\.2025-12-31\) \[Rule: all_pages_/),
    "VERIFIED_SESSION_EXPORT: Signed in to Jobber",
    "</pinned_task_ledger>",
  ]);
  // The goal still speaks of reels, but an open accounting page outweighs that.
  expect(buildPinnedLedgerBlock("block", { currentUrl: "https://secure.getjobber.com/" })).not.toContain("WATCHED");
});

// Steps 0 to 8 are done, so the first open one is 9. The window begins one step before it and
// holds seven, 8 to 14. After "Step 9 " the pattern therefore wants six line ends: its own and
// those of 10 to 14. No warning stands behind the count, because none of these steps is a harvest.
it("shows the steps of a long mission that the work has come to", () => {
  syncMissionChecklist("long", Array.from({ length: 20 }, (_, index) => (
    { id: `s${index}`, step: `Step ${index}`, verification: "", status: index < 9 ? "done" as const : "pending" as const })));
  expect(buildPinnedLedgerBlock("long")).toMatch(/\(9\/20 verified\):\n {2}\[x\] Step 8.*\n {2}\[ \] Step 9 (?:.*\n){6}<\/pinned/);
});

// The goal names no service while the steps and the export do, so Jobber can get into the block
// through those alone.
it("hides what is about a site that was called off", () => {
  const sessionId = "cancelled";
  updateMissionLedgerForPrompt({ sessionId, userPrompt: "Export all the invoices" });
  setMissionChecklist(sessionId, seedMissionChecklist("Export all the Jobber invoices"));
  markHarvestVerified(sessionId, { entitySubstring: "login", detail: "Exported 3 Jobber invoices" });
  // The reason is read for sites as well: "leave Jobber" calls that service off. The stop alone
  // would hide the checklist, but the export is hidden because its summary names the scope.
  recordUserStop(sessionId, "user_stop", "leave Jobber");
  expect(buildPinnedLedgerBlock(sessionId)).not.toMatch(/CHECKLIST|EXPORT:/);
  expect(buildPinnedLedgerBlock(sessionId)).toContain("CANCELLED_DOMAINS_OFF_LIMITS: jobber (User");
});

// Each row holds a prompt, the open address and the ids of the steps to expect. An id without a
// status stands for a pending step. The two Jobber rows differ in the address alone: on the login
// page the sign-in is still to do, on the clients page it counts as verified.
it.each([
  ["export all my clients", "", ["chk_universal_harvest"]],
  ["get my clients from there", "https://secure.getjobber.com/login", ["chk_jobber_auth:pending", "chk_jobber_harvest"]],
  ["get my clients from there", "https://secure.getjobber.com/clients", ["chk_jobber_auth:verified", "chk_jobber_harvest"]],
  ["download the invoices, not from Jobber. Which are open?", "", ["chk_universal_harvest", "chk_answer_question"]],
  ["download my bank statements", "https://bank.test/", ["chk_universal_harvest"]],
  ["download the invoice and grab its total", "", []],
  ["compare the dashboard with Stripe", "", ["step_1:in_progress", "step_2"]],
  ["sign in to the portal", "", []],
  ["der csv export der preisliste hat kaputte umlaute, mach das heil", "https://shop.test/", []],
  ["take the client list and export it", "https://shop.test/", ["chk_universal_harvest"]],
  ["make a backup first, then update all plugins", "https://shop.test/", []],
  ["pull the latest changes and run the tests", "http://localhost:3000/", []],
  ["customers can't download their invoices", "", []],
])("seeds %j on %j with %j", (prompt, url, steps) => {
  // This holds for the rows with an empty list too: a prompt can need a checklist although no
  // steps can be seeded from its words.
  expect(needsMissionChecklist(prompt, url)).toBe(true);
  const seeded = seedMissionChecklist(prompt, url).map(({ id, status }) => `${id}:${status}`);
  expect(seeded).toEqual(steps.map((step) => (step.includes(":") ? step : `${step}:pending`)));
});

// The harvest is taken from the end of the list, since a sign-in step may stand before it. A
// backup of the account takes in visits and gets a start date that the prompt doesn't give; a
// prompt for invoices gets neither.
it("wants no more and no less of Jobber than the owner", () => {
  const harvestFor = (prompt: string) => seedMissionChecklist(prompt).at(-1);
  expect(harvestFor("Back up my Jobber account")).toMatchObject({ label: expect.stringContaining("Visits"), dateRangeStart: "2025-01-01" });
  const invoices = harvestFor("Export all the Jobber invoices");
  expect(invoices?.label).not.toContain("Visits");
  expect(invoices?.dateRangeStart).toBeUndefined();
});

// Talk of exporting isn't enough: the first prompt doesn't say which data, and the second asks
// about an export that is over.
it.each(["export data", "how many clients did you export?", "write a poem about the sea"])("needs no checklist for %j", (prompt) =>
  expect(needsMissionChecklist(prompt)).toBe(false),
);

// Months are widened to whole years: December 2026 to January 2027 runs from 2026-01-01 to
// 2027-12-31. "since" leaves the end open, "before" gives no dates at all, and a house number such
// as 3020 isn't taken for a year. The expected array has one entry, so these prompts must also
// seed exactly one step.
it.each([
  ["2024 and 2025", "2024-01-01", "2025-12-31"],
  ["from December 2026 to January 2027", "2026-01-01", "2027-12-31"],
  ["of 2025/26", "2025-01-01", "2026-12-31"],
  ["since 2025-03", "2025-01-01", undefined],
  ["since 2024", "2024-01-01", undefined],
  ["before 2025", undefined, undefined],
  ["2025 and 2025", "2025-01-01", "2026-12-31"],
  ["of 3020 Elm Street", undefined, undefined],
])("reads the dates of %j", (years, dateRangeStart, dateRangeEnd) =>
  expect(seedMissionChecklist(`export the invoices ${years}`)).toMatchObject([{ dateRangeStart, dateRangeEnd }]),
);

// Each content is one digit repeated 1801 times, just past the limit of 1800, so it has to be cut.
// Five messages go in and five come out, since the restoration takes the place of the oldest.
it("puts the ledger and the last messages in place of a long history", () => {
  const message = (id: number) => ({ id: `${id}`, role: "user" as const, content: `${id}`.repeat(1801), timestamp: id, attachments: [] });
  const { compactedMessages, summaryBanner } = compactWithLedger("compact", [1, 2, 3, 4, 5].map(message));
  expect(compactedMessages.map(({ id }) => id)).toEqual([expect.stringMatching(/_compact_ledger$/), "2", "3", "4", "5"]);
  expect(compactedMessages[0]?.content).toContain("(Compact #1)]\n<pinned_task_ledger>");
  // toEqual would notice an empty attachments array, so this also proves that the field is gone.
  expect(compactedMessages[1]).toEqual({ id: "2", role: "user", content: `${"2".repeat(1200)}\n...\n${"2".repeat(450)}`, timestamp: 2 });
  expect(summaryBanner).toContain("Compact #1)** — Preserved pinned goal, 0 session");
});

// Two sessions keep the limits apart: "money" passes the ceiling with two calls, "calls" passes
// the cap without spending anything.
it("holds the paid reviewer to its calls and its money", () => {
  const spend = (sessionId: string, costUsd: number) => recordSurgicalApiSpend(sessionId, { mode: "plan_audit", costUsd });
  spend("money", 0.1);
  // Plain addition of 0.1 and 0.2 gives 0.30000000000000004, so the sum has to be rounded for this
  // to hold.
  expect(spend("money", 0.2).spendUsd).toBe(0.3);
  // The same $0.30 is allowed here and refused on the next line: the $0.25 ceiling is held against
  // a check with isPersonalByok.
  expect(checkSurgicalApiBudget("money").allowed).toBe(true);
  expect(checkSurgicalApiBudget("money", { isPersonalByok: true }).reason).toContain("ceiling reached ($0.3000 / $0.25 for money).");
  // A cost that is no number adds nothing to the sum, but the call still counts. Recording doesn't
  // stop at the cap, and of the 21 calls the history keeps 20.
  for (let call = 0; call < 21; call++) spend("calls", Number.NaN);
  expect(checkSurgicalApiBudget("calls").reason).toContain("call cap reached (21/3 calls for calls).");
  expect(checkSurgicalApiBudget("calls", { explicitlyApproved: true }).allowed).toBe(true);
  expect(getMissionLedger("calls")).toMatchObject({ surgicalApiSpendUsd: 0, surgicalApiHistory: { length: 20 } });
});

// The report is made long enough for the model to be asked. Title and takeaway come from its
// answer, the topic from the transcript with its line breaks folded into single spaces.
it("has the local model distil long video reports, and does without it", async () => {
  const rawVideoReport = `VIDEO TITLE: Roof repair\nSPOKEN AUDIO TRANSCRIPT (en):\nFirst\n  line\n${"word ".repeat(200)}`;
  const video = { sessionId: "videos", videoUrl: "https://youtu.be/a", rawVideoReport };
  const runLocalOllamaStep = vi.fn(async () => ({ ok: true, text: "TITLE: Flashing\nTAKEAWAY: Use lead" }));
  const online = { getProfile: () => ({ ollamaOnline: true }), runLocalOllamaStep };
  const { compactObservationReport } = await distillWatchedVideo(video, online);
  expect(compactObservationReport.split("\n").slice(1, 6)).toEqual([
    "• Canonical Key: youtube:a",
    "• URL: https://youtu.be/a",
    "• Title: Flashing",
    expect.stringMatching(/^• Topic: First line word word/),
    "• Key Takeaway: Use lead",
  ]);

  // When the model fails, the receipt is still written, with the title from the report itself and
  // an empty takeaway.
  runLocalOllamaStep.mockRejectedValueOnce(new Error("busy"));
  expect((await distillWatchedVideo(video, online)).receipt).toMatchObject({ title: "Roof repair", keyTakeaway: "" });
  await distillWatchedVideo({ ...video, rawVideoReport: "short" }, online);
  // One call succeeded and one was rejected; the short report made none. All three went to the
  // same address, so a single receipt remains.
  expect(runLocalOllamaStep).toHaveBeenCalledTimes(2);
  expect(Object.keys(getMissionLedger("videos").watchedVideos)).toEqual(["youtube:a"]);
});
