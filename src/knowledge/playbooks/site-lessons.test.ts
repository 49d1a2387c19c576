// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { setTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { captureApiRecipe } from "./api-recipes.ts";
import { composeSkillStepsForPrompt, deriveParameterizedSkills } from "./parameterized-skills.ts";
import { maxStepRepairsPerRun, rememberMissedTrigger, stageSelfHealedStepRepair, stageSelfHealedTrigger } from "./playbook-healing.ts";
import { findVerifiedPlaybookForUrl } from "./playbook-lookup.ts";
import { markRoutePlaybooksFailed, recordPlaybookOutcome } from "./playbook-outcomes.ts";
import { listStoredPlaybooks, upsertSitePlaybook } from "./playbook-store.ts";
import { captureSubTabCandidate, keepStepsApart, promoteRouteCandidate, recentStepsOn, recordRouteCandidateStep } from "./route-candidates.ts";

/** Candidates and trails live as long as the page, so each test has its own site. */
let site = "";
/**
 * Raised before each test, so the first one works on site1.test and no two share a host.
 */
let sites = 0;
/**
 * Each click carries the same selector, "click", so a test can tell whether a selector is kept or
 * only the label counts.
 */
const click = (path: string, exactText: string) => recordRouteCandidateStep({ url: site + path, action: "click", exactText, cssSelector: "click" });
const promote = (path: string) => promoteRouteCandidate(site + path, "url_progressed");
const labels = (playbook: { stepsJson: { exactText?: string }[] } | null | undefined) => playbook?.stepsJson.map(({ exactText }) => exactText);

// Clearing the storage takes away the playbooks, but not the candidates and trails held in memory.
// The new host keeps those of an earlier test out of this one.
beforeEach(() => {
  localStorage.clear();
  sites += 1;
  site = `https://site${sites}.test`;
});

describe("a way through the pages of a site", () => {
  it("is proved with the steps that led to its page, and outlives a single click there", () => {
    // B is pressed twice in a row and counts once: the way reads A, B, C.
    ["A", "B", "B"].forEach((name) => click("/", name));
    click("/list", "C");
    expect(promote("/list")).toMatchObject({ status: "verified", intentCategory: "route:/list", successCount: 2, confirmationSignal: "url_progressed" });
    expect(labels(listStoredPlaybooks()[0])).toEqual(["A", "B", "C"]);
    // Only D is recorded an hour ahead; the clock is real again before the promotion. D must
    // neither replace the three proved steps nor join them.
    vi.useFakeTimers({ now: Date.now() + 3_600_000 });
    click("/list", "D");
    vi.useRealTimers();
    const again = promote("/list");
    // The second promotion adds one success to the two that the first gave, and hands back the
    // stored steps.
    expect([labels(again), again?.successCount]).toEqual([["A", "B", "C"], 3]);
    // Each click gave a selector, and none may be left in what is stored.
    expect(again?.stepsJson.every(({ cssSelector }) => cssSelector === undefined)).toBe(true);
  });

  it("keeps its last ten steps, and its own candidate", () => {
    // One step more than a way holds: S1, the oldest, falls out, and S2 to S11 stay in order.
    for (let step = 1; step <= 11; step += 1) click("/", `S${step}`);
    expect(labels(promote("/other"))).toEqual(["S2", "S3", "S4", "S5", "S6", "S7", "S8", "S9", "S10", "S11"]);
    // The clicks were made on "/", but the way was promoted for "/other", so "/" has nothing of
    // its own to promote.
    expect(promote("/")).toBeNull();
  });

  it("keeps each step, whatever the page calls its buttons, and is none with a step that nobody could take again", () => {
    // Labels that read like refusals, payments or whole questions must pass unchanged, both in the
    // promoted way and in the stored one.
    const names = ["Continue without an account", "Pay first, then choose", "Do you want to keep the three free months?", "Export"];
    for (const name of names) click("/", name);
    expect(labels(promote("/"))).toEqual(names);
    expect(labels(listStoredPlaybooks()[0])).toEqual(names);
    // A promotion leaves the trail as it was; all four steps can still be read.
    expect(recentStepsOn(site)).toHaveLength(4);
    // A selector alone doesn't make a step repeatable. The click without a label empties the whole
    // trail, from four steps to none, as a way with a gap would lead elsewhere.
    click("/", "");
    expect(recentStepsOn(site)).toEqual([]);
  });

  it("is another one for each company whose app runs at the same address of this computer", () => {
    site = "http://localhost:3000";
    // The address is the same for both companies, so only the task at work tells them apart. The
    // trail has to be cut at each change, or one company's clicks would begin the other's way.
    const workFor = (companyName: string) => {
      setTaskAtWork({ project: { name: companyName, companyName, path: `/work/${companyName}` } } as TaskFacts);
      keepStepsApart({});
    };
    // Looked up anew at each call, as the answer depends on the company at work at that moment.
    const known = () => labels(findVerifiedPlaybookForUrl(`${site}/bills`));
    workFor("Tea");
    ["Bills", "Search bills", "Open"].forEach((name) => click("/bills", name));
    promote("/bills");
    workFor("Bikes");
    click("/bills", "Export");
    promote("/bills");
    // Two failures while Bikes is at work end its way to the page. That of Tea has the same
    // address and must come through untouched, which the last lookup shows.
    for (let failure = 0; failure < 2; failure += 1) markRoutePlaybooksFailed(`${site}/bills`);
    expect([known(), composeSkillStepsForPrompt(`${site}/bills`, "Find the bill")]).toEqual([undefined, null]);
    workFor("Tea");
    expect(known()).toEqual(["Bills", "Search bills", "Open"]);
    // The task at work is shared by the whole module and beforeEach doesn't reset it, so it would
    // reach into the tests that follow.
    setTaskAtWork(null);
  });

  // The label becomes the end of the category, in small letters with an underscore for the space.
  // One of signs alone leaves no name to keep, so there is no candidate.
  it.each([["Past orders", "subtab:/me:past_orders"], ["›", undefined], ["!!", undefined]])("through the tab %s is %s", (tabLabel, category) => {
    expect(captureSubTabCandidate({ tabLabel, rawUrl: `${site}/me` })?.intentCategory).toBe(category);
  });
});

