import type { ToolGroup } from "./tool-facts.ts";

const noInspection = { waitsFor: "inspecting other software isn't part of the studio so far" } as const;

/** Other people's software, and ways through websites. */
export const knowledgeToolFacts = {
  xray_inspect_web: { effect: "reads", reach: null, ...noInspection },
  xray_inspect_binary: { effect: "reads", reach: "computer", ...noInspection },
  xray_compare_project_gap: { effect: "reads", reach: null, ...noInspection },
  mcp_search_tools: { effect: "reads", reach: null, ...noInspection },
  mcp_call_tool: { effect: "changes", reach: "services", ...noInspection },
  learn_website_autonomous: {
    effect: "changes", reach: "notes", waitsFor: "the studio can't turn what you did on a website into a skill so far",
  },
} as const satisfies ToolGroup;
