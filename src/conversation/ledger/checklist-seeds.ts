/*
 * Decides whether a prompt is a task of several steps and lays out the steps it starts with. Both
 * entry points first reduce the prompt with `taskText`, so that standing orders and exports that
 * are merely mentioned trigger nothing. Seeding then tries the readings in a fixed order: Jobber,
 * a harvest of records elsewhere, an inspection, and otherwise no work steps. A question in the
 * prompt adds a step for its answer at the end. The completeness rules written into the steps are
 * read back by `isUsualStep`, so the two must agree.
 */
import { asksForDeed, isQuestion, notTold, wishPattern, withoutMessages } from "#common/guards/owner/owners-speech.ts";
import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { isSignInAddress } from "#common/net/sign-in-address.ts";
import { jobberDomain, jobberPortalHost } from "#common/services/business-sites.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { inferDomainScope, mentionsDomainScope, withoutRuledOut } from "./domain-scope.ts";
import type { MissionChecklistItem } from "./ledger-record.ts";

/**
 * Only the source of the phrase pattern is reused, so the flag has to be given again. The anchor
 * makes these phrases count at the start only: "how many" later in the prompt does not turn a task
 * into a question.
 */
const plainQuestion = new RegExp(
  `^${phrasePattern(
    "did you", "have you", "how many", "hoe many", "what data", "what's in", "wajts in", "can you verify", "d you know",
    "do you know",
  ).source}`,
  "i",
);
/**
 * Wider than `fetching` below: signing in or comparing is work too, though it fetches nothing. It
 * decides only whether a checklist is needed, not which steps go into it.
 */
const workVerb = wishPattern(
  "log in", "login", "log into", "sign in", "signin", "sign into", "download", "export", "backup", "back up", "harvest",
  "scrape", "pull", "extract", "collect", "gather", "sync", "fetch", "grab", "inspect", "compare", "audit", "build",
  "implement", "get (?:all )?my (?:(?:client|customer|job|quote|invoice|lead|order|account)s?|202\\d)", "go through",
  "every page", "all pages",
);
/** What fills the lists of a site. Commits, fonts and functions are fetched as well, and nobody harvests these. */
const record =
  "(?:appointment|assess?ment|bill|booking|client|contact|customer|email|expense|invoice|job|lead|member|message|order|"
  + "payment|payout|price|product|quote|receipt|review|statement|subscriber|transaction|visit)";
/**
 * Names sites and places as well as records, since it only has to show that the work verb is about
 * something on a site. `records` is stricter, because it decides on a harvest.
 */
const dataWord = phrasePattern(
  "data", "records", `${record}s?`, "jobd", "sms", "tables?", "pages?", "accounting", "features?",
  "dashboard", "20[23]\\d", "jobber", "quickbooks", "lindbrook", "gohighlevel", "stripe", "portal", "website",
  "account",
);

/** "Explain how to export them", "Add an export button" */
const onlyNamed = /\bhow (?:can|do|should|to)\b[^.!?\n]*|\b(?:backup|download|export|sync) (?:button|feature|function|link|option)s?\b/gi;

/** "Every Friday, export the invoices" */
const regularly = phrasePattern("always", "every (?:\\w+day|day|evening|morning|night|week)");

/** Who pulls up a page wants to see it. */
function taskText(prompt: string): string {
  // The split keeps each mark with its sentence, so joining restores the text without the standing
  // orders. "Log in to Stripe. Every Friday, export the invoices." keeps only its first sentence.
  const forNow = withoutMessages(inPlainWords(prompt)).split(/(?<=[.!?\n])/).filter((sentence) => !regularly.test(sentence)).join("");
  // The space keeps the words on either side apart. "pulling up" becomes "opening", as "pull"
  // would otherwise count as fetching data.
  return forNow.replace(onlyNamed, " ").replace(/\bpull(ing)? up\b/gi, "open$1").trim();
}

/** Whether a prompt is a task of several steps that a checklist must hold together. */
export function needsMissionChecklist(prompt: string, currentUrl = ""): boolean {
  const text = taskText(prompt);
  // A question with further text after a sentence mark is not only a question, since the rest may
  // hold the order.
  const onlyAsks = isQuestion(text) && !asksForDeed(text) && !/[.!?\n]\s*\S/.test(text);
  // The length is that of the reduced text: "Export my clients" has 17 characters and gets no
  // checklist, "Export all clients" has 18 and goes on to the next tests.
  if (text.length < 18 || onlyAsks || plainQuestion.test(text)) return false;
  const hasOpenPage = /^https?:/i.test(currentUrl) && !currentUrl.includes("about:blank");
  // An open web page stands in for the data word, so "go through it and compare" can be a task
  // while a site is showing.
  return workVerb.test(text) && (dataWord.test(text) || hasOpenPage);
}

const sinceYear = /\b(?:after|since) (?:[a-z]+ )?20[23]\d\b/i;
const beforeYear = /\b(?:before|until) (?:[a-z]+ )?20[23]\d\b/i;