it("puts together what a prompt asks for from the steps that are known of such pages", () => {
  // "Next page" belongs to no skill that the prompts below ask for, and must not turn up in an
  // answer.
  const stepsJson = ["Date range", "Status", "Export", "Next page"].map((exactText) => ({ action: "click", exactText }));
  deriveParameterizedSkills(upsertSitePlaybook({ domain: site.slice(8), urlPathPattern: "/reports/sales", stepsJson }));
  const found = composeSkillStepsForPrompt(`${site}/reports/tax`, "export last 30 days of paid invoices as csv");
  expect(found?.matchedSkills).toEqual(["skill:date_filter", "skill:status_filter", "skill:open_export_and_download"]);
  // The steps come in the order in which they were recorded, though the prompt names the export
  // first. Date and export carry what to choose next; the status step carries nothing.
  expect(found?.composedSteps.map(({ exactText, popoverFollowUpIntent }) => [exactText, popoverFollowUpIntent])).toEqual([
    ["Date range", "last 30 days"], ["Status", undefined], ["Export", "CSV|Export"],
  ]);
  // An array in toMatchObject must also match in length, so this proves that the date step comes
  // alone.
  expect(composeSkillStepsForPrompt(`${site}/reports/tax`, "this week's sales")?.composedSteps).toMatchObject([{ popoverFollowUpIntent: "this week" }]);
  expect(composeSkillStepsForPrompt(`${site}/reports/tax`, "Print it as a PDF")?.composedSteps).toMatchObject([{ popoverFollowUpIntent: "PDF|Export" }]);
  expect(composeSkillStepsForPrompt(`${site}/reports/tax`, "who owes us most?")).toBeNull();
});

it("shows the way to a list by what filters it, and by no button that changes something", () => {
  // A leading "#" marks a field that is typed into; it is cut off before the name is stored. Other
  // names are clicks.
  const learn = (...names: string[]) => deriveParameterizedSkills(upsertSitePlaybook({
    domain: site.slice(8), urlPathPattern: "/invoices", stepsJson: names.map((name) => ({ action: name.startsWith("#") ? "type" : "click", exactText: name.slice(name.startsWith("#") ? 1 : 0) })),
  })).map(({ subSkillType }) => subSkillType);
  // "Mark as paid" contains a status but changes a record. Beside such buttons even "Due date" is
  // a field of a form and no filter; next to "Paid" it counts as one.
  expect(learn("Mark as paid", "Save draft", "#Due date")).toEqual([]);
  expect(learn("Paid", "#Due date")).toEqual(["skill:status_filter", "skill:date_filter"]);
});

