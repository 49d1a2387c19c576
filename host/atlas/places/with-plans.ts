/*
 * Lays the steps of written plans over the places found in the code and turns the result into
 * index sections. Each place becomes a mutable draft; the steps then run in the order of the plans
 * and add missing files, missing routes and flags to a draft, or append a new one. A later step
 * therefore sees the places that an earlier one has added. Only after the last step are status,
 * progress and subsections worked out.
 */
import type { AtlasIndexSection, AtlasSubsection } from "#common/operations/atlas-operations.ts";
import type { Place } from "./place.ts";
import { placeSlugOf, titleOfPage, uniqueSlugs } from "./place-names.ts";
import { headingsAbout, plannedSteps, wordsOf, type PlannedStep, type PlanText } from "./planned.ts";

interface Known {
  files: readonly string[];
  /** The addresses that the app has. */
  routes: readonly string[];
  groupOf: (route: string) => string;
}

interface Draft extends Place {
  isBuilt: boolean;
  /** Planned, and not there. */
  ghostFiles: Set<string>;
  ghostRoutes: Map<string, Set<string>>;
  /**
   * Set by an unfinished step that names something missing; it holds a built place at "coding".
   */
  hasOpenSteps: boolean;
  /**
   * Set by a finished step whose files or routes are missing; it doesn't change the status.
   */
  hasDrift: boolean;
}

/** The places as the owner's plans want them: with what is missing, and with those that are only planned. */
export function withPlans(places: readonly Place[], plans: readonly PlanText[], known: Known): AtlasIndexSection[] {
  const drafts = places.map((place): Draft => draftOf(place, true));
  // Only first folders count: "src/a.ts" gives "src", and a file at the root gives nothing.
  const folders = new Set(known.files.flatMap((file) => (file.includes("/") ? file.slice(0, file.indexOf("/")) : [])));
  const has = knowledgeOf(known);
  for (const step of plans.flatMap(({ text }) => plannedSteps(text, (name) => folders.has(name)))) addStep(drafts, step, { has, groupOf: known.groupOf });
  return uniqueSlugs(drafts.map((draft) => sectionOf(draft, plans)));
}

interface Knowledge {
  route: (path: string) => boolean;
  /** The project's own name of a file, which a plan may write without the folders above. */
  file: (path: string) => string | undefined;
}

function knowledgeOf({ files, routes }: Known): Knowledge {
  // Names of parameters don't matter: "/shop/:slug" and "/shop/:id" both become "/shop/:".
  const plain = (path: string) => path.replace(/:[^/]+/g, ":");
  const all = routes.map(plain);
  const names = new Set(files);
  return {
    // "/shop" also counts as there when only "/shop/:id" exists. The slash keeps "/shopping" from
    // counting.
    route: (path) => all.some((one) => one === plain(path) || one.startsWith(`${plain(path)}/`)),
    // The slash makes the match begin at a whole name: "cart.ts" finds "src/cart.ts", not
    // "src/minicart.ts". Of several, the first wins.
    file: (path) => (names.has(path) ? path : files.find((file) => file.endsWith(`/${path}`))),
  };
}

/**
 * A step whose files and routes are all there changes no draft, even while it is open.
 */
function addStep(drafts: Draft[], step: PlannedStep, { has, groupOf }: { has: Knowledge; groupOf: Known["groupOf"] }): void {
  const missingFiles = step.files.filter((file) => !has.file(file));
  const missingRoutes = step.routes.filter((route) => !has.route(route));
  const mark = (draft: Draft) => {
    if (step.isDone) draft.hasDrift = true;
    else draft.hasOpenSteps = true;
  };
  for (const route of missingRoutes) {
    const path = groupOf(route);
    let draft = drafts.find((one) => one.path === path);
    if (!draft) {
      // The new place takes the existing files that the step names, unless a draft already has
      // them as its own. With none it ends as "ghost", otherwise as "coding".
      const files = step.files.map(has.file).filter((file) => file !== undefined && !drafts.some((one) => one.files.includes(file))) as string[];
      draft = draftOf({ path, route: path, title: titleOfPage(path, undefined), zone: "core", files, shared: [], parts: [] }, false);
      drafts.push(draft);
    }
    if (route !== path) draft.ghostRoutes.set(route, new Set(missingFiles));
    mark(draft);
  }
  if (missingFiles.length === 0) return;
  // The first sign that fits decides: an address in the step, built or not, then words of the
  // missing files, the folder of the first one, and last the step's own words. Without an owner
  // the files are dropped.
  const owner = drafts.find(({ path }) => step.routes.some((route) => groupOf(route) === path)) ?? namedIn(drafts, missingFiles.flatMap(wordsOf))
    ?? drafts.find(({ path }) => path !== "" && !path.startsWith("/") && missingFiles[0]?.startsWith(`${path}/`)) ?? namedIn(drafts, step.words);
  if (!owner) return;
  missingFiles.forEach((file) => owner.ghostFiles.add(file));
  mark(owner);
}

/** The place whose whole name stands among some words, the longest first. */
function namedIn(drafts: readonly Draft[], words: readonly string[]): Draft | undefined {
  const named = drafts.filter(({ title, path }) => path.startsWith("/") && path !== "/" && wordsOf(title).every((word) => words.includes(word)));
  return named.toSorted((one, other) => other.title.length - one.title.length)[0];
}

function draftOf(place: Place, isBuilt: boolean): Draft {
  return { ...place, isBuilt, ghostFiles: new Set(), ghostRoutes: new Map(), hasOpenSteps: false, hasDrift: false };
}

function sectionOf(draft: Draft, plans: readonly PlanText[]): AtlasIndexSection {
  const { path, route, title, zone, files, shared } = draft;
  const status = !draft.isBuilt && files.length === 0 ? "ghost" : draft.hasOpenSteps || !draft.isBuilt ? "coding" : "built";
  const ghostPlannedFiles = [...draft.ghostFiles];
  // Three files there and one missing give 75. While "coding", the result is held between 18 and
  // 95, so 0 of 2 shows as 18.
  const share = Math.round((100 * files.length) / Math.max(1, files.length + ghostPlannedFiles.length));
  const own = new Set(files);
  const about = { title, files: own, isOwnRoute: (named: string) => path.startsWith("/") && path !== "/" && (named === path || named.startsWith(`${path}/`)) };
  const parts: AtlasSubsection[] = [
    ...draft.parts.map((part) => ({ id: idOf(part.path), slug: placeSlugOf(part.path), title: part.title, route: part.route, files: part.files, ghostPlannedFiles: [] })),
    ...[...draft.ghostRoutes].map(([planned, missing]) => ({
      id: idOf(planned), slug: placeSlugOf(planned), title: titleOfPage(planned, undefined), route: planned, files: [], ghostPlannedFiles: [...missing], isPlanned: true,
    })),
  ];
  return {
    id: idOf(path), slug: placeSlugOf(path) || (path === "/" ? "home" : "files"), route, title, status,
    progressPct: status === "built" ? 100 : status === "ghost" ? 0 : Math.min(95, Math.max(18, share)),
    hasPlanDrift: draft.hasDrift, files, ghostPlannedFiles, sharedSpineFiles: shared, domainZone: zone,
    planSources: plans.map(({ fileName, text }) => ({ fileName, headings: headingsAbout(text, about) })).filter(({ headings }) => headings.length > 0),
    subsections: uniqueSlugs(parts),
  };
}

/**
 * The prefix keeps the address "/docs" and the folder "docs" apart.
 */
const idOf = (path: string) => (path.startsWith("/") ? `route:${path}` : `folder:${path}`);
