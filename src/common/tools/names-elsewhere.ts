/*
 * Turns the name by which a model calls a tool into the studio's own. The table is written by own
 * name, for easy reading, and turned round once at loading into a map that ownNameOfTool searches
 * together with allTools.
 */
import { allTools } from "./all-tools.ts";

/** What models call the studio's tools that have learned to work with others. Only names that leave no doubt. */
const namesElsewhere = {
  navigate: ["open_url", "open_page", "open_website", "goto", "go_to", "goto_url", "go_to_url", "navigate_to", "visit"],
  search: ["web_search", "search_web", "google_search"],
  open_tab: ["new_tab", "open_new_tab", "create_tab", "tab_new"],
  switch_tab: ["switch_to_tab", "go_to_tab", "change_tab", "select_tab", "tab_select"],
  close_tab: ["tab_close"],
  go_back: ["navigate_back", "back"],
  read_page: ["get_page_content", "get_page_text", "browser_snapshot"],
  click: ["click_element", "tap"],
  type: ["fill", "fill_in", "fill_field", "type_text", "input_text", "enter_text"],
  select: ["select_option", "choose_option"],
  login: ["sign_in", "log_in"],
  press_key: ["key_press", "keypress", "hit_key"],
  scroll: ["scroll_page"],
  wait: ["wait_for", "sleep"],
  update_state_md: ["save_note", "add_note", "take_note", "make_note", "write_note"],
  save_memory: ["remember", "add_memory", "store_memory", "create_memory"],
  create_plan_artifact: ["create_plan", "make_plan", "new_plan"],
  upsert_plan_artifact: ["save_plan", "update_plan", "write_plan"],
  ask_user: ["ask_human", "ask_owner", "ask_question"],
  finish_task: ["finish", "done", "complete_task", "task_complete", "final_answer", "answer", "answer_user", "respond_to_user", "attempt_completion"],
  create_coding_project: ["create_project", "new_project", "add_project", "create_company", "add_company"],
  open_project: ["switch_project", "select_project", "switch_to_project", "switch_company", "select_company"],
  program_custom_bot: ["create_bot", "create_custom_bot", "new_bot", "make_bot", "add_bot"],
  list_project_files: ["list_files", "list_dir", "list_directory", "ls", "glob"],
  read_project_file: ["read_file", "view_file", "cat"],
  write_code_file: ["write_file", "create_file"],
  apply_surgical_edit: ["edit_file", "str_replace", "search_replace", "replace_in_file"],
  search_codebase: ["grep", "grep_search", "search_files", "search_code", "codebase_search"],
  run_local_script: ["bash", "shell", "run_shell", "run_shell_command", "execute_command", "run_terminal_cmd"],
  call_official_api: ["call_api", "api_request"],
  // As the database is called in an app's own page.
  db_query_records: ["listrecords", "list_records", "db_list_records", "query_records"],
  db_upsert_record: ["upsertrecord", "upsert_record", "db_insert_record", "db_update_record", "db_add_record", "update_record", "add_record", "create_record"],
  db_delete_record: ["deleterecord", "delete_record"],
} as const;

/**
 * Gives pairs such as "open_url" to "navigate". A name listed under two tools would go to the
 * later one without an error. Write other names in small letters, since the search lowers what it
 * looks for.
 */
const ownNames = new Map<string, string>(Object.entries(namesElsewhere).flatMap(([own, others]) => others.map((other) => [other, own] as const)));

/** The studio's own name for a tool, also of "readPage", "read-page" and "default_api.read_page"; what no tool is called stays as it was written. */
export function ownNameOfTool(name: string): string {
  const written = name.trim();
  // The order matters: "default_api.readPage()" loses its prefix, then its brackets, and becomes
  // "read_Page"; capitals are lowered only below, because they mark where words begin.
  const spelled = written.replace(/^(?:browser|default_api|functions|tools?)[.:]/i, "").replace(/\(\)$/, "").replace(/(?<=[a-z\d])(?=[A-Z])|[\s-]+/g, "_");
  // The least changed spelling wins. "browser_snapshot" is thus found as it stands, before
  // "browser_" is cut off, while "browser_click" is found only without it.
  const known = [written, spelled, spelled.replace(/^browser_/i, "")].map((some) => some.toLowerCase()).find((some) => allTools.has(some) || ownNames.has(some));
  // An unknown name goes back untrimmed. For a known one the table comes first, so a name that is
  // also in allTools would still be redirected.
  return known === undefined ? name : (ownNames.get(known) ?? known);
}
