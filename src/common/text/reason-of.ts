/** What went wrong, in the words of whatever was thrown. */
export function reasonOf(error: unknown): string {
  // The system's own words for it tell the owner nothing.
  if ((error as { code?: unknown } | null)?.code === "ENOSPC") return "The disk is full.";
  return error instanceof Error ? error.message || error.name : String(error);
}
