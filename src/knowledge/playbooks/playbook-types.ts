export interface PlaybookStep {
  /** "click", "type", "select", "scroll", "wait", "navigate", or another tool of the agent. */
  action: string;
  /** Where a "navigate" leads. */
  targetUrlPattern?: string;
  exactText?: string;
  cssSelector?: string;
  ariaRole?: string;
  ariaName?: string;
  tagName?: string;
  testIdSelector?: string;
  /** What to choose in the menu that the step opens; "|" stands between alternatives. */
  popoverFollowUpIntent?: string;
  popoverFollowUpSelector?: string;
  /** For "press_key". */
  key?: string;
  /** Stands for what is typed or chosen, which is never kept: "{{USER_INPUT:search}}". */
  valuePlaceholder?: string;
  description?: string;
}

/** An answer of the site that a good run brings. */
export interface NetworkSuccessAssertion {
  method: string;
  pathPattern: string;
  statusCode: number;
}

/** What shows that a run has worked. */
export interface VerificationAssertion {
  expectedUrlContains?: string;
  expectedSelectorPresent?: string;
  expectedToastRegex?: string;
  /** "url_progressed", "toast_confirmed", "download_started", "table_extracted", "dom_progressed" and others. */
  confirmationSignals?: string[];
  network2xxAssertions?: NetworkSuccessAssertion[];
}

/** A learned way through a site. */
export interface SitePlaybook {
  /** Made from the domain, the path and the category. */
  playbookHash: string;
  domain: string;
  urlPathPattern: string;
  routeFamilyPattern: string;
  workflowKind?: "read_only" | "mutation";
  /** Counts as 1 where it is missing. */
  playbookVersion?: number;
  /** Before the last repair. */
  previousStepsJson?: PlaybookStep[];
  /** ISO */
  previousVersionUpdatedAt?: string;
  intentCategory: string;
  intentSummary: string;
  subTabLabel?: string;
  /** The owner's company that it was gone for: the addresses may lead into its account. */
  learnedFor?: string;
  /** The task on this machine on which it was learned. */
  localhostRouteSetKey?: string;
  canonicalRoutes?: string[];
  /** Never leaves this computer. */
  localOnly: boolean;
  stepsJson: PlaybookStep[];
  verificationAssertion: VerificationAssertion;
  status: "candidate" | "verified" | "invalid";
  confirmationSignal?: string;
  successCount: number;
  failCount: number;
  /** ISO */
  updatedAt: string;
  /** "hive_vault": it came from the exchange or went there. */
  source: "local" | "hive_vault";
  /** Another installation's, and never learned here: the first to go when room is short. */
  isBorrowed?: boolean;
}
