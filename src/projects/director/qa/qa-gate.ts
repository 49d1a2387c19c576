/*
 * Decides whether a check may pass, from the visits or runs stored in its session. Work without
 * pages is judged by its last run and the documents read; otherwise each wanted route is matched
 * with a recorded visit, and whatever is wrong with that visit is gathered in the verdict. The
 * gathered lists then become reasons, and a check is allowed exactly when there are none. A
 * separate function turns the evidence into the text of a passed check. The session is only read
 * here, never changed.
 */
import { canonicalizeQaRoute, standsFor, type DirectorQaSession, type PagelessWork, type QaRouteVisit } from "./qa-routes.ts";

/** What speaks against calling a check passed. */
export interface QaGateVerdict {
  /** Nothing does. */
  allowed: boolean;
  /**
   * Empty exactly when `allowed` is true.
   */
  reasons: string[];
  /**
   * Wanted routes with neither a matching page nor a sign-in redirect on record.
   */
  missingRoutes: string[];
  /**
   * The status is 500 as well where the page itself loaded but one of its requests failed with
   * 5xx.
   */
  httpFailedRoutes: { route: string; httpStatus: number }[];
  /**
   * Written as "/dashboard -> " and the final address, or as that address alone when no particular
   * route was wanted.
   */
  loginRedirectRoutes: string[];
  overlayErrorRoutes: string[];
  /** Equal ones count once. */
  consoleErrorCount: number;
  /** The visits that stand for the routes. */
  verifiedRoutes: QaRouteVisit[];
  /** What else was seen of the work, a line each. */
  otherEvidence: string[];
}

/**
 * Anchored at both ends, so a longer note that merely contains such a phrase is kept.
 */
const hollowNotes = /^(?:verified working on virtual screen|verified clean on localhost)\.?$/i;

/** Judges by the pages that were read, or by what fits work without any, whatever the model says of them. */
export function computeQaRouteGate({ session, liveConsoleErrors, explicitTargetRoutes = [] }: {
  session: DirectorQaSession | null;
  liveConsoleErrors: readonly string[];
  explicitTargetRoutes?: readonly string[];
}): QaGateVerdict {
  // Brought to the same spelling as the session's routes, so that the set below can merge
  // duplicates; blank entries become "" and drop out.
  const explicitRoutes = explicitTargetRoutes.map(canonicalizeQaRoute).filter(Boolean);
  const requiredRoutes = session?.requiredRoutes ?? [];
  const verdict: QaGateVerdict = {
    allowed: false, reasons: [], missingRoutes: [], httpFailedRoutes: [], loginRedirectRoutes: [], overlayErrorRoutes: [],
    consoleErrorCount: liveConsoleErrors.length, verifiedRoutes: [], otherEvidence: [],
  };
  // Comes before the check for visits, which such work need not have. Console errors are set to 0
  // because they come from pages.
  if (session?.pageless) return { ...verdict, consoleErrorCount: 0, ...judgePageless(session.pageless) };
  if (!session || session.visitedRoutes.length === 0) {
    const missingRoutes = requiredRoutes.length > 0 ? [...requiredRoutes] : explicitRoutes;
    return { ...verdict, missingRoutes, reasons: ["No real browser route navigation occurred during this QA turn."] };
  }

  const errors = new Set(liveConsoleErrors);
  // `toReversed` makes a copy, so sorting leaves the session's own list alone. The sort is stable:
  // visits of the same millisecond stay in reversed list order.
  const newestFirst = session.visitedRoutes.toReversed().sort((one, other) => other.visitedAt - one.visitedAt);
  const judge = (route: string, visit: QaRouteVisit) => {
    const { httpStatus, is404Page, failedHttp5xxCount, devOverlayErrorText, consoleErrors } = visit;
    if (httpStatus >= 400 || is404Page || failedHttp5xxCount > 0) {
      verdict.httpFailedRoutes.push({ route, httpStatus: httpStatus >= 400 ? httpStatus : 500 });
    }
    if (devOverlayErrorText) verdict.overlayErrorRoutes.push(route);
    for (const error of consoleErrors) errors.add(error);
    // Added even if the visit failed above: the list tells which pages were read, not which were
    // fine. A page with status 500 thus gives the HTTP reason, but not the "Zero" one.
    verdict.verifiedRoutes.push(visit);
  };

  const routes = new Set([...requiredRoutes, ...explicitRoutes]);
  for (const route of routes) {
    // The newest matching page wins, so an error that was gone at a later reading no longer
    // counts.
    const visit = newestFirst.find(({ unexpectedLoginRedirect, canonicalRoute }) => !unexpectedLoginRedirect && standsFor(route, canonicalRoute));
    // A redirected visit is filed under the sign-in page, so it can be matched only by the address
    // that was asked for.
    const bounce = session.visitedRoutes.find(({ unexpectedLoginRedirect, requestedUrl }) =>
      unexpectedLoginRedirect && standsFor(route, canonicalizeQaRoute(requestedUrl)));
    // A page that was read outweighs a redirect on record. Opening /dashboard again after signing
    // in therefore clears the earlier bounce.
    if (visit) judge(route, visit);
    else if (bounce) verdict.loginRedirectRoutes.push(`${route} -> ${bounce.finalUrl}`);
    else verdict.missingRoutes.push(route);
  }
  // With no route wanted, each page that was visited is judged instead.
  if (routes.size === 0) {
    // Oldest first, because a later entry overwrites an earlier one in the map; the newest visit
    // per route remains.
    const newest = new Map(newestFirst.toReversed().map((visit) => [visit.canonicalRoute, visit]));
    for (const [route, visit] of newest) {
      if (visit.unexpectedLoginRedirect) verdict.loginRedirectRoutes.push(visit.finalUrl);
      else judge(route, visit);
    }
  }

  const consoleErrorCount = errors.size;
  // `verdict` still holds the plain length of the live list, so the count without duplicates has
  // to be passed in its place.
  const reasons = listReasons({ ...verdict, consoleErrorCount });
  return { ...verdict, consoleErrorCount, reasons, allowed: reasons.length === 0 };
}

