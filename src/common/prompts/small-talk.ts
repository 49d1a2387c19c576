/*
 * Tells greetings and idle remarks from prompts that ask for something. A greeting is settled at
 * once; other text must pass a row of vetoes on its length, task words, addresses, actions and
 * coding role, and one veto is enough to make it a task.
 */
import { phrasePattern } from "../text/phrase-pattern.ts";
import { tokenizePromptIntent } from "./task-words.ts";
import { classifySessionRole } from "./session-role.ts";

/**
 * Anchored at both ends, so a greeting with a request behind it, as in "hi, can you check my
 * invoices", isn't taken for a mere greeting.
 */
const greeting = new RegExp(
  "^(?:hi|hey|hello|yo|good\\s+(?:morning|afternoon|evening)|thanks|thank\\s+you|how\\s+are\\s+you|what['’]?s\\s+up)[!?.]*$",
  "i",
);
const taskWord = phrasePattern(
  "inspect", "evaluate", "analyze", "reverse engineer", "x-?ray", "clone", "rebuild", "add features", "website", "site",
  "app", "exe", "dll", "asar", "apk", "project", "code", "build", "bug", "qa", "dev server", "zerudoravoz", "cursor",
  "bridge", "browser", "tab", "login", "vault", "video", "reel", "gmail", "draft", "bot", "database", "telnyx", "twilio",
  "phone", "otp", "quotes?", "jobber", "ghl", "payroll", "stripe", "photoshop", "blender", "autocad", "excel", "obs",
  "tcg", "vin", "cloudflare", "godaddy", "tv", "watch", "multiwan", "mtu", "mcp", "sqlite", "wasm", "export", "download",
  "backup", "harvest", "scrape", "pull", "extract", "clients?", "customer", "records", "data", "jobs", "jobd",
  "assess?ments", "invoices", "messages", "sms", "verify", "202[456]",
);
/**
 * A dot with two to four letters behind it covers file names such as "notes.txt" as well as sites.
 */
const address = /https?:\/\/|[a-z]:\\|\.[a-z]{2,4}\b/i;

export function isGreeting(prompt: string): boolean {
  return greeting.test(prompt.trim());
}

/** A greeting, or a short remark that names nothing to work on. */
export function isSmallTalkPrompt(prompt: string): boolean {
  const text = prompt.trim();
  // A blank prompt counts as small talk, though isGreeting alone says false to it.
  if (!text || isGreeting(text)) return true;
  // "Cancel my subscription" and "go on with phase 3 of the master plan" are short as well.
  return text.length < 120 && !taskWord.test(text) && !address.test(text) && tokenizePromptIntent(text).actionTokens.length === 0
    && !classifySessionRole(text).isCodingOrDirector;
}
