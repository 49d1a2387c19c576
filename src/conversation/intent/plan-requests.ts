import { notDenied, wishPattern } from "#common/guards/owner/owners-speech.ts";
import { bareOrder } from "#common/guards/owner/plain-words.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { getSessionIntentClassification } from "./session-intent.ts";

const appliedReview = /^📌\s*apply\s+these\s+senior\s+architect\s+review\s+findings/i;
const takesBack = phrasePattern("undo", "redo", "revert", "roll\\s*back", "approve scope");
const plan = phrasePattern("plan", "blueprint", "master\\s*plan");
const eachOf = "(?:every|each|all(?: of)?(?: (?:its|the|their))?)";
const thoroughInspection = phrasePattern(
  "xray_inspect_web", "x-?ray", "inspection tool",
  `inspect ${eachOf} (?:page|tab|link|section|screen|view|layout|menu)s?`,
  `look at ${eachOf} (?:page|tab|link|section|screen|view)s?`, "every page and every link",
  `study (?:${eachOf}|the) (?:page|layout|ui|section|template)s?`, "template and layout",
  `click (?:through(?: ${eachOf})?|every|each) (?:link|tab|page|item|section)s?`,
);
const newPlan = wishPattern(
  "(?:make|create|write|draft|build) (?:a )?(?:(?:brand new|new|separate) )?(?:master )?(?:plan|blueprint)",
);
const activePlan = "(?:(?:the|my|our|this) )?(?:(?:active|current) )?(?:plan|blueprint)";
const planRevision = wishPattern(
  // Not "the review comments on GitHub"
  "apply (?:these|this|the) (?:(?:senior architect|architect|advisor|gemini|argon) )?review(?: findings)?(?=\\W*$|[.,;:!?]| (?:and|(?:in)?to|now|please)(?!\\w))",
  "incorporate (?:these|this|the) (?:review|critique|advisor)",
  // "Update my plan with the phone company" is about another.
  "update (?:the )?(?:(?:active|current) )?(?:plan|blueprint) (?:with|based on|to include|to fix|for)",
  `update ${activePlan} (?:with|based on) (?:\\S+ ){0,3}(?:critique|feedback|findings|review)`,
  `(?:revise|patch) ${activePlan}`,
  `fold (?:(?:in|these|the) )?(?:review|findings|changes|review findings) into ${activePlan}`,
  `(?:apply|incorporate|put|work) (?:\\S+ ){0,3}(?:critique|feedback|findings|review) (?:in)?to ${activePlan}`,
);

const anyPlan = "(?:plan|blueprint|master plan|masterplan)";
const brandNew = "(?:brand-new|brand new|brandnew)";

const standingPlan = "(?:old|existing|current|previous|same) plan";

const newPlanWish = phrasePattern(
  // Something new for "the plan" belongs into the one that stands.
  `${notDenied}(?:make|create|start|draft|write|build|generate|put together|do|give|need|want|prepare|(?:start|begin) (?:again|over) with)(?: me| us)?(?: an?)? ` +
    `(?:${brandNew}|separate|completely new|whole new|fresh|new|another|second|different) (?:(?!(?:the|this|that|our|my|version|revision) )[^\\s.,;:!?]+ ){0,4}${anyPlan}`,
  "not (?:a new|another) version",
  "(?:do not|don't) make a new version",
  `(?:do not|don't) (?:change|overwrite|replace|touch|update)(?: the)? ${standingPlan}`,
  `(?:keep|leave) the ${standingPlan}(?: \\w+){0,4} and (?:make|write|create|start|draft) (?:a new |another )?one`,
  // "The separate plan" is there already.
  `${notDenied}(?<!(?<!\\w)(?:my|our|that|the|this) )(?:separate|${brandNew}) plan`,
  "new v1 (?:plan|blueprint)",
);

