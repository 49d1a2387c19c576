const reports = new Set(["DIRECTOR_REPORT.md", "QA_TEST_PLAN.md", "QA_EXECUTION_REPORT.md"]);

/** The studio writes these into a project's folder while it tests the app: they are no part of the work. */
export function isOwnReport(relativePath: string): boolean {
  return reports.has(relativePath);
}
