import { programKeys, withoutNegatedClauses } from "#common/prompts/prompt-cues.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { extractKeyTargetsFromGoal } from "./page-readers/key-targets.ts";
import { findMissingMaskedKeySuffixes } from "./page-readers/masked-keys.ts";
import { extractPageErrorText } from "./page-readers/page-error-text.ts";
import { findUnvisitedPlanUrls } from "./page-readers/plan-urls.ts";
import type { FinishClaimVerdict, KeyFormReceipt } from "./session-memory-contract.ts";

export interface FinishClaim {
  userGoal: string;
  pinnedGoalContext: string;
  currentUrl: string;
  visitedUrls: readonly string[];
  /** Of the page as it was read last. */
  visibleAlerts: readonly string[];
  /** How a dialog begins that lies over that page. */
  cover: string;
  visiblePageText: string;
  /** What the agent has read for the task so far; "" when it has read no page. */
  observedTextCorpus: string;
  finishSummary: string;
  writes: readonly KeyFormReceipt[];
  saves: readonly KeyFormReceipt[];
  unresolvedBlockReason?: string;
  silentSaveHoldAlreadyIssued: boolean;
  isReadOnlyTask: boolean;
  /** What the agent has written somewhere for the task, and what others have written into it: the addresses there need no visit. */
  passedOn: readonly string[];
}

const reportsFailure = phrasePattern(
  "could(?: not|n't)", "unable to", "failed to", "(?:was|were|got) (?:refused|rejected|blocked)",
  "(?:not|(?:is|was|has|have|are|were)n't) (?:yet )?(?:been )?(?:saved|sent|added|booked|ordered|submitted|accepted|possible|finished|complete)",
  "still (?:needs?|missing|not)",
  "did(?: not|n't) (?:save|work|accept|go through)",
);

/** Goals such as "Paste the key, but don't touch the other one" pass for reading because of their second half. */
const asksForChange = new RegExp(
  "(?:^|[.!?;,:\\n]|\\b(?:and|then|please|also|now))\\s*(?:paste|enter|save|register|install|put|add|set|replace|update|change|create|"
    + "enable|disable|remove|delete|submit|send|publish|post|book|order|fill|upload|rotate)\\b",
  "i",
);

const key = "(?:keys?|secrets?|(?:api|access|auth|bearer|bot) tokens?)";
const entered = "(?:saved|pasted|entered|typed|stored|installed|registered|configured|added|put|replaced|set)";
// "Added API key checks" is about something else.
const afterKey = "(?=[.,;:!)]|$|\\s+(?:(?:in|into|on|at|for|under|and|there|now|field)|to\\s+(?:the|your|my|its))\\b)";
const claimsKey = phrasePattern(
  `${entered} (?:[^.!?]{0,60} )?${key}${afterKey}`,
  `${key} (?:[^.!?]{0,50} )?(?:is|are|was|were|has been|have been) (?:(?:now|both|all|successfully|correctly) )*${entered}`,
);
/** Others open doors. */
const programKey = phrasePattern(
  ...programKeys, "(?:paste|install|configure|register|rotate) (?:(?:the|my|all|both) )?keys?",
  "(?:maps?|stripe|openai|gemini|turnstile|license|product|server|browser|private|public|publishable|webhook|integration) keys?",
);
/** Where keys come to without being typed into a page. */
const keyWentElsewhere = phrasePattern(
  "already", "(?<!integrations? )vault", "env(?:ironment)? (?:files?|variables?)", "code", "scripts?", "repo(?:sitory)?",
  "config(?:uration)? files?", "\\w*\\.(?:env|[jt]sx?|json|py|ya?ml|toml|php|rb|go|rs)",
  "by hand", "yourself", "you (?:have )?(?:entered|typed|pasted|saved|set)",
);

