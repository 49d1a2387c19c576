/*
 * Holds one record for a project in a stored list and turns each event of the director's work into
 * a change of that record. Most functions hand `change` a callback: it reads the record with the
 * project's current servers, merges the partial result, cuts the lists and stores it. Moving,
 * dropping and forgetting go by the folder's key and edit the stored list directly. A bug goes
 * from open to retesting to fixed, or back to open with one more strike; an escalated one stays
 * aside until it is given back, reported anew or passed by its own message.
 */
import { createId } from "#common/ids.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { nameToken } from "#common/text/name-token.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { normalizeProjectPath } from "../../hub/project-names.ts";
import type { ReleaseMode } from "../release/release-intents.ts";
import { resolveProjectServerTargets } from "../release/server-targets.ts";
import { directorRecordSchema, type DirectorBug, type DirectorPageAudit, type DirectorProjectRecord, type DirectorStage } from "./director-record.ts";

/**
 * A missing project is allowed: it is kept under the key "no-project".
 */
type Project = SyncedProjectInfo | null | undefined;

/** The page's store is small, and each change writes the project's whole record. */
const mostKept = { bugs: 60, pageAudits: 60, completedSections: 60, errorSummary: 1500 };

/** By the project's folder, else by its name. */
export const directorRecords = storedList<DirectorProjectRecord>({
  key: "daravor_director_records_v1",
  schema: directorRecordSchema,
  idOf: ({ projectKey }) => projectKey,
});

/** The project's record with its servers as they are now. Nothing is stored before something changes. */
export function getOrCreateDirectorProjectRecord(project: Project, defaultReleaseMode: ReleaseMode = "review_before_live"): DirectorProjectRecord {
  // The test server comes from the project alone, while an empty live server falls back to the
  // stored one.
  const { testServerUrl, liveServerUrl } = resolveProjectServerTargets(project);
  // An empty text falls through like a missing one, so a project without a folder is found by its
  // name.
  const projectKey = normalizeProjectPath(project?.projectPath) || nameToken(project?.projectName) || "no-project";
  const known = directorRecords.getState().find((record) => record.projectKey === projectKey);
  // The order matters: the stored record is spread first, so the name, folder, servers and release
  // mode below it win. `defaultReleaseMode` counts only when neither the project nor a stored
  // record settles the mode.
  return {
    ...(known ?? {
      projectKey, activeStage: "idle", activeDirective: null, completedSections: [], bugs: [], pageAudits: [], updatedAt: new Date().toISOString(),
    }),
    projectName: project?.projectName || known?.projectName || "Active Project",
    projectPath: project?.projectPath || known?.projectPath || "",
    testServerUrl,
    liveServerUrl: liveServerUrl || known?.liveServerUrl || "",
    // What others say of a project can take the owner's leave back, but only his own click gives it.
    releaseMode: project?.directorReleaseMode === "review_before_live" ? "review_before_live" : known?.releaseMode ?? defaultReleaseMode,
  };
}

/** The project's folder lies elsewhere now. Its open bugs still stand against going live. */
export function moveDirectorRecord(fromPath: string, projectPath: string): void {
  // Both paths are normalized because stored keys are; `projectPath` itself is kept as it was
  // given.
  const [from, projectKey] = [normalizeProjectPath(fromPath), normalizeProjectPath(projectPath)];
  directorRecords.update((records) => records.map((record) => (record.projectKey === from ? { ...record, projectKey, projectPath } : record)));
}

/** The project begins anew. */
export function forgetDirectorRecord(projectPath: string): void {
  directorRecords.update((records) => records.filter(({ projectKey }) => projectKey !== normalizeProjectPath(projectPath)));
}

/** A coding program has got a task. */
export function startDirectorDirective(project: Project, { id, title }: { id: string; title: string }): DirectorProjectRecord {
  // The directive is a new object, so the last checkpoint text of an earlier task goes with it.
  return change(project, (_record, now) => ({ activeDirective: { id, title, startedAt: now }, activeStage: "directing_build" }));
}

/** The owner or the watchdog has taken the task back: nobody is at it, and no later test has proved it. */
export function dropDirectorDirective(projectPath: string): void {
  const projectKey = normalizeProjectPath(projectPath);
  // Records that don't match, or have no task, are returned as the same object:
  // `keepDirectorReport` tells by identity which reports to write again. Only the building stage
  // falls back to idle; a stage of testing or approval stays.
  directorRecords.update((records) => records.map((record) => (record.projectKey !== projectKey || !record.activeDirective ? record : {
    ...record, activeDirective: null, activeStage: record.activeStage === "directing_build" ? "idle" : record.activeStage, updatedAt: new Date().toISOString(),
  })));
}

