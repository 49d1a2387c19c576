import type { ToolGroup } from "./tool-facts.ts";

/** The task itself, and what the studio remembers. */
export const taskToolFacts = {
  set_task_checklist: {
    effect: "reads", reach: "plans", needs: [["steps", "stepId"]], otherNames: { steps: ["checklist", "items"] }, example: { steps: ["Open the shop", "Order the tea"] },
    guide: 'plans a long task; {"stepId":"step_1","status":"done"} ticks a step off',
  },
  update_state_md: {
    effect: "changes", reach: "notes", needs: [["content", "text", "notes", "summary", "replaces"]], otherNames: { content: ["note"] }, example: { content: "The tea is ordered: 4417." },
    guide: 'keeps a note for later tasks; "replaces" names an old one that goes',
  },
  save_memory: {
    effect: "changes", reach: "notes", needs: [["content", "text", "notes", "summary"]], otherNames: { title: ["key", "topic"], content: ["note", "fact", "memory"] }, example: { title: "Invoices", content: "Net 14 days, sent on Fridays." },
    guide: `keeps a fact about the owner's company for good; with "isPersonal":true one about himself, for all his companies`,
  },
  forget_memory: {
    effect: "changes", reach: "notes", worksOn: "memory", needs: [["title", "target", "name"]], otherNames: { title: ["key", "topic"] }, example: { title: "Invoices" },
    guide: "takes such a fact away again, by its title in the notes, or a rule for a site, by its words",
  },
  search_history: {
    effect: "reads", reach: null, example: { query: "tea", dateFrom: "2026-12-01" },
    guide: "searches all chats and the project's plans",
  },
  search_cold_history: {
    effect: "reads", reach: null, worksOn: "earlierMessages", example: { query: "roofer quote price shingles" },
    guide: "searches earlier messages of this chat that you no longer see; give several words for the same thing",
  },
  get_activity_log: { effect: "reads", reach: null, example: {}, guide: "lists your latest steps in the browser, in all chats" },
  ask_user: {
    effect: "reads", reach: null, otherNames: { question: ["message", "prompt", "text", "content", "query"] },
    example: { question: "Which of the two addresses is right?" },
    guide: "asks the owner and waits; write nothing beside it",
  },
  finish_task: {
    effect: "reads", reach: null, example: { summary: "Booked the van for Tuesday, 9:00." },
    guide: "ends a task; the summary is your whole answer to the owner, with names and figures. A long answer or a table you write as plain text instead, without an action",
  },
} as const satisfies ToolGroup;