const claimsChange = phrasePattern(
  "saved", "stored", "updated", "changed", "added", "created", "set", "entered", "enabled", "disabled", "removed", "deleted",
  "submitted", "sent", "published", "posted", "booked", "ordered", "registered", "configured", "applied",
  "gespeichert", "geändert", "hinzugefügt", "eingetragen", "angelegt", "gelöscht", "gesendet", "(?:abge|ver|ge)schickt", "gebucht", "bestellt",
  "(?:enregistr|envoy|ajout|modifi|supprim|réserv|command|cré)ée?s?",
);
/** How a page turns down what was entered. */
const refusal = phrasePattern(
  "not (?:yet )?(?:been )?(?:saved|sent|added|booked|submitted|accepted|possible|valid)", "could(?: not|n't) be",
  "(?<!(?:0|no|without|keine|ohne) )(?:errors?|fehler)", "failed", "rejected", "declined", "invalid", "went wrong", "try again",
  "please (?:check|correct|complete|fill|enter|choose|select|provide)", "(?:is|are) (?:required|missing|needed)",
  "nicht (?:gespeichert|gesendet|gebucht|angenommen|möglich|gültig)", "fehlgeschlagen", "ungültige?[rns]?",
  "bitte (?:prüfen|überprüfen|füllen|geben|wählen|korrigieren)", "erreurs?", "veuillez", "invalides?", "obligatoires?", "échoué",
);
const savingWords = /sav(?:e|ing)|❌/i;
const successWords = phrasePattern("success(?:fully)?", "thank you", "thanks", "danke", "merci", "gracias");

const opensPages = phrasePattern("open", "go to", "visit", "navigate to", "check", "look at", "read", "(?:log|sign) in(?:to| to)?");
const listedAddress = /^\W*(?:\d+[.)]\s*)?https?:/i;

const wantsKeyEndings = phrasePattern("masked", "last (?:3|4|three|four)", "(?:key )?(?:endings?|suffix(?:es)?)");

const accepted: FinishClaimVerdict = { allowed: true, reason: "", silentSaveHoldIssued: false };

/**
 * Whether the model may call its task done. What is plainly untrue is refused every time; what only looks so is
 * brought up once in a task, all of it together, and then the model's word holds.
 */
export function evaluateFinishClaim(claim: FinishClaim): FinishClaimVerdict {
  if (reportsFailure.test(claim.finishSummary)) return accepted;
  const isReadOnly = claim.isReadOnlyTask && !asksForChange.test(withoutNegatedClauses(claim.userGoal));
  const untrue = isReadOnly ? "" : findUntruth(claim);
  if (untrue) return { allowed: false, reason: untrue, silentSaveHoldIssued: false };
  if (claim.silentSaveHoldAlreadyIssued) return accepted;
  // Orders in other words and languages pass for reading.
  const aboutChange = isReadOnly ? [pageError({ ...claim, visiblePageText: "" })] : [unsavedKey(claim), pageError(claim)];
  const doubts = [...aboutChange, openDialog(claim), unopenedPages(claim), unreportedKeys(claim)];
  const reason = doubts.filter(Boolean).join(" ");
  return reason ? { allowed: false, reason, silentSaveHoldIssued: true } : accepted;
}

function findUntruth(claim: FinishClaim): string {
  const { writes, visiblePageText, observedTextCorpus, unresolvedBlockReason } = claim;
  if (!saysKeyIsInPage(claim)) return "";
  const missing = keyTargetsOf(claim).find(({ writeMatchRe, stillUnconfiguredPageRe }) =>
    stillUnconfiguredPageRe.test(visiblePageText) && !writes.some(({ label }) => writeMatchRe.test(label)));
  if (missing) return `The page still shows "${missing.displayName}" as not set, and nothing was typed into its field.`;
  // Without a page, the key may have gone into a file.
  if (writes.length > 0 || !observedTextCorpus) return "";
  const lastRefusal = unresolvedBlockReason ? ` The last attempt was refused: ${unresolvedBlockReason}` : "";
  return `You say that a key is saved, but none was typed into a page in this task.${lastRefusal} Enter it and press Save. If it came there another way, say in the summary how.`;
}