/** The dates that the years in a text span, also in "2025/26". "2025-12" is a month. */
function yearDateWindow(text: string): { start?: string; end?: string } {
  // "2025/26" gives 2025 and 2026, because "26" is greater than "25". In "2025-12" the "12" is
  // smaller and is dropped, leaving 2025. Comparing as strings works because both parts have two
  // digits.
  const years = Array.from(text.matchAll(/\b20([23]\d)(?:[/–-](\d\d))?\b/g), ([, year = "", next = ""]) => (next > year ? [year, next] : [year])).flat().map((year) => 2000 + Number(year));
  const [first, last] = [Math.min(...years), Math.max(...years)];
  // Without years the minimum and maximum are infinite, so this has to come before a date is
  // built. "Before 2025" names no first day, and gives no window at all.
  if (years.length === 0 || (first === last && beforeYear.test(text))) return {};
  const start = `${first}-01-01`;
  // "Since 2024" leaves the end open. With two different years the word is ignored, and they bound
  // the window themselves.
  if (first === last && sinceYear.test(text)) return { start };
  // Who writes "2025 and 2025" has slipped.
  const isSlip = /\b(20[23]\d) and \1\b/.test(text);
  // The slip adds a year: "2025 and 2025" runs from 2025-01-01 to 2026-12-31.
  return { start, end: `${last + Number(isSlip)}-12-31` };
}

/** Not "Customers can't download their invoices" */
const fetching = wishPattern(
  ...["download", "export", "back ?up", "harvest", "scrape", "pull", "extract", "collect", "gather", "grab", "get (?:all )?my"]
    .map((verb) => `${notTold}(?<!(?<!\\w)can(?:not|'t)? )${verb}`),
);
/**
 * For Jobber these words are enough without any record being named. Elsewhere `fetchesRecords`
 * still has to find one.
 */
const wholeAccount = wishPattern("back ?up", "harvest", "export (?:it|them)");
const allRecords = phrasePattern("everything", "data", "account");
/** "The CSV export has broken umlauts": who speaks of one that is there wants no data. */
const thereAlready = /\b(?:the|this|that|our|my|der|den|dem|des|unser\p{L}*|beim|im)(?: (?!(?:and|or|please|then|to|und|oder|bitte)(?!\p{L}))[\p{L}\p{N}-]+){0,2} (?:backups?|downloads?|exports?)(?!\p{L})/giu;
/** A single one is there at a glance. */
const records = phrasePattern(
  "data", "records", `${record}s`, `(?:all|each|every|whole|entire) (?:\\w+ ){0,2}${record}`, `${record} (?:history|list|table)`, "sms", "accounting", "everything", "202\\d",
);
/**
 * Cuts off what follows the thing to be fetched: in "download the logo from the invoices page"
 * only "the logo" is left, so the invoices do not make it a harvest.
 */
