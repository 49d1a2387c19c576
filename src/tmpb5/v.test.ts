/*
 * Runs a table of sample review texts through `parseReviewVerdict` and prints what it makes of
 * each. Nothing is compared with an expected verdict: the test passes whatever comes back, as long
 * as the parser doesn't throw, so the printed lines have to be read.
 */
import { test } from "vitest";
import { parseReviewVerdict } from "../plans/reviews/records/review-verdict.ts";
test("x", () => {
  const cases = [
    "VERDICT: APPROVED", "**VERDICT:** Approved ✅", "### Verdict: ⚠️ WARNINGS\n- Foo bar baz", "Verdict: Approved with minor warnings", "Verdict — APPROVED\nGood.",
    "VERDICT: APPROVED.\n\n1. The table is critical for", "Here is my review.\n\n**VERDICT: CRITICAL**\n\n- x", "No critical issues found. The plan is solid.", "I found no critical issues, blockers or data loss. Ready to implement.",
    "VERDICT: OK", "VERDICT: LGTM", "VERDICT: WARNINGS (no critical issues)", "VERDICT: NO BLOCKERS, APPROVED", "Urteil: Kritisch\n- Datenverlust", "VERDICT: KRITISCH", "VERDICT: GENEHMIGT", "VERDICT: APROBADO", "VERDICT: CRITICAL — do not ship",
    "VERDICT: UNAPPROVED", "VERDICT: DISAPPROVED", "VERDICT: Looks good", "```\nVERDICT: CRITICAL\n```\n- foo bar baz", "VERDICT：APPROVED", "VERDICT:\nAPPROVED\n- something here", "VERDICT: 🔴 CRITICAL", "There are no race conditions, SQL injection, or data loss problems.\nplan is solid", "VERDICT: NEEDS CHANGES", "VERDICT: MINOR ISSUES", "VERDICT: FAIL", "VERDICT: NOT READY", "VERDICT: SAFE TO MERGE",
  ];
  // Only the printed label is cut to 80 characters; the parser gets the whole text.
  // `JSON.stringify` shows line breaks as \n, which keeps a sample on one line of output.
  for (const c of cases) { const r = parseReviewVerdict(c); console.log(JSON.stringify(c).slice(0, 80), "=>", r.verdict, JSON.stringify(r.topBullets)); }
});
