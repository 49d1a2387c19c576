/*
 * Turns a project's plans and known routes into a list of test cases. buildE2eQaPlan gathers the
 * plan texts, lets routeFinder learn which paths count as pages, picks the routes for the scope
 * and has casesOfPage write cases for each of the first ones. Later routes share a single case,
 * and pages of the sales chain get one more that runs through them. Cases get their ids at the
 * end, when their order is settled, and start as pending. Some of their wording is read again by
 * takeTrial, so it isn't free text.
 */
import { createId } from "#common/ids.ts";
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { hasName } from "#common/text/has-name.ts";
import { parsePlanCheckboxes } from "../plan-checklist.ts";
import { resolveProjectServerTargets } from "../release/server-targets.ts";
import { appPathsIn, localAddressesIn, pathLetters, pathStart } from "./app-paths.ts";
import { canonicalizeQaRoute, pathIn } from "./qa-routes.ts";

export interface E2eTestAssertions {
  uiInteractionOk: boolean;
  network2xxOk: boolean;
  postReloadDbPersisted: boolean;
  cleanupVerified: boolean;
  /**
   * Absent if the tester said nothing of it. In a "negative_validation" case, true stands in for
   * the 2xx answer.
   */
  negativeGuardOk?: boolean;
  /**
   * Stored as 0 or more. Anything above 0 turns a pass into a failure, as does httpFailureCount.
   */
  consoleErrorCount: number;
  httpFailureCount: number;
}

export interface E2eQaTestCase {
  /** "TC-01" */
  id: string;
  module: string;
  title: string;
  route: string;
  /** "crud_workflow", "workflow_chain" and "db_persistence_reload" must prove that something was stored. */
  kind: string;
  sourcePlanRef: string;
  requiresMutation: boolean;
  /**
   * If true, a result that doesn't mention cleanup counts as not cleaned up, and the case is
   * listed among those that may have left records.
   */
  requiresCleanup: boolean;
  syntheticPayload?: Record<string, unknown>;
  /**
   * takeTrial reads the routes of a case from steps that are exactly "Open " and a path. With more
   * words in such a step, it would miss that page.
   */
  steps: string[];
  /**
   * Compared as a whole with opensWithoutError to tell whether opening the page is proof enough.
   */
  expectedOutcome: string;
  status: "pending" | "passed" | "failed" | "blocked" | "skipped";
  /**
   * Absent until a first result is recorded, whatever its status.
   */
  assertions?: E2eTestAssertions;
  findings?: string;
  reproductionSteps?: string[];
  checkedAt?: string;
  /** Nobody calls it passed who hasn't begun a new test. */
  isSeenByStudio?: true;
}

/** What a page is to do of which no plan speaks. */
export const opensWithoutError = "The page shows its content without any error.";

/** A test of the whole app, as a user would go through it. */
export interface E2eQaPlan {
  runId: string;
  /** Every record that the run makes carries it. */
  syntheticTag: string;
  projectName: string;
  projectPath: string;
  testServerUrl: string;
  /** "" for none. */
  liveServerUrl: string;
  scope: "milestone" | "full_suite";
  targetMilestoneTitle?: string;
  /**
   * Just the plans that had any text.
   */
  sourcePlansUsed: string[];
  testCases: E2eQaTestCase[];
  createdAt: string;
  updatedAt: string;
  finalizedAt?: string;
}

export interface E2eQaPlanRequest {
  projectInfo: SyncedProjectInfo | null;
  masterPlanMarkdown: string;
  architecturePlanMarkdown: string;
  truthPlanMarkdown: string;
  activeWorkspacePlanMarkdown?: string | undefined;
  scope: E2eQaPlan["scope"];
  targetMilestoneTitle?: string | undefined;
  explicitTargetRoutes?: readonly string[] | undefined;
}

/**
 * The id depends on the place in the finished list, so the functions that write cases leave it
 * out.
 */
type NewTestCase = Omit<E2eQaTestCase, "id" | "status">;

interface PlanText {
  name: string;
  text: string;
}

/**
 * Routes past this number get no cases of their own but share one.
 */
const mostRoutes = 12;
/**
 * First parts of paths that count as pages even if the project's own list doesn't have them.
 */
