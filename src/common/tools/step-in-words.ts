/** By tool: as an order, as done, and what it was done to where no name is known. */
const verbs: Partial<Record<string, [order: string, done: string, object?: string]>> = {
  click: ["click", "Clicked", "something on the page"],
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
  watch_video: ["watch", "Watched", "a video"],
  inspect_devtools: ["look for faults in", "Looked for faults in", "the page"],
  open_real_chrome: ["open in your Chrome:", "Opened in your Chrome:", "a page"],
  return_to_docked_browser: ["come back from your Chrome", "Came back from your Chrome"],
  open_headed_browser: ["show you", "Showed you", "a page"],
  set_task_checklist: ["update its list of steps", "Updated its list of steps"],
  update_state_md: ["note something for later", "Noted something for later"],
  save_memory: ["remember a fact", "Remembered a fact"],
  forget_memory: ["forget", "Forgot", "a fact"],
  search_history: ["search your chats for", "Searched your chats for", "something"],
  search_cold_history: ["search this chat for", "Searched this chat for", "something"],
  get_activity_log: ["look up its last steps", "Looked up its last steps"],
  save_vault: ["save in your vault:", "Saved in your vault:", "a sign-in"],
  get_vault_secret: ["use from your vault:", "Used from your vault:", "a key"],
  inject_vault_secret_to_env: ["give the project a key from your vault", "Gave the project a key from your vault"],
  list_projects: ["look through", "Looked through", "your projects"],
  open_project: ["open", "Opened", "a project"],
  cross_project_note: ["leave a note for another project", "Left a note for another project"],
  create_coding_project: ["make", "Made", "a project"],
  compile_three_plans: ["write", "Wrote", "the project's plans"],
  clip_web_research: ["note for the project:", "Noted for the project:", "what it found"],
  capture_browser_reference: ["keep a picture of the page", "Kept a picture of the page"],
  enqueue_architecture_decision: ["leave you a choice", "Left you a choice"],
  audit_git_diff_for_stubs: ["look through its changes", "Looked through its changes"],
  manage_qa_dev_server: ["see to the project's server", "Saw to the project's server"],
  search_codebase: ["search the project for", "Searched the project for", "something"],
  run_vyra_coder_milestone: ["let your own model change", "Let your own model change", "a file"],
  git_checkpoint: ["save a checkpoint", "Saved a checkpoint"],
  git_rollback_checkpoint: ["put files back", "Put files back"],
  git_clone_repo: ["fetch", "Fetched", "a repository"],
  git_create_branch: ["begin", "Began", "a branch"],
  git_open_pull_request: ["open a pull request", "Opened a pull request"],
  direct_zerudoravoz: ["give the coding program a task", "Gave the coding program a task"],
  ask_zerudoravoz: ["ask the coding program", "Asked the coding program"],
  ask_zerudoravoz_project: ["look up how the project stands", "Looked up how the project stands"],
  start_app_tunnel: ["make public", "Made public", "your app"],
  send_bug_report: ["report a fault", "Reported a fault"],
  mark_bug_verified: ["close a check", "Closed a check"],
  generate_qa_test_plan: ["begin a test of your app", "Began a test of your app"],
  record_qa_test_result: ["note a test's result", "Noted a test's result"],
  finalize_qa_execution_report: ["end the test of your app", "Ended the test of your app"],
  program_custom_bot: ["teach", "Taught", "a bot"],
  program_bot_autonomy: ["give a bot its rules", "Gave a bot its rules"],
  adjust_bot_traits: ["change how a bot comes across", "Changed how a bot comes across"],
  create_bot_voice: ["give a bot a voice", "Gave a bot a voice"],
  find_and_install_bot_face: ["find a face for a bot", "Found a face for a bot"],
  generate_bot_face: ["draw a face for a bot", "Drew a face for a bot"],
  open_bot_workspace_ui: ["show you an app", "Showed you an app"],
  db_query_records: ["look up records", "Looked up records"],
  db_upsert_record: ["save records", "Saved records"],
  db_delete_record: ["delete a record", "Deleted a record"],
  build_game_profile: ["save notes on a game", "Saved notes on a game"],
  inspect_multiwan_trunk: ["check your network", "Checked your network"],
  probe_link_mtu: ["measure the way to", "Measured the way to", "a server"],
  use_webcam: ["take a picture with your webcam", "Took a picture with your webcam"],
  run_desktop_app_bridge: ["run a script in a program", "Ran a script in a program"],
  call_official_api: ["ask a connected service", "Asked a connected service"],
  jobber_full_account_backup: ["save a copy of all that you have in Jobber", "Saved a copy of all that you have in Jobber"],
  stripe_export_payout_reconciliation: ["save what your Stripe payouts are made of", "Saved what your Stripe payouts are made of"],
  godaddy_sync_domain_records: ["save the records of your domains", "Saved the records of your domains"],
  ghl_sync_contacts_and_opportunities: ["save your contacts and opportunities", "Saved your contacts and opportunities"],
  check_workspace_webhooks: ["read news of your services", "Read news of your services"],
  provision_business_phone_and_sms: ["order a telephone number", "Ordered a telephone number"],
  route_inbound_call: ["set who answers your calls", "Set who answers your calls"],
  verify_company_inbox: ["look for a code in your inbox", "Looked for a code in your inbox"],
  analyze_jobsite_photo_and_stage_quote: ["work out a quote", "Worked out a quote"],
  create_tcg_tradein_order: ["write an offer for used things", "Wrote an offer for used things"],
  audit_tcg_barcode_receiving: ["check a parcel", "Checked a parcel"],
  update_buyer_stacks: ["note who has won what", "Noted who has won what"],
  trigger_obs_stream_action: ["switch your stream", "Switched your stream"],
  decode_vin_and_compare_parts: ["look up a vehicle", "Looked up a vehicle"],
  remote_control_device: ["ask another computer", "Asked another computer"],
  switch_back_local_device: ["come back to this computer", "Came back to this computer"],
  activate_remote_bot: ["let another bot take over", "Let another bot take over"],
  push_install_device: ["show how to connect", "Showed how to connect", "one more device"],
  control_smart_tv: ["work your television", "Worked your television"],
  throw_to_device: ["show on another screen:", "Showed on another screen:", "something"],
  send_watch_alert: ["write to your watch", "Wrote to your watch"],
  control_smart_device: ["switch something at home", "Switched something at home"],
  wake_on_lan: ["wake", "Woke", "a device"],
  scan_bluetooth_devices: ["look for your devices", "Looked for your devices"],
  learn_website_autonomous: ["remember its way through a site", "Remembered its way through a site"],
  ask_user: ["ask you", "Asked you"],
  finish_task: ["finish the task", "Finished the task"],
};

