/** Characters of a plan's entry in lists and chat messages, as JSON. */
export const longestPlanSummary = 1800;
/** How many plans of a company the page keeps copies of, and how many characters they may take together. */
export const mostPlanCopies = 8;
export const longestPlanCopies = 1_000_000;

/** Characters of a review's entry, as JSON. */
export const longestReviewRecord = 1400;
/** A streaming review is drawn anew at most this often. */
export const reviewCoalescingMs = 150;
/** Characters of project files and plan that a reviewer gets. */
export const longestAuditContext = 80_000;
/** The store of a browser holds a few thousand, and the settings stand beside them. */
export const mostKeptReviews = 400;
/** Where a browser has no database for them. */
export const mostKeptReviewTexts = 40;

/** What the council has learned of its reviewers fades by this. */
export const councilFadingDays = 60;
/** Of the six connections that a browser opens to the host, so that the owner's next message needn't wait. */
export const mostSeatsAtOnce = 4;