const appParts = [
  "dashboard", "admin", "field", "portal", "settings", "onboarding", "app", "workspace", "clients", "jobs", "quotes", "invoices",
  "accounting", "payroll", "leads", "requests", "schedule", "billing",
];
/** Pages with these names keep records, whatever the plans say of them. */
const recordPages = /\/(?:clients|jobs|quotes|invoices|leads|requests)$/;
/** Each comes out of the one before. */
const salesChain = ["/leads", "/requests", "/quotes", "/jobs", "/invoices"];
/** Coding programs write the plans in their owner's language. */
const writingWords = new RegExp(`(?<!\\p{L})(?:${[
  "add|creat|delet|edit|enter|fill|new|record|regist|remov|sav|stor|submit|updat|upload",
  "an(?:ge)?leg|bearbeit|erfass|erstell|hinzuf|lösch|speicher|ajout|cré|enregistr|modifi|supprim|añad|crea|elimin|guarda",
].join("|")})`, "iu");
/** Names of a project's folders: "/src/cart" is no page. Neither is "$20 /month". */
const folders = "api|assets|bin|components|dev|docs|etc|home|lib|node_modules|opt|public|scripts|src|tests?|tmp|usr|utils|var";
/**
 * Gives the first part of a path. "/docs" is left out, but "/docs-old" isn't, since a folder's
 * name must end there to count. The last lookahead drops files: "/readme.md" gives nothing, while
 * "/cart." at the end of a sentence gives "cart".
 */
const namedPage = new RegExp(`${pathStart}(?<!\\d )/(?!(?:${folders})(?![${pathLetters}]))(\\p{L}[${pathLetters}]*)(?![${pathLetters}]*\\.\\w)`, "giu");

type FindRoutes = (text: string) => string[];

/** Finds the app's routes that a plan names: those that begin like one of its pages, or like pages of most apps. Where no page is known, its plans tell. */
function routeFinder(pages: readonly string[], plans: readonly PlanText[]): FindRoutes {
  // "/clients/new" gives "clients". Parts such as ":id" or "[id]" are dropped, as appPathsIn puts
  // the words into a pattern unescaped, where brackets would change its meaning. "/" gives "",
  // which fails the same test.
  const ownParts = pages.length > 0
    ? pages.map((page) => decoded(pathIn(page).split("/")[1] ?? "")).filter((part) => /^[\p{L}\p{M}\w-]+$/u.test(part) && part !== "api")
    : plans.flatMap(({ text }) => [...text.matchAll(namedPage)].map(([, part = ""]) => part));
  const parts = [...new Set([...appParts, ...ownParts])];
  return (text) => [...new Set([...appPathsIn(text, parts), ...localAddressesIn(text)].map(canonicalizeQaRoute))];
}

