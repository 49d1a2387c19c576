import { notDenied, wishPattern } from "#common/guards/owner/owners-speech.ts";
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
  "(?:make|create|write|draft|build) (?:(?:me|us) )?(?:a )?(?:(?:brand new|new|separate) )?(?:master )?(?:plan|blueprint)",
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
const newPlanWish = phrasePattern(
  // Something new for "the plan" belongs into the one that stands.
  `${notDenied}(?:make|create|start|draft|write|build|generate|put together)(?: me| us)?(?: an?)? `
    + `(?:${brandNew}|separate|completely new|whole new|fresh|new) (?:(?!(?:the|this|that|our|my|version|revision) )[^\\s.,;:!?]+ ){0,4}${anyPlan}`,
  "not (?:a new|another) version", "(?:do not|don't) make a new version",
  "(?:do not|don't) update(?: the)? (?:old|existing|current|previous|same) plan",
  // "The separate plan" is there already.
  `${notDenied}(?<!(?<!\\w)(?:my|our|that|the|this) )(?:separate|${brandNew}) plan`,
  "new v1 (?:plan|blueprint)",
);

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
