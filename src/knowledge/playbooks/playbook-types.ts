// Not built yet.

export interface PlaybookStep {
  /** "click", "type", "select", "scroll", "wait", "navigate", or another tool of the agent. */
  action: string;
  targetUrlPattern?: string;
  exactText?: string;
  cssSelector?: string;
  ariaRole?: string;
  ariaName?: string;
  /** What to choose in the menu that the step opens. */
  popoverFollowUpIntent?: string;
  popoverFollowUpSelector?: string;
  description?: string;
}

/** A learned way through a site. */
export interface SitePlaybook {
  playbookHash: string;
  domain: string;
  urlPathPattern: string;
  workflowKind?: "read_only" | "mutation";
  playbookVersion?: number;
  intentCategory: string;
  intentSummary: string;
  stepsJson: PlaybookStep[];
  status: "candidate" | "verified" | "invalid";
  successCount: number;
  failCount: number;
}
