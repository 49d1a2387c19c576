import type { ToolGroup } from "./tool-facts.ts";

const noCollections = {
  waitsFor: "projects keep no clippings, references or decisions in the studio so far",
  instead: "Write what matters into the project's NOTES.md.",
} as const;

export const projectToolFacts = {
  list_projects: { effect: "reads", reach: null, example: {}, guide: "lists the owner's projects" },
  open_project: {
    effect: "changes", reach: null, example: { name: "Tea Shop" },
    guide: "turns to another project; files and scripts are those of the open one",
  },
  cross_project_note: {
    effect: "changes", reach: "notes",
    needs: [["note", "content", "text", "summary"], ["targetProjectName", "targetProject", "projectId", "projectName", "name", "target"]],
    example: { projectName: "Tea Shop", note: "The logo has changed." },
    guide: "leaves a note for another project",
  },
  create_coding_project: {
    effect: "changes", reach: "code", needs: [["name", "projectId", "projectName", "title", "target"]], example: { name: "Tea Shop" },
    guide: "makes a project with a folder of its own",
  },
  clip_web_research: { effect: "changes", reach: "notes", ...noCollections },
  capture_browser_reference: { effect: "changes", reach: "notes", ...noCollections },
  enqueue_architecture_decision: { effect: "changes", reach: "notes", ...noCollections },
} as const satisfies ToolGroup;
