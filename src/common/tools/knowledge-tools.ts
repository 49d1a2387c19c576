import type { ToolGroup } from "./tool-facts.ts";

/** Other people's software, and ways through websites. */
export const knowledgeToolFacts = {
  xray_inspect_web: {
    effect: "reads", reach: null, opens: ["url"], isToldOnDemand: true, example: { url: "https://shop.example" },
    guide: "tells how a web page is made",
  },
  xray_inspect_binary: {
    effect: "reads", reach: "computer", isToldOnDemand: true, needs: [["filePath"]],
    otherNames: { filePath: ["target", "query", "path", "targetPath", "program", "name"] }, example: { filePath: "Obsidian" },
    guide: "tells what an installed program is built with",
  },
  xray_compare_project_gap: {
    effect: "reads", reach: null, isToldOnDemand: true, example: { query: "its order list" },
    guide: "compares what was inspected with the project, and asks the owner what of it he wants",
  },
  mcp_search_tools: {
    effect: "reads", reach: null, isToldOnDemand: true, otherNames: { query: ["target", "text"] }, example: { query: "sqlite" },
    guide: "finds the tool that describes a kind of file",
  },
  mcp_call_tool: {
    effect: "reads", reach: "computer", isToldOnDemand: true, needs: [["mcpTool"]],
    otherNames: { mcpTool: ["toolName", "name", "target", "query"], mcpArgs: ["apiPayload", "arguments", "args", "toolArgs"] },
    example: { mcpTool: "inspect_sqlite_database", mcpArgs: { path: "/home/ana/notes.db" } },
    guide: "describes a file with one of those tools: how it is built, never what it holds",
  },
  learn_website_autonomous: {
    effect: "changes", reach: "notes", isToldOnDemand: true, otherNames: { query: ["category"], content: ["summary"] },
    example: { query: "find_invoice", content: "Search the invoices by customer" },
    guide: "keeps the way that you have just gone through a website",
  },
} as const satisfies ToolGroup;
