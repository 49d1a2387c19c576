/** A page that was read during a check. */
export interface QaRouteVisit {
  requestedUrl: string;
  finalUrl: string;
  canonicalRoute: string;
  httpStatus: number;
  title: string;
  is404Page: boolean;
  unexpectedLoginRedirect: boolean;
  devOverlayErrorText?: string;
  consoleErrors: string[];
  failedHttp5xxCount: number;
  domCheckSummary?: string;
  visitedAt: number;
}

/** A check of what a coding program has built or mended. */
export interface DirectorQaSession {
  signalId: string;
  signalTitle: string;
  milestoneId?: string | undefined;
  targetUrl: string;
  /** Canonical and sorted. */
  requiredRoutes: string[];
  visitedRoutes: QaRouteVisit[];
  startedAt: number;
  terminalVerdictEmitted: boolean;
  /** Only such a run ends in a verdict by itself. */
  isFixReadyQaSession: boolean;
}
