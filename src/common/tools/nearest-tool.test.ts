/*
 * Checks which tool findNearestTool picks for a name that no tool has. The candidates come from
 * the real tool tables, so a new tool or a changed example there can shift these results.
 */
import { expect, it } from "vitest";
import { findNearestTool } from "./nearest-tool.ts";

// Slips pass from a likeness of 0.5: "naviagte" and "navigate" have 7 pairs of letters each and
// share 4, so 8 / 14 = 0.57. "create_task" has no telling word left, so it drops out before its
// "title" could count as a fitting parameter.
it.each([
  ["clik", ["target"], "click"],
  ["browser_click", ["target"], "click"],
  ["clickElement", ["selector"], "click"],
  ["goto", ["url"], "navigate"],
  ["open_url", ["url"], "navigate"],
  ["web_search", ["query"], "search"],
  ["google_search", ["query"], "search"],
  ["type_text", ["target", "text"], "type"],
  ["fill", ["target", "text"], "type"],
  ["read_file", ["filePath"], "read_project_file"],
  ["write_file", ["filePath", "content"], "write_code_file"],
  ["edit_file", ["filePath", "searchBlock"], "apply_surgical_edit"],
  ["bash", ["command"], "run_local_script"],
  ["execute_command", ["command"], "run_local_script"],
  ["list_files", [], "list_project_files"],
  ["get_page_content", [], "read_page"],
  ["select_option", ["target", "text"], "select"],
  ["done", ["summary"], "finish_task"],
  ["task_complete", [], "finish_task"],
  ["ask_human", ["question"], "ask_user"],
  ["remember", ["content"], "save_memory"],
  ["scroll_down", [], "scroll"],
  ["export_csv", ["filename"], "harvest_structured_web_data"],
  ["extract_table", [], "harvest_structured_web_data"],
  ["schedule", ["time"], null],
  ["send_email", ["to", "subject", "content"], null],
  ["create_invoice", ["title"], null],
  ["create_task", ["title"], null],
  ["naviagte", [], "navigate"],
])("%s with %j means %s", (name, parameters, tool) => {
  expect(findNearestTool(name, parameters)).toBe(tool);
});
