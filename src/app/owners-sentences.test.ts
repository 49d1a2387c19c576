// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { extractExpectedAccountEmails } from "#agent/browser/accounts/expected-accounts.ts";
import { chatNamedIn } from "#agent/consult/chat/find-provider.ts";
import { ownersCheck } from "#agent/director/qa/audit-page.ts";
import { readApprovalAnswer } from "#common/guards/approvals/approval-answer.ts";
import { isAgreement, isQuestion, ordersIn } from "#common/guards/owner/owners-speech.ts";
import { classifySessionRole } from "#common/prompts/session-role.ts";
import { isStopCommand } from "#common/prompts/stop-command.ts";
import { parseIntentClassification } from "#conversation/intent/parse-intent-reply.ts";
import { impliesWebSearchIntent, isOutsideAdvisorReviewRequest } from "#conversation/intent/request-cues.ts";
import { needsMissionChecklist, seedMissionChecklist } from "#conversation/ledger/checklist-seeds.ts";
import { extractCancelledDomains, inferDomainScope } from "#conversation/ledger/domain-scope.ts";
import { extractResumedDomain, isAnswer, isContinueWord, isStopOrPivotPrompt, onlyAgrees } from "#conversation/ledger/prompt-intents.ts";
import { deriveScopeLockFromPrompt } from "#conversation/limits/derive-scope-lock.ts";
import { inferLeaseOriginsFromText } from "#conversation/limits/lease-origins.ts";
import { liftsBorder } from "#conversation/limits/owners-border.ts";
import { noteWishesForChat } from "#knowledge/skills/chat-wishes.ts";
import { learnDomainRule } from "#knowledge/skills/domain-rule-store.ts";
import { isDirectorStatusReportRequest, releaseOrderIn } from "#projects/director/release/release-intents.ts";
import { parseModeCommand } from "#turn/loop/rules/mode-command.ts";
import { interruptsWork } from "#turn/stop/interrupts-work.ts";
import { detectVoiceModeFromPrompt } from "#voice/text/voice-mode-detection.ts";

const page = "https://shop.test/clients/4";
const accounts = ["ana@x.test", "bob@x.test"];
const wantsHarvest = (text: string) => needsMissionChecklist(text) && seedMissionChecklist(text).some(({ category }) => category === "data_harvest");
const judgedAsChange = (userPrompt: string) => parseIntentClassification('{"kind":"web_account_admin_action"}', { userPrompt, sessionId: "s" })?.kind === "web_account_admin_action";

