/*
 * Sorts a prompt into a task kind by rules alone. The fast path tries the bridge's hint, then the
 * session's override, then the wording, and gives null when none of them settles it. The offline
 * pass is for that case: it returns a classification on every path, from weaker clues and with
 * lower confidence. It checks neither hint nor override itself, so it belongs after the fast path.
 * In both, the first match returns, which makes the order of the checks part of the rules.
 */
import { asksForDeed, isQuestion, wishPattern } from "#common/guards/owner/owners-speech.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { classifySessionRole } from "#common/prompts/session-role.ts";
import { isGreeting, isSmallTalkPrompt } from "#common/prompts/small-talk.ts";
import { tokenizePromptIntent } from "#common/prompts/task-words.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { standsAfter } from "#common/text/stands-after.ts";
import { inferLeaseOriginsFromText } from "../limits/lease-origins.ts";
import { approvedScope } from "./build-approval.ts";
import { asksForAccountChange, goalLine, wantsBridgeReply, wantsNoChange } from "./intent-cues.ts";
import { isReconRequest } from "./recon-request.ts";
import { getIntentOverride } from "./session-intent.ts";
import {
  makeClassification, taskIntentKindSchema, type IntentClassifierInput, type TaskIntentClassification,
} from "./task-intent.ts";

const buildPlan = phrasePattern("plan", "blueprint", "rebuild", "recreate", "clone", "harvest");
/**
 * Keep these in lower case: they are compared with the lower-cased start of the prompt.
 */
const codingAgentSignals = [
  "[zerudoravoz bridge signal — build / fix ready]",
  "[zerudoravoz bridge signal — live server deployment ready]",
  "[zerudoravoz project & plan handshake received]",
];
/**
 * The long pattern needs one to four filler words before the noun: "export all my 2023 invoices"
 * passes with three, while "export invoices" has none and does not match it.
 */
const harvest = wishPattern(
  "jobber_full_account_backup", "harvest_structured_web_data",
  "(?:back\\s*up|collect|download|export) (?:(?:all|each|every|everything|from|in|my|of|our|the|202\\d|\\w+'s?) ){1,4}(?:202\\d|(?:client|contact|customer|invoice|job|order|payment|quote|receipt|record|table)s?)",
  "back\\s*up (?:all|my|our) (?:\\w+ )?(?:account|data)", "(?:back\\s*up|export|download) everything",
  "watch all (?:the )?videos?", "reels? in (?:the )?(?:chat|thread|messenger)",
);
const localAddress = /https?:\/\/(?:localhost|127\.0\.0\.1)\b/i;
const webAddress = /https?:\/\//i;
/**
 * Used in two ways: a hit keeps a short prompt from passing as small talk, and offline it is
 * enough for a lookup. A new word here shifts both.
 */
const lookUp = phrasePattern(
  "open", "go to", "navigate", "visit", "page", "website", "portal", "console", "dashboard", "tab", "account", "settings",
  "credentials", "billing", "keys?", "projects?", "balance", "records?", "dns", "email", "inbox", "check", "view", "look at",
  "inspect", "audit", "find", "list", "which one", "e-?mails?", "mails?", "messages?", "calendar", "invoices?",
);

