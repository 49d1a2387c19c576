// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { ownersCheck } from "#agent/director/qa/audit-page.ts";
import { readApprovalAnswer } from "#common/guards/approvals/approval-answer.ts";
import { isAgreement, isQuestion, ordersIn } from "#common/guards/owner/owners-speech.ts";
import { classifySessionRole } from "#common/prompts/session-role.ts";
import { parseIntentClassification } from "#conversation/intent/parse-intent-reply.ts";
import { impliesWebSearchIntent, isOutsideAdvisorReviewRequest } from "#conversation/intent/request-cues.ts";
import { needsMissionChecklist, seedMissionChecklist } from "#conversation/ledger/checklist-seeds.ts";
import { inferDomainScope } from "#conversation/ledger/domain-scope.ts";
import { extractResumedDomain, isAnswer, isContinueWord, isStopOrPivotPrompt, onlyAgrees } from "#conversation/ledger/prompt-intents.ts";
import { inferLeaseOriginsFromText } from "#conversation/limits/lease-origins.ts";
import { liftsBorder } from "#conversation/limits/owners-border.ts";
import { noteWishesForChat } from "#knowledge/skills/chat-wishes.ts";
import { isDirectorStatusReportRequest, releaseOrderIn } from "#projects/director/release/release-intents.ts";
import { detectVoiceModeFromPrompt } from "#voice/text/voice-mode-detection.ts";

/**
 * Joins two steps as one answer: the sentence has to call for a checklist at all, and one of the
 * steps seeded from it has to be of the category `data_harvest`. A checklist made for another
 * reason therefore counts as false. "Not only export all clients but also the invoices" has to
 * pass both, while "Remind me to export all clients" may fail at either.
 */
const wantsHarvest = (text: string) => needsMissionChecklist(text) && seedMissionChecklist(text).some(({ category }) => category === "data_harvest");
/**
 * The model's reply is the same each time and claims a change to an account, so the owner's
 * sentence alone decides the outcome. True means that the parser let the claim stand, false that
 * it chose another kind or gave nothing back. "Pay the bill, don't save the card" has to keep it,
 * since the ban merely limits an order. "Don't change anything, what is my plan?" has to lose it,
 * since nothing is ordered there.
 */
const judgedAsChange = (userPrompt: string) => parseIntentClassification('{"kind":"web_account_admin_action"}', { userPrompt, sessionId: "s" })?.kind === "web_account_admin_action";

/**
 * Sentences as people type and say them, each with what fixed phrases have to make of it. What a message says beyond its task stands in its
 * `Reading`: such a sentence belongs into `tests/world/readings/`, and never into a pattern.
 */