export function recordDirectorSectionCompleted(project: Project, section: { id: string; title: string; content: string }): DirectorProjectRecord {
  const { id, title, content } = section;
  // A section reported twice under one id is kept as it first was, with its verified marks, but
  // the task's checkpoint text is still renewed. Without a task, `activeDirective` stays null.
  return change(project, ({ activeDirective, completedSections }, completedAt) => ({
    activeDirective: activeDirective && { ...activeDirective, latestSitrep: `${title}: ${content}` },
    completedSections: completedSections.some((known) => known.id === id) ? completedSections : [{
      id, phaseTitle: activeDirective?.title ?? "Active Phase", sectionTitle: title, summary: content, completedAt,
      verifiedOnTestServer: false, verifiedOnLiveServer: false,
    }, ...completedSections],
  }));
}

export function markDirectorFixReady(project: Project, { isLiveDeploy, title }: { isLiveDeploy: boolean; title: string }): DirectorProjectRecord {
  const server = isLiveDeploy ? "Live Production" : "Local Test Server";
  // The stage set here is what `recordDirectorQaResult` later reads to tell a live check from a
  // test check. Escalated bugs are left alone, since they wait for the owner.
  return change(project, ({ activeDirective, bugs }, updatedAt) => ({
    activeStage: isLiveDeploy ? "live_verify_qa" : "local_test_qa",
    activeDirective: activeDirective && { ...activeDirective, latestSitrep: `Ready for ${server} QA: ${title}` },
    bugs: bugs.map((bug) => (bug.status === "open_with_zerudoravoz" ? { ...bug, status: "fix_ready_retesting", updatedAt } : bug)),
  }));
}

interface BugReport {
  title: string;
  routeUrl: string;
  errorSummary: string;
  /**
   * The link by which a passed check can later close this very bug, even an escalated one.
   */
  bridgeMessageId?: string | undefined;
  /** One more than before when left out. */
  strikes?: number;
  /** The coding program had its tries: the owner decides. */
  escalated?: boolean;
}

/** A bug that was fixed and comes back is a new one. */
export function upsertDirectorBug(project: Project, report: BugReport): DirectorProjectRecord {
  const { title, routeUrl, bridgeMessageId, strikes, escalated } = report;
  const environment = isLocalServerUrl(routeUrl) ? "test_server" : "live_server";
  // The query is cut off and the title shortened, so "/cart?id=7" and "/cart?id=8" with one title
  // are the same bug. The environment is part of it: the same fault on the test and the live
  // server makes two bugs.
  const dedupSignature = `${environment}::${routeUrl.replace(/\?.*$/s, "")}::${title.slice(0, 80).toLowerCase()}`;
  // A bug that was being retested is open again once it is reported again.
  const status = escalated ? "escalated_unresolved" : "open_with_zerudoravoz";
  const errorSummary = firstCharacters(report.errorSummary, mostKept.errorSummary);
  return change(project, ({ bugs }, now) => {
    const known = bugs.find((bug) => bug.dedupSignature === dedupSignature && bug.status !== "fixed_and_verified");
    // A known bug keeps its id, title, address and first report time. Without a given count, 2
    // strikes become 3; an empty summary or message id doesn't wipe the stored one.
    const bug: DirectorBug = known
      ? {
        ...known,
        strikes: strikes ?? known.strikes + 1,
        errorSummary: errorSummary || known.errorSummary,
        bridgeMessageId: bridgeMessageId || known.bridgeMessageId,
        status, updatedAt: now,
      }
      : {
        id: createId("bug", 4), bridgeMessageId, dedupSignature, title, routeUrl, environment, errorSummary,
        strikes: strikes ?? 1, status, reportedAt: now, updatedAt: now,
      };
    // A known bug keeps its place and a new one goes to the front. `newestBugs` relies on that
    // order.
    return { activeStage: "directing_build", bugs: known ? bugs.map((other) => (other === known ? bug : other)) : [bug, ...bugs] };
  });
}

interface QaResult {
  passed: boolean;
  routeUrl: string;
  notes?: string;
  /** The bridge message of a bug that the check was about. */
  bugId?: string;
}

