import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { getSessionIntentClassification } from "./session-intent.ts";

const appliedReview = /^📌\s*apply\s+these\s+senior\s+architect\s+review\s+findings/i;
const takesBack = phrasePattern("undo", "redo", "revert", "roll\\s*back", "approve scope");
const plan = phrasePattern("plan", "blueprint", "master\\s*plan");
const thoroughInspection = phrasePattern(
  "xray_inspect_web", "x-?ray", "inspection tool",
  "inspect (?:every|each|all) (?:page|tab|link|section|screen|view|layout|menu)s?",
  "look at (?:every|each|all) (?:page|tab|link|section|screen|view)s?", "every page and every link",
  "study (?:every|each|all|the) (?:page|layout|ui|section|template)s?", "template and layout",
  "click (?:through|every|each) (?:link|tab|page|item|section)s?",
);
const newPlan = phrasePattern(
  "(?:make|create|write|draft|build) (?:a )?(?:(?:brand new|new|separate) )?(?:master )?(?:plan|blueprint)",
);
const activePlan = "(?:the )?(?:(?:active|current) )?(?:plan|blueprint)";
const planRevision = phrasePattern(
  "apply (?:these|this|the) (?:(?:senior architect|architect|advisor|gemini|argon) )?review",
  "incorporate (?:these|this|the) (?:review|critique|advisor)",
  `update ${activePlan} (?:with|based on|to include|to fix|for)`, `(?:revise|patch) ${activePlan}`,
  "fold (?:(?:in|these|the) )?(?:review|findings|changes) into (?:the )?(?:plan|blueprint)",
);

export function asksForPlan(prompt: string): boolean {
  return newPlan.test(prompt);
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