const stepForm = /^(\w+)(?: (".*"))?(?: \((failed|held back|denied|not done|(?:sent, then )?stopped(?:, but it may have gone out)?)(?:: [^()]*)?\))?$/s;
/** It meant something while the step ran, and nothing to the owner. */
const elementNumber = /(?: in )?"\[?#\d+\]?"/g;

/** A step of the agent as its owner reads it: `Chose "Chicago" in "City"` for `select "Chicago" in "City"`. */
export function stepInWords(step: string, isDone = true): string {
  const [, tool = "", named = "", fault] = stepForm.exec(step) ?? [];
  if (!tool) return step;
  const [order, done, object = ""] = verbOf(tool);
  const target = named.replace(elementNumber, "") || object;
  const problem = fault ? `${capitalized(fault)}: ` : "";
  return `${problem}${fault || !isDone ? order : done} ${target}`.trim();
}

/** A tool's work as an order, before the details of a step: "Write a file", "Save in your vault". */
export function toolInWords(tool: string): string {
  const [order, , object = ""] = verbOf(tool);
  return capitalized(order.endsWith(":") ? order.slice(0, -1) : `${order} ${object}`.trim());
}

/** A model may think up a tool, and call it "constructor". */
function verbOf(tool: string): readonly [order: string, done: string, object?: string] {
  const known = Object.hasOwn(verbs, tool) ? verbs[tool] : undefined;
  if (known) return known;
  const plain = tool.replaceAll("_", " ");
  return [plain, capitalized(plain)];
}

function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Stands behind a step that has found its page as the owner had left it meanwhile. */
export const ownerHadBrowser = "not done: the owner had the browser";

/** "3 steps, the last one failed": whatever the reply says of them. */
export function countSteps(steps: readonly string[]): string {
  // Neither an answer that was not accepted nor what the owner has done himself is a fault of the work.
  const last = steps.findLast((step) => !step.startsWith("finish_task") && !step.endsWith(`(${ownerHadBrowser})`)) ?? "";
  const fault = stepForm.exec(last)?.[3];
  const count = steps.length === 1 ? "1 step" : `${steps.length} steps`;
  return fault ? `${count}, ${steps.length === 1 ? "" : "the last one "}${fault}` : count;
}