/** A pass closes all that is open; a failed retest goes back to the coding program. */
export function recordDirectorQaResult(project: Project, { passed, routeUrl, notes = "", bugId }: QaResult): DirectorProjectRecord {
  if (!passed) {
    // Each bug under retest gets a strike, so 1 becomes 2. Open and escalated ones don't change,
    // nor does the stage.
    return change(project, ({ bugs }, updatedAt) => ({
      bugs: bugs.map((bug) =>
        bug.status === "fix_ready_retesting" ? { ...bug, status: "open_with_zerudoravoz", strikes: bug.strikes + 1, updatedAt } : bug),
    }));
  }
  return change(project, ({ activeStage, activeDirective, bugs, completedSections }, now) => {
    // Both must hold: a local address never counts as a live check, even in the live stage.
    const isLive = activeStage === "live_verify_qa" && !isLocalServerUrl(routeUrl);
    // An escalated bug is closed only by a check about its own message. Without the test for
    // undefined, a check with no `bugId` would match bugs that have no message id.
    const isClosed = ({ status, bridgeMessageId }: DirectorBug) =>
      status === "open_with_zerudoravoz" || status === "fix_ready_retesting" || (bugId !== undefined && bridgeMessageId === bugId);
    const resolution = { resolvedAt: now, updatedAt: now, resolutionNotes: notes || "Verified clean on Virtual Screen QA." };
    // Only the mark of the server just tested is set; the other keeps its value.
    const sections = completedSections.map((section) => ({ ...section, [isLive ? "verifiedOnLiveServer" : "verifiedOnTestServer"]: true }));
    // A task that passed without reporting a section under its own id is entered as a section
    // itself.
    const isNewSection = activeDirective && !sections.some(({ id }) => id === activeDirective.id);
    return {
      activeStage: isLive ? "live_verified_complete" : activeStage,
      bugs: bugs.map((bug) => (isClosed(bug) ? { ...bug, ...resolution, status: "fixed_and_verified" } : bug)),
      completedSections: !isNewSection ? sections : [{
        id: activeDirective.id, phaseTitle: activeDirective.title, sectionTitle: activeDirective.title,
        summary: notes || "Milestone verified clean.", completedAt: now, verifiedOnTestServer: true, verifiedOnLiveServer: isLive,
      }, ...sections],
    };
  });
}

/** The owner has decided how it goes on: what was given up is the coding program's again, and the next test that passes closes it. */
export function giveBackEscalatedBugs(project: Project): DirectorProjectRecord {
  // Strikes are kept, so the next report counts on from them.
  return change(project, ({ bugs }, updatedAt) => ({ bugs: bugs.map((bug) => (bug.status === "escalated_unresolved" ? { ...bug, status: "open_with_zerudoravoz", updatedAt } : bug)) }));
}

export function setDirectorReleaseMode(project: Project, releaseMode: ReleaseMode): DirectorProjectRecord {
  // A project that itself says "review_before_live" still reads so afterwards, because
  // `getOrCreateDirectorProjectRecord` puts that before the stored mode.
  return change(project, () => ({ releaseMode }));
}

export function setDirectorStage(project: Project, activeStage: DirectorStage): DirectorProjectRecord {
  return change(project, () => ({ activeStage }));
}

export function recordDirectorPageAudit(project: Project, audit: Omit<DirectorPageAudit, "environment" | "checkedAt">): DirectorPageAudit {
  const environment = isLocalServerUrl(audit.url) ? "test_server" : "live_server";
  const whole: DirectorPageAudit = { ...audit, environment, checkedAt: new Date().toISOString() };
  // Newest first, since `change` cuts the list at its end.
  change(project, ({ pageAudits }) => ({ pageAudits: [whole, ...pageAudits] }));
  return whole;
}

/** Of too many, those that are mended go first: an open one stands against going live. */
function newestBugs(bugs: readonly DirectorBug[]): DirectorBug[] {
  const excess = Math.max(0, bugs.length - mostKept.bugs);
  // The list is newest first, so reversing it drops the oldest fixed bugs. With 63 bugs, 5 of them
  // fixed, the excess is 3 and the three oldest fixed ones go.
  const dropped = bugs.filter(({ status }) => status === "fixed_and_verified").toReversed().slice(0, excess);
  // If too few are fixed, the cut takes the oldest of the rest: of 63 with 1 fixed, 62 remain and
  // the last two go.
  return bugs.filter((bug) => !dropped.includes(bug)).slice(0, mostKept.bugs);
}

/**
 * The one way by which a project's record is created or changed from a `Project`. `makeChanges`
 * returns just the fields that differ; a list it returns replaces the whole stored list.
 */
function change(project: Project, makeChanges: (record: DirectorProjectRecord, now: string) => Partial<DirectorProjectRecord>): DirectorProjectRecord {
  const now = new Date().toISOString();
  let changed = getOrCreateDirectorProjectRecord(project);
  directorRecords.update((records) => {
    // Read again inside the update, so that the changes build on the record as it is at that
    // point.
    const record = getOrCreateDirectorProjectRecord(project);
    // `updatedAt` comes last, so `makeChanges` can't set it.
    const { bugs, pageAudits, completedSections, ...rest } = { ...record, ...makeChanges(record, now), updatedAt: now };
    changed = {
      ...rest,
      bugs: newestBugs(bugs),
      pageAudits: pageAudits.slice(0, mostKept.pageAudits),
      completedSections: completedSections.slice(0, mostKept.completedSections),
    };
    // The changed record moves to the end of the list, and a first change adds it.
    return [...records.filter(({ projectKey }) => projectKey !== changed.projectKey), changed];
  });
  return changed;
}
