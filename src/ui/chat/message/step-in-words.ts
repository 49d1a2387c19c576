/** By tool: as an order, as done, and what it was done to where no name is known. */
const verbs: Partial<Record<string, [order: string, done: string, object?: string]>> = {
  click: ["click", "Clicked", "an element"],
  type: ["type into", "Typed into", "a field"],
  select: ["choose", "Chose", "from a list"],
  press_key: ["press", "Pressed", "a key"],
  scroll: ["scroll", "Scrolled"],
  wait: ["wait", "Waited"],
  navigate: ["open", "Opened", "a page"],
  open_tab: ["open", "Opened", "a tab"],
  headless_browse: ["open", "Opened", "a page"],
  switch_tab: ["go to", "Went to", "another tab"],
  close_tab: ["close", "Closed", "a tab"],
  go_back: ["go back", "Went back"],
  read_page: ["read", "Read", "the page"],
  search: ["search the web for", "Searched the web for", "something"],
  harvest_structured_web_data: ["read the table", "Read the table"],
  login: ["sign in to", "Signed in to", "the site"],
  vault_auto_login: ["sign in to", "Signed in to", "the site"],
  list_project_files: ["look through", "Looked through", "the project's files"],
  read_project_file: ["read", "Read", "a file"],
  read_code_range: ["read", "Read", "a file"],
  write_code_file: ["write", "Wrote", "a file"],
  apply_surgical_edit: ["change", "Changed", "a file"],
  run_command: ["run", "Ran", "a command"],
  run_local_script: ["run", "Ran", "a script"],
  upsert_plan_artifact: ["save", "Saved", "a plan"],
  create_plan_artifact: ["begin", "Began", "a plan"],
  patch_plan_artifact: ["change", "Changed", "the plan"],
  undo_plan_update: ["take back", "Took back", "the plan's last change"],
  redo_plan_update: ["bring back", "Brought back", "the plan's last change"],
  merge_plan_artifacts: ["merge", "Merged", "two plans"],
  surgical_api_review: ["ask", "Asked", "a second model"],
  consult_web_ai: ["ask", "Asked", "an AI chat"],
  xray_inspect_web: ["look into", "Looked into", "the page"],
  xray_inspect_binary: ["look into", "Looked into", "a program"],
  xray_compare_project_gap: ["compare it with the project", "Compared it with the project"],
  mcp_search_tools: ["find a tool for", "Found a tool for", "a file"],
  mcp_call_tool: ["look into", "Looked into", "a file"],
  ask_user: ["ask you", "Asked you"],
  finish_task: ["finish the task", "Finished the task"],
};

const stepForm = /^(\w+)(?: (".*"))?(?: \((failed|denied|stopped)\))?$/s;
/** It meant something while the step ran, and nothing to the owner. */
const elementNumber = /(?: in )?"\[?#\d+\]?"/g;

/** A step of the agent as its owner reads it: `Chose "Chicago" in "City"` for `select "Chicago" in "City"`. */
export function stepInWords(step: string, isDone = true): string {
  const [, tool = "", named = "", fault] = stepForm.exec(step) ?? [];
  if (!tool) return step;
  const plain = tool.replaceAll("_", " ");
  const [order, done, object = ""] = verbs[tool] ?? [plain, plain.charAt(0).toUpperCase() + plain.slice(1)];
  const target = named.replace(elementNumber, "") || object;
  const problem = fault ? `${fault.charAt(0).toUpperCase()}${fault.slice(1)}: ` : "";
  return `${problem}${fault || !isDone ? order : done} ${target}`.trim();
}

/** "3 steps, the last one failed": whatever the reply says of them. */
export function countSteps(steps: readonly string[]): string {
  // That only the answer was not accepted is no matter of the work.
  const last = steps.findLast((step) => !step.startsWith("finish_task")) ?? "";
  const fault = stepForm.exec(last)?.[3];
  const count = steps.length === 1 ? "1 step" : `${steps.length} steps`;
  return fault ? `${count}, ${steps.length === 1 ? "" : "the last one "}${fault}` : count;
}
