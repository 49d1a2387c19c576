import { phrasePattern } from "#common/text/phrase-pattern.ts";

const isUrgent = phrasePattern(
  "fail(?:s|ed|ures?)?", "errors?", "bugs?", "blockers?", "blocked", "verdict", "completed?", "finished", "paused", "human[- ]approval", "captcha", "2fa",
);
/** By how much the owner wants to hear, from 1 to 5. */
const longest = [180, 320, 620, 620, 620];

/** What the owner hears of how his project goes; "" for what he doesn't want to be told. */
export function directorCallout(text: string, speechVerbosity: number, isImportant = isUrgent.test(text)): string {
  const verbosity = Math.min(5, Math.max(1, Math.round(speechVerbosity || 3)));
  if (verbosity === 1 && !isImportant) return "";
  const spoken = text
    .replace(/```[^]*?(?:```|$)/g, " ")
    .replace(/`([^`]*)`/g, "$1")
    .replace(/\[🔒\s*HUMAN-APPROVAL-LOCK\]/giu, "human approval lock")
    .replace(/[*#_>|~]/g, " ")
    .replace(/https?:\/\/(?:localhost|127\.0\.0\.1):(\d+)(\/[^\s)]*)?/gi, (_, port: string, path = "/") =>
      `local test server ${path === "/" ? `port ${port}` : path.replaceAll("/", " ").trim()}`)
    // Of any other address, its site is enough.
    .replace(/https?:\/\/([^\s/:)]+)[^\s)]*/gi, "$1")
    .replace(/\b[a-z]:\\|\bsrc\/(?:app|lib|components)\//gi, "")
    // "3/5 routes" stays.
    .replace(/(?<!\d)[\\/]+|[\\/]+(?!\d)/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  const limit = longest[verbosity - 1] ?? 0;
  return spoken.length <= limit ? spoken : spoken.slice(0, limit + 1).replace(/\s\S*$/, "").slice(0, limit);
}
