interface VisionFacts {
  usingCloudTeacher: boolean;
  strictLocalOnlyMode: boolean;
  liveStepUrl: string;
  isChromeErrorPage: boolean;
  /** A known workflow covers this step; missing counts as no. */
  stepHiveHitIsHit?: boolean | undefined;
  /** The same for the whole goal; missing counts as yes. */
  pinnedGoalHiveHitIsHit?: boolean | undefined;
  consecutiveNoProgressSteps: number;
  activeProvider: string;
}

const localPage = /^https?:\/\/(?:localhost|127\.0\.0\.1)(?:[:/]|$)/i;

/** Whether the model needs to see the page, not only to read it. */
export function needsVisionScreenshot(facts: VisionFacts): boolean {
  const { liveStepUrl } = facts;
  if (facts.usingCloudTeacher) return true;
  if (facts.strictLocalOnlyMode) return false;
  if (facts.isChromeErrorPage || liveStepUrl.startsWith("chrome-error://")) return true;
  const isUnknownGround = !facts.stepHiveHitIsHit || facts.pinnedGoalHiveHitIsHit === false;
  return facts.consecutiveNoProgressSteps >= 2
    || (isUnknownGround && (facts.activeProvider !== "local" || localPage.test(liveStepUrl)));
}