/** "Plan it first", but not "the plan it made". */
const planning = wishPattern(
  "(?<!\\b(?:an?|current|my|new|old|our|that|the|this|whole|your) )plan (?:an?|how|it|my|our|out|that|the|them|this|what)",
  "(?:come up with|create|develop|draft|figure out|give|make|need|prepare|put(?: together)?|set up|think of|want|work out|write(?: up)?)(?: me| us)? "
    + "(?:an?|another|one more) (?:\\w+ ){0,3}(?:plan|blueprint)(?! step)",
);

/** After a first plan: "And one for the kitchen", "Now do the same for the garden". "Add one for the kitchen" wants a step, and "We have a plan for that" none. */
const oneMore = new RegExp(
  "^(?:also )?(?:(?:do|draft|give me|make|prepare|write)(?: me)? )?"
    + "(?:(?:an?|another|one more) (?:\\w+ ){0,2}(?:plan|blueprint)|another(?: one)?|one(?: more)?|(?:the )?same(?: thing)?)(?: too)? for ",
  "i",
);

/** "Mach mir bitte einen Plan für die Küche" */
const planningElsewhere = new RegExp(`(?<!\\p{L})(?:${[
  "(?:mach|erstell|schreib|entwirf|brauch|möchte|will)\\p{L}*(?: (?:bitte|ich|mir|noch|uns))* einen(?: \\p{L}+){0,2} plan",
  "(?:fai(?:s|tes)|crée|prépare|écris|veux|faut)\\p{L}*(?:[ -](?:moi|nous))? un(?: autre| nouveau)? plan",
  "(?:haz|crea|prepara|escribe|quiero|necesito)\\p{L}* (?:un|otro)(?: nuevo)? plan",
  "(?:fammi|crea|prepara|scrivi|voglio)\\p{L}* un(?: altro| nuovo)? piano",
  "(?:faz|faça|cri[ae]|quero)(?:-me)? (?:um|outro)(?: novo)? plano",
  "(?:maak|schrijf|wil)(?: (?:graag|me|ons))* een(?: ander| nieuw)? plan",
].join("|")})(?!\\p{L})`, "iu");

const planTalk = phrasePattern(
  "plans?", "blueprints?", "master ?plan", "architect", "architecture", "sections?", "mermaid", "visual ?map", "flow ?map",
  "workflow ?map", "diagram", "checklist", "phase ?\\d\\w*", "add (?:this|these|it|that|them) to", "incorporate", "evaluate the entire",
  "undo", "revert", "roll ?back", "restore v\\d+", "redo",
  "steps?", "milestones?", "to-?dos?", "(?:left|remains) (?:for (?:me|us|you) )?to (?:do|be done)", "still (?:to do|open|missing)",
  "what(?:'s| is| comes) (?:left(?! (?:from|in|of|on) )|missing|next)", "how far (?:are|did|have) (?:we|you)",
  "(?:cross|strike|tick)(?:ed)? (?:\\S+ ){0,5}off", "mark (?:\\S+ ){1,5}done",
);

export function asksForPlan(prompt: string): boolean {
  return newPlan.test(prompt);
}

export function asksForPlanning(prompt: string): boolean {
  return planning.test(prompt) || oneMore.test(bareOrder(prompt)) || planningElsewhere.test(prompt);
}

/** Whether the owner wants a plan of its own instead of another version of the one at hand. */
export function wantsNewSeparatePlan(text = ""): boolean {
  return newPlanWish.test(text.slice(0, 1600));
}

export function mentionsPlanWork(text: string): boolean {
  return planTalk.test(text);
}

/** The owner wants a plan made from an inspection of every page; false while the session does other work. */
export function isXrayPlanRequest(prompt: string): boolean {
  const intent = getSessionIntentClassification();
  if (intent && intent.kind !== "xray_architecture_recon") return false;
  const text = prompt.trim();
  if (appliedReview.test(text) || takesBack.test(text.slice(0, 140))) return false;
  return plan.test(text) && thoroughInspection.test(text);
}

/** The owner wants the findings of a review, or other changes, in the plan at hand. */
export function isApplyReviewRevisionRequest(prompt: string): boolean {
  const text = prompt.trim();
  return appliedReview.test(text) || (planRevision.test(text) && !isXrayPlanRequest(text));
}