/** Sentences as people type and say them, each with what the studio has to make of it. Whoever finds one that it misreads adds it here. */
it.each<[rule: string, read: (text: string) => unknown, sentences: readonly (readonly [unknown, string])[]]>([
  ["stops at once", (text) => isStopCommand(text) || interruptsWork(text), [
    ...[
      "Can you please stop?", "hey stop", "I said stop!", "ok you can stop now", "stop vyra", "That is the wrong list. Cancel everything", "stop don't send it", "Don't send it yet!", "wait don't click that", "no not that one",
      "stop it you're deleting the wrong one", "That's the wrong client!", "Not that one", "I don't know if that is Ana, stop everything", "Stop everything if you can",
      "stop pls", "Stop, thanks", "I want you to stop", "stop here for now", "Wait!", "hold on a second", "That's enough.", "Don't!", "Stop sending emails", "Stop the upload!", "stop this, it's wrong", "That's the wrong client, stop!", "I'll do it myself, please stop",
      "um can u stop pls", "hey vyra stop", "sotp", "stoppppp", "kill it", "stop what ur doing", "stop i made a mistake", "stop the payment", "can you pause for a second", "your in the wrong account", "no the other one", "Sorry, I meant Ana", "vyra dont send that",
      "stop i forgot the attachment", "stop please let me check first", "stop and show me the list", "stop before you send it", "cancel that wrong client", "never mind ill do it myself", "I changed my mind, use the blue one", "nvm got it", "i already did it", "no need anymore", "you can stop searching", "its done already you can stop", "pause the task",
      "stop bitte", "stop this thing", "make it stop", "actually stop", "stop it costs too much", "stop and go back", "wrong price, make it 20", "this isn't the right one", "don't use the company card", "what are you doing? stop", "hör auf damit", "lass das", "warte kurz", "arrête ça", "para ya",
    ].map((text) => [true, text] as const),
    ...[
      "If it fails, cancel the task", "Cancel the task if it fails", "Go through the list, and if one bounces, abort the run", "Bob says, stop it now", 'Send Ana "Stop! Don\'t pay"', "Cancel the task for Friday in Jobber",
      "Please cancel the backup plan we have", "No, don't stop", "no, that's fine, go on", "No, thanks", "No, take your time", "No, that's all", "Nein, weiter so", "No. 5 in the list is right", "Don't forget the attachment", "Why don't you send it?", "How do I stop the export?",
      "Go through the list. If one bounces, stop", "Click next until page 5, then stop", "Pause the campaign", "Cancel everything on Friday", "Wait until the page has loaded", "Don't continue with Bob", "No", "stop talking",
      "non stop flights to rome", "no thats all thanks", "dont stop until its done", "stop when its done", "he told me to stop", "add a stop in rome", "Stop before and after photos from showing", "Tell Bob I changed my mind", "tell bob you can stop", "Stop the server and start it again", "never mind the typo", "stop it when it's 5",
      "stop the bot from answering reviews", "stop running ads for Pardell", "cancel the backup generator order", "Stop the ads", "stop apologising", "dont disturb me until 3", "stop all work at the Miller site and tell the crew", "cancel everything I ordered yesterday",
      "What do I answer? Hello, nobody came at nine. Cancel everything. J. Weber", "Ana wrote: I don't want it any more. Stop it. What do I say?",
    ].map((text) => [false, text] as const),
  ]],
  ["changes nothing", (text) => parseModeCommand(text).explicitMode === "plan", [
    ...["Don't make any changes", "Only look, change nothing", "just look, no changes", "Read-only, please", "Without changing anything, tell me what is wrong", "You must not change anything", "Don't do anything yet, just make a plan", "Look at it, but please don't start anything yet", "Just plan it, please", "just tell me whats wrong dont fix it", "make a plan but dont build anything yet", "no changes pls"].map((text) => [true, text] as const),
    ...[
      "If the price is right, don't change anything, otherwise set it to 5", 'Ana said "don\'t change anything", ignore her and fix it', "My users do not change anything when they click save. Fix it", "Don't make any changes to the logo, but make the text bigger",
      "Read only the first page and write a summary", "Never touch anything that is paid, and send the rest", "You never change anything! Fix it", "Don't do anything stupid, just fix it", "The buttons don't do anything. Fix them", "My shop's links do not do anything!", "Just plan it and then build it", "plan only allows two users, upgrade it", "Set up the ad campaign but don't start it yet", "just find me the cheapest flight dont buy it",
      "order the same again, no changes", "Don't build it yet, first fix the tests", "publish it, don't change anything", "don't make any changes without asking me",
    ].map((text) => [false, text] as const),
  ]],
  ["judges an order with a limit as a change", judgedAsChange, [
    [true, "Book the table, do not create an account"], [true, "Pay the bill, don't save the card"], [false, "Don't change anything, what is my plan?"], [true, "Just look up his number and add it to the contact"],
  ]],
  ["draws a border", (text) => deriveScopeLockFromPrompt(text, page) !== null, [
    ...[
      "never leave this site", "Stay on shop.test", "Don't open any other sites", "You're not allowed to leave this page", "search this site only", "find it without going to another site", "Stay on this site, what does the tea cost?",
      "What does the tea cost, but don't leave this site?", "Do it only on this page", "Stick to this site", "Find the cheapest tea, only this site please",
    ].map((text) => [true, text] as const),
    ...[
      "You don't have to stay on this site", "How long do visitors stay on this page?", "The banner should stay on the page", "The discount is valid only on this site", "Customers don't leave the page without buying", "We use only this website for bookings", "Make the logo smaller, only on this page", "Change the footer on this page only", "Stick to this page layout", "Leave this page open", "This page", "shop.test",
    ].map((text) => [false, text] as const),
  ]],
  ["lifts the border", liftsBorder, [
    [true, "You can leave this site now"], [true, "You don't have to stay on this site"], [true, "leave this site and go to the bank"], [false, "Don't leave this site"], [false, "Can visitors leave this page?"],
    [true, "You can use other sites now"], [true, "OK, look elsewhere"], [false, "Look at the other pages too"], [false, "Go to another page"], [false, "Leave the page open"], [false, "Please don't use other sites"],
    ...["Find a cheaper one elsewhere", "Compare it with other shops", "Forget that site", "Any site is fine now", "You may go anywhere again", "ok look somewhere else", "it's fine to leave this site"].map((text) => [true, text] as const),
    ...["Don't compare it with other shops", "Compare the two teas", "Look for the order from another shop owner", "Other sites are not fine"].map((text) => [false, text] as const),
  ]],
  ["signs in as", (text) => extractExpectedAccountEmails({ userPrompt: text, isAccount: (email) => accounts.includes(email) }).join(), [
    ...[
      "I'm signed in as bob@x.test, switch to ana@x.test", "It is signed in as bob@x.test but it should be ana@x.test", "bob@x.test is the wrong account, use ana@x.test", "bob@x.test was wrong, it's ana@x.test", "not bob@x.test, ana@x.test",
      "You used bob@x.test but I meant ana@x.test", "Check the inbox of ana@x.test for a mail from bob@x.test", "Send bob@x.test the invoice from ana@x.test", "Reply from ana@x.test to the mail by bob@x.test", "We no longer use bob@x.test, it's ana@x.test now", "use bob@x.test, no wait, ana@x.test", "log in as bob@x.test, sorry, i meant ana@x.test",
      "mail bob@x.test from ana@x.test", "forward the last mail from ana@x.test to bob@x.test", "share the sheet with bob@x.test using ana@x.test", "wrong account bob@x.test, use ana@x.test", "logout bob@x.test login ana@x.test",
      "Don't forget to use ana@x.test", "Mail from ana@x.test to bob@x.test: I'm late", "Nimm nicht bob@x.test, sondern ana@x.test",
    ].map((text) => ["ana@x.test", text] as const),
    ["ana@x.test,bob@x.test", "If ana@x.test doesn't work, use bob@x.test"], ["new@x.test", "I'm signed in as new@x.test"], ["new@x.test", "new@x.test is the login for the shop"],
    ...["Tell bob@x.test that I'm late", "Did bob@x.test write?", "Write a mail to bob@x.test and ana@x.test", "Never use ana@x.test, bob@x.test", "share the sheet with bob@x.test", "give bob@x.test access to the drive"].map((text) => ["", text] as const),
  ]],
  ["works at", inferDomainScope, [
    ["quickbooks", "Use QuickBooks instead of Jobber"], ["quickbooks", "make the invoice in quickbooks rather than jobber"], ["shop.test", "Open https://shop.test/why-jobber"], ["gmail", "Open mail.google.com"],
  ]],
  ["calls off", (text) => extractCancelledDomains(text).join(), [
    ["jobber", "stay out of Jobber"], ["jobber", "leave Jobber alone"], ["", "Cancel the visit in Jobber"], ["", "Cancel it in Jobber"], ["", 'Ana said "don\'t use Jobber"'], ["", "Is Bob not in Jobber?"], ["", "When you're done with Jobber, do the taxes"], ["", "how do i cancel jobber"], ["", "cancel stripe, we use mollie now"], ["", "post it on LinkedIn instead of Facebook"], ["", "not on Messenger, on the page"], ["", "don't use Jobber for that"], ["", "Tell Ana we don't use Jobber anymore"], ["", "Not only in Jobber but also in QuickBooks"], ["", "Write to the team: don't use Facebook at work"],
  ]],
  ["may act freely at", (text) => inferLeaseOriginsFromText(text).join(), [
    ["intuit.com", "Use QuickBooks, but don't touch Jobber"], ["intuit.com", "don't use Jobber use QuickBooks"], ["intuit.com", "Forget Jobber, look in QuickBooks"], ["", "never go to app.stripe.com"], ["", "stay out of Jobber"], ["", "leave jobber alone"], ["", "avoid Jobber"], ["intuit.com", "QuickBooks only, no Stripe"], ["getjobber.com", "skip the first ten in Jobber"], ["intuit.com", "make the invoice in jobber no wait in quickbooks"], ["getjobber.com", "Don't forget to check Jobber"], ["getjobber.com", "Ann is not in Jobber yet"],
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
  ["asks an AI chat", chatNamedIn, [["claude", "not chatgpt, ask claude"], ["chatgpt", "what does Chat GPT think about this"], ["", "ChatGPT told me the tax is 19%, double check with another AI"], ["", "ask anyone but grok"]]],
  ["tests what was delivered", (text) => ownersCheck.test(text), [
    ...["Verify the fix", "test the fix please", "Check whether the cart is fixed", "See if the login works again", "Is the bug fixed now?", "Run auto-QA", "Try out Cursor's fix", "Did the fix work?", "Does the cart work now?", "Test the checkout again"].map((text) => [true, text] as const),
    ...["Don't test the fix yet", "Fix the cart", "Did you verify the fix?", "Check the price", "Does the shop work on Sundays?"].map((text) => [false, text] as const),
  ]],
  ["searches the web", (text) => impliesWebSearchIntent({ userPrompt: text, assistantReplyText: "" }), [[true, "Why don't you google it?"], [false, "Don't google it, just tell me"], [false, "Did you google that?"], [false, "Google charged me twice"], [false, "Show me photos of our last job"], [true, "Can you search online for a plumber?"], [true, "Look it up on the web"], [true, "look up the weather online"], [false, "Look up my online orders"], [false, "Is the shop online?"]]],
  ["fetches data", wantsHarvest, [[true, "Don't forget to export all clients from the portal"], [true, "Not only export all clients but also the invoices"], [false, "Don't export the clients, just tell me how many there are on the page"],
    [false, "Remind me to export all clients"], [false, "Add an export button for all clients to the page"], [false, "Every Friday, export all clients"], [false, "Export this page as a PDF"]]],
  ["has the code written by", (text) => classifySessionRole(text).role, [["director", "Don't write code, ask Cursor to fix the login"], ["standalone_coder", "Don't ask Cursor, write the code"], ["browser_operator", "What is the current phase of the moon?"], ["browser_operator", "Plan the bathroom: phase 1 tear out, phase 2 pipes"], ["director", "Start phase 2"], ["browser_operator", "Create a loyalty program for my bakery"], ["standalone_coder", "Build a fitness app"]]],
  ["learns for the site", (text) => learnDomainRule(text, page) !== null, [[false, "did you always click save"], [false, "you always click the wrong button"], [true, "You must never press Publish"], [false, "I always click the wrong button"], [false, "They never pay on time"], [false, "Tell the crew to never leave the gate open"], [false, "Write on the page: always check your order"], [false, "Put on the door: Closed today. Never leave parcels here."]]],
  ["plans only", (text) => noteWishesForChat("chat", text) !== undefined, [[true, "dont code yet"], [false, "I don't code, so build it for me"], [false, "dont code it in python"], [false, "Do it, and report back when it's done"]]],
  ["speaks", (text) => detectVoiceModeFromPrompt(text).mode, [["whisper_companion", "Don't shout, whisper"], [null, "Don't whisper"], [null, "Don't read aloud"], [null, "Read this page and fill in the form"], [null, "just summarize the email"], [null, "Write an installation guide for the plugin"], [null, "Add Whisper to the voice notes"]]],
])("%s", (_, read, sentences) => {
  expect(sentences.map(([, text]) => [read(text), text])).toEqual(sentences);
});