/** The cases that prove what the plans promise: for each page that it opens, and for pages with records that they last. */
export function buildE2eQaPlan(request: E2eQaPlanRequest): E2eQaPlan {
  const { projectInfo, scope, targetMilestoneTitle, explicitTargetRoutes = [] } = request;
  // The order counts: casesOfPage names and quotes the first plan that speaks of a page.
  const plans = [
    { name: projectInfo?.masterPlanFile || "MASTER_PLAN.md", text: request.masterPlanMarkdown },
    { name: projectInfo?.architecturePlanFile || "ARCHITECTURE.md", text: request.architecturePlanMarkdown },
    { name: projectInfo?.truthPlanFile || "TRUTH_PLAN.md", text: request.truthPlanMarkdown },
    { name: "Active workspace plan", text: request.activeWorkspacePlanMarkdown ?? "" },
  ].filter(({ text }) => text.trim());
  const findRoutes = routeFinder(projectInfo?.routes ?? [], plans);
  const milestoneText = scope === "milestone" ? milestoneIn(plans, targetMilestoneTitle) : "";
  // Routes given by the caller come first, then those of the milestone. If neither yields one, as
  // with "full_suite" and no given routes, everything known is used.
  const named = explicitTargetRoutes.length > 0 ? explicitTargetRoutes : findRoutes(milestoneText);
  // Routes from the plans stand before the project's own list, so they are the first to get full
  // cases when there are too many.
  const known = [...plans.flatMap(({ text }) => findRoutes(text)), ...(projectInfo?.routes ?? [])];
  const routes = [...new Set((named.length > 0 ? named : known).map(canonicalizeQaRoute))].filter((route) => route && !route.startsWith("/api/"));

  // guardE2eQaMutationTarget accepts only letters, digits and hyphens after "VYRA-QA-". An
  // underscore in the id would make it refuse the tag.
  const runId = createId("run", 4).replaceAll("_", "-");
  const syntheticTag = `VYRA-QA-${runId}`;
  const tested = routes.length > 0 ? routes.slice(0, mostRoutes) : ["/"];
  const cases = tested.flatMap((route) => casesOfPage(route, { plans, findRoutes, tag: syntheticTag }));
  // With 15 routes, 12 get their own cases and the last 3 become steps of this one.
  if (routes.length > mostRoutes) cases.push(caseOfOtherPages(routes.slice(mostRoutes)));
  // Keeps the order of salesChain, not that of the routes: "/quotes" and "/leads" become "/leads",
  // "/quotes". A single page makes no chain.
  const chain = salesChain.filter((step) => tested.includes(step));
  if (chain.length > 1) cases.push(chainCase(chain, syntheticTag));
  const now = new Date().toISOString();
  return {
    runId, syntheticTag, scope,
    projectName: projectInfo?.projectName || "Active Project",
    projectPath: projectInfo?.projectPath ?? "",
    ...resolveProjectServerTargets(projectInfo),
    ...(targetMilestoneTitle && { targetMilestoneTitle }),
    sourcePlansUsed: plans.map(({ name }) => name),
    testCases: cases.map((testCase, index) => ({ id: idOfCase(index), ...testCase, status: "pending" })),
    createdAt: now,
    updatedAt: now,
  };
}

/**
 * Counts from 0: index 0 is "TC-01", index 99 is "TC-100".
 */
export function idOfCase(index: number): string {
  return `TC-${String(index + 1).padStart(2, "0")}`;
}

/** The milestone's own lines, with all that stands below it. */
function milestoneIn(plans: readonly PlanText[], title = ""): string {
  const wanted = title.trim();
  if (!wanted) return "";
  const lines = plans.flatMap(({ text }) => {
    const items = parsePlanCheckboxes(text, "workspace_plan");
    const chosen = new Set<number>();
    for (const { lineIndex, parentLineIndex, fullRequirementLine } of items) {
      const isBelow = parentLineIndex !== null && chosen.has(parentLineIndex);
      if (isBelow || hasName(fullRequirementLine, wanted)) chosen.add(lineIndex);
    }
    return [...items.filter(({ lineIndex }) => chosen.has(lineIndex)).map(({ rawLine }) => rawLine), ...linesBelowHeading(text, wanted)];
  });
  // The title is searched as well, since it may name a route itself. Lines found both as checkbox
  // and below a heading do no harm, as routes are made unique.
  return [title, ...lines].join("\n");
}

