/*
 * Describes the tools that list, make and switch projects, pass notes between them and record what
 * a project is to become. The entries are plain data, from which parametersOfTool and
 * findNearestTool learn names and examples. Setting milestones and leaving a choice to the owner
 * have the effect "reads", whereas notes, a new project and the turn to another one are "changes".
 * Four tools are told on demand, so the guide that goes with every request leaves them out.
 */
import type { ToolGroup } from "./tool-facts.ts";

/**
 * Each inner list of needs holds names for one parameter, and every list has to be met: "text"
 * with "target" is enough for cross_project_note, "text" alone is not. The satisfies clause checks
 * the entries against ToolGroup, while "as const" keeps the literal keys and values that a type
 * such as WorkingTool picks from.
 */
export const projectToolFacts = {
  list_projects: { effect: "reads", reach: null, worksOn: "otherProject", example: {}, guide: "lists the owner's projects" },
  open_project: {
    effect: "changes", reach: null, worksOn: "otherProject", example: { name: "Tea Shop" },
    guide: "turns to another project, whose files and commands you then work with",
  },
  cross_project_note: {
    effect: "changes", reach: "notes", worksOn: "otherProject",
    needs: [["note", "content", "text", "summary"], ["targetProjectName", "targetProject", "projectId", "projectName", "name", "target"]],
    example: { projectName: "Tea Shop", note: "The logo has changed." },
    guide: "leaves a note for another project; what the owner wants done there you do in that project",
  },
  create_coding_project: {
    effect: "changes", reach: "code", needs: [["name", "projectId", "projectName", "title", "target"]], otherNames: { company: ["companyName"] }, example: { name: "Tea Shop" },
    guide: 'makes a project with a folder of its own, for software or a web page. A letter or a list needs none: {"tool":"write_code_file","filePath":"Letter.md","content":"…"} saves it for the owner. It belongs to the company of the open project, unless "company" names another',
  },
  compile_three_plans: {
    effect: "reads", reach: "plans", isToldOnDemand: true, otherNames: { milestones: ["steps", "checklist"] },
    example: { milestones: ["Cart", "Checkout"] },
    guide: 'sets what the project is to reach, in order, and writes its MASTER_PLAN.md, ARCHITECTURE.md and TRUTH_PLAN.md anew from that, its notes, research and references. "dropped" lists the milestones that the user no longer wants, also the old name of a renamed one',
  },
  clip_web_research: {
    effect: "changes", reach: "notes", isToldOnDemand: true, needs: [["content"]], otherNames: { content: ["text", "summary", "note"] },
    example: { title: "Prices of other tea shops", url: "https://tea.example/prices", content: "Green tea: $4 to $7." },
    guide: "keeps what you have found out in the project's RESEARCH.md",
  },
  capture_browser_reference: {
    effect: "changes", reach: "notes", isToldOnDemand: true, otherNames: { note: ["notes", "content", "text", "summary"] },
    example: { title: "Their checkout", note: "Ours shall look like it." },
    guide: "keeps a picture of the page in front as a model for the project's design",
  },
  enqueue_architecture_decision: {
    effect: "reads", reach: "plans", isToldOnDemand: true, needs: [["question"], ["optionA"], ["optionB"]],
    otherNames: { question: ["title"], contextSummary: ["context", "content", "summary"] },
    example: { question: "Where do orders go?", optionA: "SQLite", optionB: "Postgres", recommendedOption: "A" },
    guide: "leaves a choice to the owner while you work on as you recommend",
  },
} as const satisfies ToolGroup;