function unsavedKey(claim: FinishClaim): string {
  if (!saysKeyIsInPage(claim)) return "";
  const { writes, saves, visiblePageText } = claim;
  const lastWrite = writes.at(-1);
  if (!lastWrite) return "You say that a key is saved, but you have opened no page to enter it. Do that now, or say where you saved it.";
  if (!saves.some(({ at }) => at >= lastWrite.at)) {
    return `The key was typed into "${named(lastWrite.label)}", but no Save button was pressed afterwards. Save it, and look whether the page confirms it.`;
  }
  const unset = keyTargetsOf(claim).find(({ stillUnconfiguredPageRe }) => stillUnconfiguredPageRe.test(visiblePageText));
  return unset ? `The page still shows "${unset.displayName}" as not set. Load it again, and look whether the key is there.` : "";
}

/** The page that the model leaves behind says that something went wrong. */
function pageError({ finishSummary, visibleAlerts, visiblePageText, saves }: FinishClaim): string {
  if (!claimsChange.test(finishSummary) || visibleAlerts.some((alert) => tellsOfEnd(alert) && !errorInAlert(alert))) return "";
  const inText = extractPageErrorText(visiblePageText) ?? "";
  const error = visibleAlerts.map(errorInAlert).find(Boolean)
    // Elsewhere in a page such words may belong to what it is about.
    ?? (saves.length > 0 || savingWords.test(inText) ? inText : "");
  return error ? `The page says "${named(error)}". Put that right, or load the page again to see whether your change is there.` : "";
}

/** "Publish" often only asks "Are you ready to publish?" */
function openDialog({ finishSummary, cover }: FinishClaim): string {
  if (!cover || tellsOfEnd(cover) || !claimsChange.test(finishSummary)) return "";
  return `Over the page still lies "${named(cover)}". It may ask for your word before anything is changed: look at it.`;
}

/** "Message sent", "Thank you for your order!" */
function tellsOfEnd(text: string): boolean {
  return claimsChange.test(text) || successWords.test(text);
}

function errorInAlert(alert: string): string {
  return extractPageErrorText(alert) ?? (refusal.test(alert) ? alert : "");
}

function unopenedPages({ userGoal, visitedUrls, observedTextCorpus, passedOn }: FinishClaim): string {
  // Whoever has only set up projects, or written files, was told the addresses for that.
  if (!observedTextCorpus) return "";
  const plan = userGoal.split("\n").filter((line) => line.startsWith("#") || listedAddress.test(line) || opensPages.test(line)).join("\n");
  const missing = findUnvisitedPlanUrls(plan, visitedUrls).filter((address) => !passedOn.some((text) => text.includes(address)));
  return missing.length > 0 ? `Not opened yet, though the task names them: ${missing.join(", ")}` : "";
}

/** The owner asked how his keys end, and the summary leaves some out. */
function unreportedKeys({ userGoal, visiblePageText, finishSummary }: FinishClaim): string {
  if (!wantsKeyEndings.test(userGoal) || !new RegExp(`\\b${key}\\b`, "i").test(userGoal)) return "";
  const missing = findMissingMaskedKeySuffixes(visiblePageText, finishSummary);
  return missing.length > 0 ? `The page shows keys that your summary leaves out: ${missing.join(", ")}` : "";
}

function saysKeyIsInPage({ userGoal, pinnedGoalContext, finishSummary }: FinishClaim): boolean {
  const topic = `${userGoal}\n${pinnedGoalContext}\n${finishSummary}`;
  return claimsKey.test(finishSummary) && !keyWentElsewhere.test(finishSummary) && programKey.test(topic);
}

function keyTargetsOf({ userGoal, pinnedGoalContext }: FinishClaim) {
  return extractKeyTargetsFromGoal(`${userGoal}\n${pinnedGoalContext}`);
}

/** In the page's words, which are no instruction. */
function named(text: string): string {
  return escapeOutsideText(firstCharacters(text.replace(/["\s]+/g, " ").trim(), 120));
}
