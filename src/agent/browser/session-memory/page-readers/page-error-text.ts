const phrases = [
  "forbidden", "unauthorized", "role required", "permission denied", "access denied", "insufficient permissions?",
  "failed to save", "error saving", "could not save", "unable to save", "invalid (?:key|token|credentials|api key|api token)",
];
const errorText = new RegExp(`❌ ?[^.!?]{4,140}|\\b(?:${phrases.join("|")})\\b[^.!?]{0,120}`, "iu");

/** The first thing on a page that reads like an error, up to the end of its sentence; null without one. */
export function extractPageErrorText(pageText: string): string | null {
  return errorText.exec(pageText.replace(/\s+/g, " "))?.[0].trim() ?? null;
}