const endOfObject = /[^\p{L}\p{N}\s'’-]|\b(?:from|on|in|at|to|into|and|or|for|as|with|that|which|who|by|if|so|then|before|i|we|you|there)\b/iu;
const inspection = phrasePattern(
  "inspect", "compare", "audit", "review", "check", "build", "implement", "accounting", "features?",
);
const questionCue = phrasePattern("can you give me a list", "what data", "tell me", "explain", "which");

type SeedStep = Omit<MissionChecklistItem, "updatedAt">;

/** The steps that a prompt's mission begins with. They are not stored. */
export function seedMissionChecklist(prompt: string, currentUrl = ""): MissionChecklistItem[] {
  const text = taskText(prompt);
  const steps = workSteps(text, currentUrl);
  // This does not depend on the work steps, so a prompt that yields none of them can still get the
  // step for its answer.
  if (text.includes("?") && questionCue.test(text)) steps.push(answerStep);
  const updatedAt = Date.now();
  // The copy gives all steps one time and leaves the shared `answerStep` unchanged.
  return steps.map((step) => ({ ...step, updatedAt }));
}

function workSteps(text: string, currentUrl: string): SeedStep[] {
  if (isAboutJobber(text, currentUrl) && (wholeAccount.test(text) || fetchesRecords(text))) return jobberSteps(text, currentUrl);
  // Exports that already exist are blanked first, so a complaint about one starts no harvest.
  // `thereAlready` is global and belongs in `replace`; with `test` it would carry its position
  // over to the next call.
  if (fetchesRecords(text.replace(thereAlready, " "))) return [siteHarvest(text, currentUrl)];
  // Comes last because its words are broad: a prompt that says "check" but also fetches records
  // must get the harvest.
  return inspection.test(text) ? siteInspection(text, currentUrl) : [];
}

function fetchesRecords(text: string): boolean {
  // The first piece stands before any fetching verb and is skipped. Each other piece begins right
  // after a verb, and one with records is enough.
  return text.split(fetching).slice(1).some((rest) => {
    const [wanted = ""] = rest.split(endOfObject);
    // "Take the client list and export it"
    return records.test(/^\s+(?:it|them)\b/i.test(rest) ? text : wanted);
  });
}

function isAboutJobber(text: string, currentUrl: string): boolean {
  // Once Jobber is named, the words decide alone: if it is named only to be ruled out, even an
  // open Jobber page does not bring it back.
  if (mentionsDomainScope(text, "jobber")) return mentionsDomainScope(withoutRuledOut(text), "jobber");
  // Only the text is passed to `inferDomainScope`, so another site counts here when it is named,
  // not because it is open.
  return isOnJobber(currentUrl) && !inferDomainScope(text);
}

function isOnJobber(currentUrl: string): boolean {
  return extractRegistrableDomain(currentUrl) === jobberDomain;
}

function jobberSteps(text: string, currentUrl: string): SeedStep[] {
  // A sign-in page on the same domain does not count as signed in, so the first step stays pending
  // there.
  const isSignedIn = isOnJobber(currentUrl) && !isSignInAddress(currentUrl);
  const isOfWholeAccount = wholeAccount.test(text) || allRecords.test(text);
  return [
    {
      id: "chk_jobber_auth",
      label: `Authenticate into ${jobberPortalHost} in Docked Browser (or verify OAuth token)`,
      category: "browser_action",
      targetDomainOrEntity: jobberPortalHost,
      completenessRule: "signed_in_session_active",
      status: isSignedIn ? "verified" : "pending",
    },
    // "All the invoices" are those of earlier years as well, and no visits.
    { ...(isOfWholeAccount ? jobberBackup(text) : siteHarvest(text, currentUrl)), id: "chk_jobber_harvest" },
  ];
}

/**
 * Returns no id, because `jobberSteps` puts the same one on this and on the step from
 * `siteHarvest`.
 */
function jobberBackup(text: string): Omit<SeedStep, "id"> {
  const { start, end } = yearDateWindow(text);
  // What is booked after 2026 belongs to the whole account too.
  const lastDay = `${Math.max(2026, new Date().getFullYear())}-12-31`;
  // Gaps in the window are filled here: "everything since 2024" starts on 2024-01-01 and ends on
  // `lastDay`, which is never earlier than 2026-12-31.
  return {
    label:
      "Run harvest_structured_web_data to harvest 100% of pages across Clients (incl. pre-2025 active), Properties, Requests, Assessments, Quotes, Jobs, Visits, Invoices, Payments, Notes & SMS Messages",
    category: "data_harvest",
    targetDomainOrEntity: "jobber_all_entities",
    dateRangeStart: start ?? "2025-01-01",
    dateRangeEnd: end ?? lastDay,
    completenessRule: "all_pages_swept_and_saved_to_disk",
    status: "pending",
  };
}

/**
 * Without a year in the text both dates stay undefined, where the Jobber backup falls back on
 * fixed ones.
 */
function siteHarvest(text: string, currentUrl: string): SeedStep {
  const { start, end } = yearDateWindow(text);
  return {
    id: "chk_universal_harvest",
    label:
      "Run harvest_structured_web_data across all paginated pages (maximizing page size & checking date filters / total count indicators)",
    category: "data_harvest",
    targetDomainOrEntity: inferDomainScope(text, currentUrl) || "target_website",
    dateRangeStart: start,
    dateRangeEnd: end,
    completenessRule: "all_pages_swept_and_saved_to_disk",
    status: "pending",
  };
}

/**
 * The first step is already in progress and the second waits. Both carry rules listed in
 * `usualRules`, so until verified they count as saying nothing special.
 */
function siteInspection(text: string, currentUrl: string): SeedStep[] {
  const target = inferDomainScope(text, currentUrl) || "target application";
  return [
    {
      id: "step_1",
      label: `Open and authenticate into ${target} and inspect live UI routes/features`,
      category: "browser_action",
      targetDomainOrEntity: target,
      completenessRule: "target_pages_inspected",
      status: "in_progress",
    },
    {
      id: "step_2",
      label: `Synthesize findings and complete requested comparison/implementation for: "${firstCharacters(text, 90)}"`,
      category: "local_verification",
      targetDomainOrEntity: target,
      completenessRule: "verified_summary_or_changes_delivered",
      status: "pending",
    },
  ];
}

/**
 * These strings must match those in `siteInspection` and `answerStep` exactly. The rules for
 * signing in and harvesting are not among them, so such steps never count as usual.
 */
const usualRules = new Set(["target_pages_inspected", "verified_summary_or_changes_delivered", "answered_with_verified_ground_truth"]);

/** Whether a step says no more than that the task is to be done. */
export function isUsualStep({ completenessRule, status }: Pick<MissionChecklistItem, "completenessRule" | "status">): boolean {
  return usualRules.has(completenessRule) && status !== "verified";
}

/**
 * Its place below its use is fine, since it is read only when a prompt is seeded, after the module
 * has loaded.
 */
const answerStep: SeedStep = {
  id: "chk_answer_question",
  label: "Answer every explicit question in the user prompt using verified counts & paths",
  category: "user_question",
  completenessRule: "answered_with_verified_ground_truth",
  status: "pending",
};