// The query's key stays and its value becomes ":id". A POST is kept where its GraphQL text is a
// query, not where it is a mutation.
it.each([
  ["/api/invoices?customer=Ana", "GET", "", "/api/invoices?customer=:id"],
  ["https://elsewhere.test/api/invoices", "GET", "", undefined],
  ["/logo.svg", "GET", "", undefined],
  ["/graphql", "POST", '{"operationName":"List","query":"query List { a }","variables":{"name":"Ana"}}', "/graphql"],
  ["/graphql", "POST", '{"query":"mutation Drop { a }"}', undefined],
  ["/api/invoices", "DELETE", "", undefined],
])("of the call %s by %s %s it keeps %s", (requestUrl, method, postBody, endpointPath) => {
  expect(captureApiRecipe({ pageUrl: `${site}/list`, requestUrl, method, postBody })?.endpointPath).toBe(endpointPath);
  // The raw storage is searched, as the name stands in the first call's address and in the fourth
  // one's variables, and may survive in neither.
  expect(localStorage["vyra_site_api_recipes_v1"] ?? "").not.toContain("Ana");
});

describe("a repair", () => {
  const learn = () => upsertSitePlaybook({
    domain: site.slice(8), urlPathPattern: "/list", intentCategory: "print_list", localOnly: true,
    stepsJson: ["Lists", "Print"].map((exactText) => ({ action: "click", exactText, tagName: "a" })),
  });
  const stored = (hash: string) => listStoredPlaybooks().find(({ playbookHash }) => playbookHash === hash);

  it("is taken over with the second run in a row, and taken back after two failures", () => {
    const { playbookHash } = learn();
    // The way has two steps, so index 9 lies beyond its end; the repair then lands on the last
    // one, "Print". What a test gives in "more" overrides the defaults.
    const repair = (exactText: string, more: { stepIndex?: number; sessionRepairCount?: number; pageTitle?: string } = {}) => stageSelfHealedStepRepair({
      rawUrl: `${site}/list`, playbookHash, stepIndex: 9, repairedStep: { action: "click", exactText }, confirmationSignal: "url_progressed",
      sessionRepairCount: 0, ...more,
    });
    // Another label in between starts the count again, so none of these three is a second run in a
    // row. The fourth call, "PDF" after "PDF", is.
    expect(["PDF", "Save", "PDF"].map((name) => repair(name).consecutiveCleanRuns)).toEqual([1, 1, 1]);
    expect(repair("PDF")).toMatchObject({ promoted: true, repairCountUsed: 1, healedMacro: { playbookVersion: 2, localOnly: true } });
    expect(labels(stored(playbookHash))).toEqual(["Lists", "PDF"]);
    // The second failure brings back the steps from before the repair and sets the failures to 0,
    // so the old way starts afresh.
    for (let run = 0; run < 2; run += 1) recordPlaybookOutcome(playbookHash, false);
    expect([labels(stored(playbookHash)), stored(playbookHash)?.failCount]).toEqual([["Lists", "Print"], 0]);

    // A title that belongs to a waiting page shows nothing of the site, so the repair isn't staged
    // and uses up none of the run's repairs.
    expect(repair("PDF", { pageTitle: "Just a moment..." })).toMatchObject({ staged: false, reason: "transient_wall_rejected", repairCountUsed: 0 });
    expect(repair("PDF", { sessionRepairCount: maxStepRepairsPerRun })).toMatchObject({ staged: false, escalateToCloudTeacher: true });
  });

  it("of a way's beginning keeps the rest of it, its key and its place", () => {
    const { playbookHash } = learn();
    const repair = () => stageSelfHealedTrigger({
      rawUrl: `${site}/list`, repairedStep: { action: "click", exactText: "All lists" }, confirmationSignal: "table_extracted",
    });
    // Without a remembered miss, nothing tells which way the new first step belongs to.
    expect(repair().staged).toBe(false);
    expect(rememberMissedTrigger({ rawUrl: `${site}/list`, playbookHash, missedLabel: "Lists" })).toBe(true);
    // The calls run from left to right: the first stages the repair, the second takes it over.
    expect([repair().promoted, repair().promoted]).toEqual([false, true]);
    expect(stored(playbookHash)).toMatchObject({ failCount: 0, localOnly: true, playbookHash });
    // The repair gives no tag name; the "a" comes from the step that it replaces.
    expect(stored(playbookHash)?.stepsJson[0]).toMatchObject({ exactText: "All lists", tagName: "a" });
    expect(labels(stored(playbookHash))).toEqual(["All lists", "Print"]);
  });
});