/** What is beyond doubt; null leaves it to a model. */
export function classifyIntentFastPath(input: IntentClassifierInput): TaskIntentClassification | null {
  const prompt = input.userPrompt.trim();
  const common = { shouldReplyOverBridge: wantsBridgeReply(input), normalizedGoal: goalLine(prompt) };

  // An absent or unknown hint parses to undefined and falls through to the next rule.
  const hint = taskIntentKindSchema.safeParse(input.bridgeIntentHint).data;
  if (hint) {
    // With `??` an explicit false from the bridge stands, even for a lookup; only a missing value
    // falls back to the kind.
    const isReadOnly = input.bridgeReadOnly ?? hint === "web_read_only_lookup";
    return makeClassification({ ...common, kind: hint, confidence: 0.99, isReadOnly, source: "bridge_typed" });
  }
  // Stands before the check for an empty prompt, so the override holds for that too.
  const override = getIntentOverride(input.sessionId);
  if (override) {
    const isReadOnly = override === "web_read_only_lookup" || wantsNoChange(input);
    return makeClassification({ ...common, kind: override, confidence: 1, isReadOnly, source: "user_override" });
  }

  const source = "fast_path";
  if (!prompt) return makeClassification({ kind: "casual_chat", confidence: 1, isReadOnly: true, source });
  const isApproved = approvedScope.test(prompt);
  // An approved scope counts as recon even on a local server; the exception for the owner's own
  // app applies only to the wording rule.
  if (isApproved || (isReconRequest(prompt) && !isAboutOwnApp(prompt, input.currentUrl))) {
    const wantsSoftwareBuildPlan = buildPlan.test(prompt) || standsAfter(prompt, /\badd\s/i, /\bfeatures?\b/i);
    // Approval is what lifts the read-only mark; a mere request to look into an app keeps it.
    const isReadOnly = !isApproved;
    return makeClassification({
      ...common, kind: "xray_architecture_recon", confidence: 0.96, isReadOnly, wantsSoftwareBuildPlan, source,
    });
  }
  // Only the start counts, so a signal quoted further down in a prompt does not trigger this.
  if (codingAgentSignals.some((signal) => prompt.toLowerCase().startsWith(signal))) {
    const kind = "software_director_or_qa";
    return makeClassification({ ...common, kind, confidence: 0.99, shouldReplyOverBridge: true, source });
  }
  // A question about exporting is no harvest unless it also asks for the deed.
  if (harvest.test(prompt) && (!isQuestion(prompt) || asksForDeed(prompt))) {
    return makeClassification({ ...common, kind: "web_data_harvest", confidence: 0.94, isReadOnly: true, source });
  }
  // While an X-Ray gate is pending or a grant is approved, a short reply is not taken for small
  // talk. Otherwise every test has to agree, since one lookup word or account change is reason
  // enough to leave the prompt undecided.
  if (!input.hasPendingXRayGate && !input.hasApprovedXRayGrant && isSmallTalkPrompt(prompt) && wantsNothingDone(prompt) && !lookUp.test(prompt) && !asksForAccountChange(prompt)) {
    const normalizedGoal = firstCharacters(prompt, 120);
    return makeClassification({ kind: "casual_chat", confidence: 0.95, isReadOnly: true, normalizedGoal, source });
  }
  return null;
}

/** "Charge Bob 50 dollars" and "Schick Anna die Rechnung" are as short as a remark, and no rule knows all verbs. */
function wantsNothingDone(prompt: string): boolean {
  // One of the three is enough. An order with feature tokens that is no greeting fails them all
  // and stays in doubt.
  return isGreeting(prompt) || tokenizePromptIntent(prompt).featureTokens.length === 0 || (isQuestion(prompt) && !asksForDeed(prompt));
}

/** "Rebuild this page with Tailwind": nobody has to find out how the app is made that he is building. */
function isAboutOwnApp(prompt: string, currentUrl = ""): boolean {
  // Naming an origin in the prompt lifts the exception, since the request may then be about that
  // site and not the local page.
  return isLocalServerUrl(currentUrl) && inferLeaseOriginsFromText(prompt).length === 0;
}

/** Decides where no model does. */
export function classifyIntentOffline(input: IntentClassifierInput): TaskIntentClassification {
  const prompt = input.userPrompt.trim();
  const isReadOnly = wantsNoChange(input);
  const common = {
    shouldReplyOverBridge: wantsBridgeReply(input),
    normalizedGoal: goalLine(prompt),
    source: "offline_fallback" as const,
  };

  // A read-only prompt with a remote address skips the coding check. If it names a local address
  // as well, the check still applies.
  const looksAtSite = isReadOnly && webAddress.test(prompt) && !localAddress.test(prompt);
  if (!looksAtSite && classifySessionRole(prompt, input).isCodingOrDirector) {
    return makeClassification({ ...common, kind: "software_director_or_qa", confidence: 0.78 });
  }
  // A prompt that forbids changes passes by here even if it names one, and can still end as a
  // lookup below.
  if (!isReadOnly && asksForAccountChange(prompt)) {
    return makeClassification({ ...common, kind: "web_account_admin_action", confidence: 0.74 });
  }
  const isOnPage = Boolean(input.currentUrl) && input.currentUrl !== "about:blank";
  // An open page is enough by itself, so casual chat is reached only without a page, an address or
  // a lookup word.
  if (isOnPage || webAddress.test(prompt) || lookUp.test(prompt)) {
    return makeClassification({ ...common, kind: "web_read_only_lookup", confidence: 0.72, isReadOnly: true });
  }
  // `shouldReplyOverBridge` has to follow the spread, or the value in `common` would win.
  return makeClassification({
    ...common, kind: "casual_chat", confidence: 0.65, isReadOnly: true, shouldReplyOverBridge: false,
  });
}