it.each<[rule: string, read: (text: string) => unknown, sentences: readonly (readonly [unknown, string])[]]>([
  ["judges an order with a limit as a change", judgedAsChange, [
    [true, "Book the table, do not create an account"], [true, "Pay the bill, don't save the card"], [false, "Don't change anything, what is my plan?"], [true, "Just look up his number and add it to the contact"],
  ]],
  ["lifts the border", liftsBorder, [
    [true, "You can leave this site now"], [false, "Don't leave this site"], [false, "Can visitors leave this page?"], [false, "Look at the other pages too"], [false, "Go to another page"], [false, "Leave the page open"], [false, "Please don't use other sites"],
    [false, "Don't compare it with other shops"], [false, "Compare the two teas"], [false, "Look for the order from another shop owner"], [false, "Other sites are not fine"],
  ]],
  ["works at", inferDomainScope, [
    ["quickbooks", "Use QuickBooks instead of Jobber"], ["quickbooks", "make the invoice in quickbooks rather than jobber"], ["shop.test", "Open https://shop.test/why-jobber"], ["gmail", "Open mail.google.com"],
  ]],
  ["may act freely at", (text) => inferLeaseOriginsFromText(text).join(), [
    ["intuit.com", "Use QuickBooks, but don't touch Jobber"], ["intuit.com", "Forget Jobber, look in QuickBooks"], ["", "never go to app.stripe.com"], ["", "stay out of Jobber"], ["", "leave jobber alone"], ["", "avoid Jobber"], ["getjobber.com", "skip the first ten in Jobber"], ["getjobber.com", "Don't forget to check Jobber"], ["getjobber.com", "Ann is not in Jobber yet"],
  ]],
  ["goes back to", extractResumedDomain, [["jobber", "continue with Jobber"], ["", "Don't continue with Jobber"], ["", "Why did you go back to Jobber?"]]],
  ["goes on", isContinueWord, [[true, "um can u continue pls"], [true, "ok go on with the task"], [true, "ok vyra, lets go on"], [false, "Continue?"], [false, "did you continue"], [true, "Continue."], [true, "yes, continue please"], [false, "don't continue"], [false, "continue with the invoices"]]],
  ["turns to something else", isStopOrPivotPrompt, [[true, "please stop doing that"], [false, "Don't stop working on it"], [false, "Why did you stop downloading?"], [false, "the button is not working on my phone"], [false, "remind me to stop going to the gym"]]],
  ["answers a question before a deletion", (text) => readApprovalAnswer(text, 'Click element "Delete client" on Clients'), [
    [true, "yes you can"], [true, "that's fine"], [false, "not yet"], [false, "of course not"], [false, "no wait"], [null, "yes wait"], [null, "correct it"], [null, "yes, tomorrow"],
    [true, "um yes pls"], [true, "vyra yes"], [true, "looks good to me"], [null, "works for me later"], [false, "I don't want that"], [null, "is that correct"], [null, "so is that ok"], [null, "delete vyra"], [null, "yes better him"], [null, "Yes, the right one"], [false, "never mind"], [false, "pls dont delete it"],
  ]],
  ["agrees", isAgreement, [[false, "ok forget it"], [false, "yes, hang on"], [false, "passt das so"], [false, "yeah right"], [true, "yes that one"], [false, "ok wait"], [false, "Sure, if it's cheap"], [false, "yes, after lunch"], [false, "Perfect weather tomorrow?"], [false, "approve Ana's vacation in August"],
    [true, "Yes, cancel it"], [true, "yes that's what I meant"], [true, "Yes, when you're ready"], [false, "ok who is next"]]],
  ["says yes to an offer, and asks for nothing else", (text) => isAnswer(text, "The invoice is ready. Shall I send it?"), [
    [true, "Yes, send it"], [true, "yes send the invoice"], [true, "OK, send"], [false, "ok now find me a bank"], [false, "who gets it"], [false, "transfer 500 to Sophie"],
  ]],
  ["only agrees", onlyAgrees, [[true, "yes, send it"], [false, "Ok so please write to all customers that we raise the price"]]],
  ["asks something", isQuestion, [[true, "whats the time"], [true, "isn't that the wrong one"], [false, "doesn't work fix it"]]],
  ["orders something", (text) => ordersIn(text).join("") !== "", [[true, "Have it sent to Ana"], [true, "What I need is a list of all clients"], [false, "have they paid"], [false, "yes but who is that"]]],
  ["puts the site online", (text) => releaseOrderIn(text), [
    ["push_live_now", "Could you please push this live"], ["push_live_now", "Can you push it live?"], ["push_live_now", "Looks good, push it live"], ["review_before_live", "Always ask me before you push live"], ["review_before_live", "dont deploy without asking me"], ["review_before_live", "ask me first before pushing live"], ["push_live_now", "um can u push it live pls"], [null, "push it live?"],
    ["review_before_live", "turn off full auto"], ["review_before_live", "dont push it live yet"], ["review_before_live", "Don't go live by itself"], ["push_live_now", "Ok, push it live"], [null, "Don't turn off full auto"],
    ...["Is it safe to push live?", "the push live button is broken", "Push it live if the tests pass", "undo the push to live", "you don't have to ask before you deploy", "what does full auto mean?"].map((text) => [null, text] as const),
  ]],
  ["asks how the tests of his app go", isDirectorStatusReportRequest, [
    [true, "hey vyra hows the build going"], [true, "are there any open bugs?"], [false, "Read the report that Ana has sent"], [false, "give me an update on the invoice for ana"], [false, "did bob send the status report?"],
  ]],
  ["has his code reviewed outside", isOutsideAdvisorReviewRequest, [[true, "Fix the cart, then send it to Claude for review"], [true, "Fix the cart and have it checked by Claude"], [false, "Fix the cart. Don't send it to Claude"], [false, "Never ask ChatGPT about our code"]]],
  ["tests what was delivered", (text) => ownersCheck.test(text), [
    ...["Verify the fix", "test the fix please", "Check whether the cart is fixed", "See if the login works again", "Is the bug fixed now?", "Run auto-QA", "Try out Cursor's fix", "Did the fix work?", "Does the cart work now?", "Test the checkout again"].map((text) => [true, text] as const),
    ...["Don't test the fix yet", "Fix the cart", "Did you verify the fix?", "Check the price", "Does the shop work on Sundays?"].map((text) => [false, text] as const),
  ]],
  ["searches the web", (text) => impliesWebSearchIntent({ userPrompt: text, assistantReplyText: "" }), [[true, "Why don't you google it?"], [false, "Don't google it, just tell me"], [false, "Did you google that?"], [false, "Google charged me twice"], [false, "Show me photos of our last job"], [true, "Can you search online for a plumber?"], [true, "Look it up on the web"], [true, "look up the weather online"], [false, "Look up my online orders"], [false, "Is the shop online?"]]],
  ["fetches data", wantsHarvest, [[true, "Don't forget to export all clients from the portal"], [true, "Not only export all clients but also the invoices"], [false, "Don't export the clients, just tell me how many there are on the page"],
    [false, "Remind me to export all clients"], [false, "Add an export button for all clients to the page"], [false, "Every Friday, export all clients"], [false, "Export this page as a PDF"]]],
  ["has the code written by", (text) => classifySessionRole(text).role, [["director", "Don't write code, ask Cursor to fix the login"], ["standalone_coder", "Don't ask Cursor, write the code"], ["browser_operator", "What is the current phase of the moon?"], ["browser_operator", "Plan the bathroom: phase 1 tear out, phase 2 pipes"], ["director", "Start phase 2"], ["browser_operator", "Create a loyalty program for my bakery"], ["standalone_coder", "Build a fitness app"]]],
  ["plans only", (text) => noteWishesForChat("chat", text) !== undefined, [[true, "dont code yet"], [false, "I don't code, so build it for me"], [false, "dont code it in python"], [false, "Do it, and report back when it's done"]]],
  ["speaks", (text) => detectVoiceModeFromPrompt(text).mode, [["whisper_companion", "Don't shout, whisper"], [null, "Don't whisper"], [null, "Don't read aloud"], [null, "Read this page and fill in the form"], [null, "just summarize the email"], [null, "Write an installation guide for the plugin"], [null, "Add Whisper to the voice notes"]]],
])("%s", (_, read, sentences) => {
  // Each pair holds the expected result first and the sentence second. Whole lists are compared,
  // so a failure shows every wrong sentence of a rule at once, each beside what was read from it.
  // Results differ by rule: `null` is a result of its own where a reader may leave things
  // undecided, so "not yet" has to be a no, but "yes, tomorrow" neither yes nor no. Origins are
  // joined to one text: for "never go to app.stripe.com" the list has to be empty and gives "",
  // and one origin too many would show up behind a comma.
  expect(sentences.map(([, text]) => [read(text), text])).toEqual(sentences);
});