function linesBelowHeading(text: string, name: string): string[] {
  let level = 0;
  return text.split(/\r?\n/).filter((line) => {
    const [, marks = "", heading = ""] = /^(#{1,6})\s+(.*)/.exec(line) ?? [];
    // A level of 0 means outside. "## Checkout" sets it to 2 if it has the name, "### Cart" leaves
    // it alone, and the next "##" or "#" heading is tested afresh and ends the section unless it
    // has the name too.
    if (marks && (level === 0 || marks.length <= level)) level = hasName(heading, name) ? marks.length : 0;
    return level > 0;
  });
}

function casesOfPage(route: string, { plans, findRoutes, tag }: { plans: readonly PlanText[]; findRoutes: FindRoutes; tag: string }): NewTestCase[] {
  const module = moduleOf(route);
  // Splitting keeps one page's words from another: in "/about shows the team, /cart adds a
  // product", with both pages known, "adds" counts for "/cart" alone.
  const promises = plans.flatMap(({ name, text }) =>
    // What a line says is about the one page that it names.
    text.split(/\r?\n/).flatMap((line) => (findRoutes(line).length > 1 ? line.split(/[,;.]\s/) : line))
      .filter((words) => findRoutes(words).some((named) => pathIn(named) === pathIn(route)))
      .map((words) => ({ name, words: words.replace(/^[\s*+-]*(?:\[.\]\s*)?/, "").trim() })));
  const sourcePlanRef = promises[0]?.name ?? plans[0]?.name ?? "The app itself";
  // Quotes the first promise, cut to 220 characters. Without one, the outcome is exactly the
  // sentence by which takeTrial knows a case that it may settle.
  const promised = promises[0] ? `The page does what the plan says: ${promises[0].words.slice(0, 220)}` : opensWithoutError;
  const page = { module, route, sourcePlanRef };
  // One writing word in any promise is enough, even if the quoted promise has none.
  const isWritten = recordPages.test(pathIn(route)) || promises.some(({ words }) => writingWords.test(words));
  if (!isWritten) {
    return [{
      ...page, kind: "navigation", title: `${module} opens and its controls work`, requiresMutation: false, requiresCleanup: false,
      steps: [`Open ${route}`, "Press the tabs, filters and links on the page", "Check that each leads to what it names"],
      expectedOutcome: promised,
    }];
  }
  // The second case needs no cleanup, because a refused form leaves no record.
  return [
    {
      ...page, kind: "crud_workflow", title: "A new record outlasts a reload and can be removed", requiresMutation: true, requiresCleanup: true,
      syntheticPayload: { name: `${tag} ${module}`, email: `${tag.toLowerCase()}@example.com`, notes: `[${tag}]` },
      steps: [
        `Open ${route}`, `Add a record named "${tag} ${module}" and save it`, "Check that the server answered with 2xx",
        "Reload the page from scratch and find the record again", "Delete the record, reload once more and see that it is gone",
      ],
      expectedOutcome: `The record is there after the reload and gone after its removal. ${promised}`,
    },
    {
      ...page, kind: "negative_validation", title: "An empty form is refused", requiresMutation: false, requiresCleanup: false,
      steps: [`Open ${route}`, "Send the form for a new record with its required fields empty", 'Record it with "negativeGuardOk": true if it was refused'],
      expectedOutcome: "The page says what is missing, and no record appears.",
    },
  ];
}

/** A test of the app leaves no page out. Those past the first are only looked at. */
function caseOfOtherPages(routes: readonly string[]): NewTestCase {
  // The form of the steps and the outcome let takeTrial pass this case by itself, once each of the
  // routes has been opened.
  return {
    module: "Other pages", route: routes[0] ?? "/", kind: "navigation", title: "The other pages open", sourcePlanRef: "All plans",
    requiresMutation: false, requiresCleanup: false,
    steps: routes.map((route) => `Open ${route}`),
    expectedOutcome: opensWithoutError,
  };
}

/**
 * Expects at least two pages in the order of the sales. One tagged name goes through them all: for
 * "/leads" and "/quotes" the order is added on the first and turned into the next record on the
 * second.
 */
function chainCase(chain: readonly string[], tag: string): NewTestCase {
  const modules = chain.map(moduleOf);
  return {
    module: "Workflow", route: chain[0] ?? "/", kind: "workflow_chain", title: `One order goes the way ${modules.join(" → ")}`,
    sourcePlanRef: "All plans", requiresMutation: true, requiresCleanup: true,
    syntheticPayload: { name: `${tag} Order`, notes: `[${tag}]` },
    steps: [
      ...chain.map((route, index) => (index === 0 ? `Add "${tag} Order" on ${route}` : `Turn it into the next record on ${route}`)),
      "Reload each page and find the record there", "Delete all of these records",
    ],
    expectedOutcome: "Each page holds the record with the data of the one before, also after a reload.",
  };
}

/** "/settings/team-members" is "Settings Team Members". */
function moduleOf(route: string): string {
  // A placeholder becomes "details", so "/clients/:id" gives "Clients Details". "/" leaves no
  // words and gives "Home".
  const words = decoded(pathIn(route)).replace(/\/(?::|\[)[^/]*/g, "/details").split(/[/_-]+/).filter(Boolean);
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(" ") || "Home";
}
