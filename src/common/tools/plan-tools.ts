/*
 * Holds what is known of the plan tools before one runs, as plain data without handlers.
 * parametersOfTool gathers the names in an entry's example, needs and otherNames, and
 * findNearestTool weighs the example's keys against what a model has sent. Words in double quotes
 * within a guide count as parameters too: undo_plan_update has an empty example, so
 * "targetVersion" is known from its guide alone. The two tools that ask an AI elsewhere reach
 * "services", and isLong raises their time limit from 30 to 240 seconds.
 */
import type { ToolGroup } from "./tool-facts.ts";

/**
 * The shorthand in otherNames turns this constant's name into the parameter's own name, so
 * renaming the constant renames the parameter in the facts.
 */
const content = ["markdown", "text", "prompt"];
const operations = ["sections"];
const checklistUpdates = ["checklist", "steps"];
/**
 * Here "text" means the question, but for the plan tools it means "content", which is a parameter
 * of its own there. The two lists must therefore stay apart.
 */
const question = ["query", "text", "content"];
/**
 * Optional for both tools that take it, as their needs hold the question alone.
 */
const contextFiles = ["files", "filePaths", "paths"];

/** Plans, and the second opinions on them. Planning changes nothing but plans, so plan mode leaves it. */
export const planToolFacts = {
  upsert_plan_artifact: {
    effect: "reads", reach: "plans", otherNames: { content, operations, checklistUpdates },
    example: { title: "New checkout", content: "# New checkout\n\n- [ ] Compare the providers" },
    guide: 'saves a plan that the owner asks for, with a line for each step; later, it keeps what you leave out, unless "allowSectionRemovals":true. "createNewSeparatePlan":true begins another',
  },
  create_plan_artifact: { sameAs: "upsert_plan_artifact" },
  patch_plan_artifact: {
    effect: "reads", reach: "plans", worksOn: "plan", otherNames: { content, operations, checklistUpdates },
    example: {
      operations: [{ heading: "Rollback", content: "…" }],
      checklistUpdates: [{ label: "Compare the providers", status: "done" }],
    },
    guide: 'writes or adds single sections of the plan, and ticks steps; all else stays word for word. With "allowSectionRemovals":true, "content":"" takes a section out, and rows and files that you leave out go too',
  },
  undo_plan_update: {
    effect: "reads", reach: "plans", worksOn: "plan", example: {}, guide: 'takes the last change of the plan back; "targetVersion":2 goes back to version 2',
  },
  redo_plan_update: { effect: "reads", reach: "plans", worksOn: "plan", example: {}, guide: "brings back what was undone last" },
  merge_plan_artifacts: {
    effect: "reads", reach: "plans", worksOn: "severalPlans", needs: [["sourcePlanId"]],
    otherNames: { sourcePlanId: ["source"], targetPlanId: ["target", "planId"] },
    example: { sourcePlanId: "plan_2", targetPlanId: "plan_1" }, guide: "takes one plan into another; both stay",
  },
  surgical_api_review: {
    effect: "reads", reach: "services", worksOn: "plan", isLong: true, otherNames: { question, contextFiles }, needs: [["question"]],
    example: { question: "What does this plan overlook?", contextFiles: ["prisma/schema.prisma"] },
    inShort: "asks a second model about the plan; costs money, so only when the owner wants a second opinion",
    guide: "asks a second model about the plan; costs money, so only when the owner wants a second opinion",
  },
  consult_web_ai: {
    effect: "reads", reach: "services", isLong: true, otherNames: { question, contextFiles, siteName: ["provider", "url"] }, needs: [["question"]],
    example: { question: "What does this plan overlook?", siteName: "gemini", contextFiles: ["ARCHITECTURE.md"] },
    inShort: "asks Gemini, ChatGPT, Claude or another AI chat, with the owner's sign-in; only when he wants that",
    guide: "asks the one of Gemini, ChatGPT, Claude, Perplexity, AI Studio, Grok and DeepSeek that the owner has named, with his sign-in; only when he wants that. Any other AI chat you use as any page",
  },
} as const satisfies ToolGroup;