/**
 * A run outweighs the documents: if it passed, unread texts are no obstacle. Without a run, one
 * text read is enough.
 */
function judgePageless({ documents, readDocuments, lastRun }: PagelessWork): Pick<QaGateVerdict, "allowed" | "reasons" | "otherEvidence"> {
  const otherEvidence = [...readDocuments.map((file) => `Read: ${file}`), ...(lastRun ? [`${lastRun.hasPassed ? "Passed" : "Failed"}: ${lastRun.command}`] : [])];
  // The three conditions exclude one another, so at most one reason results.
  const reasons = [
    lastRun?.hasPassed === false && `"${lastRun.command}" ended with an error.`,
    !lastRun && documents.length === 0 && "Nothing that tests the work has been run.",
    !lastRun && documents.length > 0 && readDocuments.length === 0 && `Nobody has read ${documents.join(", ")}.`,
  ].filter((reason) => reason !== false);
  return { allowed: reasons.length === 0, reasons, otherEvidence };
}

/**
 * The order of the entries is the order in which the reasons are shown, and one verdict can give
 * several.
 */
function listReasons(verdict: QaGateVerdict): string[] {
  const { verifiedRoutes, missingRoutes, httpFailedRoutes, loginRedirectRoutes, overlayErrorRoutes, consoleErrorCount } = verdict;
  const failed = httpFailedRoutes.map(({ route, httpStatus }) => `${route} (HTTP ${httpStatus})`);
  return [
    verifiedRoutes.length === 0 && "Zero non-login target routes were successfully verified in this turn.",
    missingRoutes.length > 0 && `Unvisited required route(s): ${missingRoutes.join(", ")}`,
    failed.length > 0 && `HTTP error status on route(s): ${failed.join(", ")}`,
    loginRedirectRoutes.length > 0 && `Unexpected /login redirect on route(s): ${loginRedirectRoutes.join(", ")}`,
    overlayErrorRoutes.length > 0 && `Framework runtime error overlay on route(s): ${overlayErrorRoutes.join(", ")}`,
    consoleErrorCount > 0 && `Console/runtime errors detected (${consoleErrorCount}).`,
  ].filter((reason) => reason !== false);
}

/**
 * Writes "PASSED" without asking whether the check was allowed, which its `gate` type doesn't even
 * contain. Call it only after the verdict allows it.
 */
export function buildQaPassSummary({ milestoneTitle, gate, extraNotes = "" }: {
  milestoneTitle: string;
  gate: Pick<QaGateVerdict, "verifiedRoutes" | "consoleErrorCount" | "otherEvidence">;
  extraNotes?: string;
}): string {
  const notes = extraNotes.trim();
  const pages = gate.verifiedRoutes.map(({ finalUrl, httpStatus, consoleErrors, domCheckSummary, title }) => {
    // The title steps in only where there is no DOM summary; if both are empty, nothing is added.
    const shown = domCheckSummary ? ` | DOM: ${domCheckSummary}` : title && ` | Title: "${title}"`;
    return `- ${finalUrl} (HTTP ${httpStatus}, consoleErrors: ${consoleErrors.length}${shown})`;
  });
  // Other evidence replaces the whole block on routes, the console total included. Notes under 12
  // characters are left out: "Looks good." has 11.
  return [
    `QA Verification PASSED — ${milestoneTitle || "Active Milestone"}`,
    ...(gate.otherEvidence.length > 0 ? gate.otherEvidence : [`Verified Routes (${pages.length}):`, ...pages, `Console Errors Total: ${gate.consoleErrorCount}`]),
    ...(notes.length >= 12 && !hollowNotes.test(notes) ? [`Findings: ${notes}`] : []),
  ].join("\n");
}
