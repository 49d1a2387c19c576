interface ToolGuide {
  example: { tool: string; [parameter: string]: unknown };
  effect: string;
}

/** What the model is told it can do. A tool stands here only when it works. */
const toolGuides: ToolGuide[] = [
  { example: { tool: "navigate", url: "https://example.com" }, effect: "opens an address. Another site gets a tab of its own, and one that is open already is shown there" },
  { example: { tool: "search", query: "tree service Austin reviews" }, effect: "searches the web" },
  { example: { tool: "open_tab", url: "https://example.com" }, effect: "opens an address in a new tab, which becomes the active one" },
  {
    example: { tool: "switch_tab", target: "#2" },
    effect: "goes to an open tab: its place in the list of tabs, or words of its title or address",
  },
  { example: { tool: "close_tab", target: "#2" }, effect: "closes a tab that you opened and no longer need" },
  { example: { tool: "go_back" }, effect: "goes back to the page before" },
  {
    example: { tool: "read_page" },
    effect: "reads the active page. Every other step in the browser ends with a reading too, so you need this only for a page that was open already or has changed by itself",
  },
  {
    example: { tool: "click", target: "#12" },
    effect: 'clicks an element: its number, or its exact visible text, as in "target":"Sign up"',
  },
  {
    example: { tool: "type", target: "#7", text: "42 Oak Street" },
    effect: 'replaces what a field holds; with "submit":true it presses Enter afterwards',
  },
  { example: { tool: "select", target: "#9", text: "Texas" }, effect: "chooses an option of a drop-down list" },
  {
    example: { tool: "press_key", key: "Escape" },
    effect: "presses Enter, Escape, Tab, Space, Backspace, Delete, Home, End, PageUp, PageDown or an arrow key such as ArrowDown",
  },
  {
    example: { tool: "scroll", direction: "down" },
    effect: 'moves the page by most of a screen: "down", "up", "top" or "bottom"; with "target":"#12" it moves the list or pane around that element',
  },
  { example: { tool: "wait", waitMs: 2000 }, effect: "gives a page time that is still working" },
  {
    example: { tool: "harvest_structured_web_data" },
    effect: 'reads a table or long list to its end, over all its pages, into a file; with "target":"Invoices" the one of that heading, with "target":"#12" the one around that element',
  },
  { example: { tool: "watch_video" }, effect: "plays the page's video to its end and gives what it says, where it has captions" },
  {
    example: { tool: "set_task_checklist", steps: ["Open the shop", "Order the tea"] },
    effect: 'plans a long task; later {"stepId":"step_1","status":"done"} ticks a step off',
  },
  { example: { tool: "update_state_md", content: "The tea is ordered: 4417." }, effect: "keeps a note for later tasks" },
  {
    example: { tool: "search_history", query: "tea", dateFrom: "2026-12-01" },
    effect: "searches all chats and the plans of the project",
  },
  {
    example: { tool: "login", siteName: "GitHub" },
    effect: "signs in with the owner's saved credentials; you never see the password",
  },
  {
    example: { tool: "save_vault", siteName: "Shop", url: "https://shop.com", username: "ana", password: "…" },
    effect: "keeps a sign-in or key that the owner gave you",
  },
  {
    example: { tool: "get_vault_secret", siteName: "Stripe" },
    effect: 'gives a handle for a saved key, never the key itself; "type" with "vaultHandle" puts it into a field',
  },
  {
    example: { tool: "inject_vault_secret_to_env", vaultHandle: "vault_…", envKey: "STRIPE_SECRET_KEY" },
    effect: "writes a saved key into the open project's .env; you never see it",
  },
  { example: { tool: "save_memory", title: "Invoices", content: "Net 14 days, sent on Fridays." }, effect: "keeps a fact about the owner's company for good" },
  { example: { tool: "inspect_devtools" }, effect: "lists a page's errors, requests and layout faults" },
  {
    example: { tool: "open_real_chrome", url: "https://example.com", accountEmail: "ana@example.com" },
    effect: "opens a page in the owner's own Chrome, for sites that refuse this browser; your steps go there until you return",
  },
  { example: { tool: "return_to_docked_browser" }, effect: "comes back to the docked tab that was left" },
  { example: { tool: "list_projects" }, effect: "lists the owner's projects" },
  { example: { tool: "open_project", name: "Tea Shop" }, effect: "turns to another project; files and scripts are those of the open one" },
  { example: { tool: "cross_project_note", projectName: "Tea Shop", note: "The logo has changed." }, effect: "leaves a note for another project" },
  { example: { tool: "create_coding_project", name: "Tea Shop" }, effect: "makes a project with a folder of its own" },
  { example: { tool: "list_project_files", query: "cart" }, effect: "lists the project's files, all or those that the words name" },
  {
    example: { tool: "read_code_range", filePath: "src/cart.ts", startLine: 1, endLine: 80 },
    effect: "reads lines of a file of the project",
  },
  { example: { tool: "write_code_file", filePath: "src/cart.ts", content: "…" }, effect: "writes a whole file of the project" },
  {
    example: { tool: "apply_surgical_edit", filePath: "src/cart.ts", searchBlock: "let total = 1;", replaceBlock: "let total = 0;" },
    effect: "replaces one piece of a file, which must stand there exactly so, and once",
  },
  { example: { tool: "run_local_script", command: "npm test" }, effect: "runs a command in the project's folder" },
  {
    example: { tool: "manage_qa_dev_server", devServerAction: "start" },
    effect: 'starts the project\'s web server and gives its address; "stop" ends it, "status" tells of it',
  },
  { example: { tool: "get_activity_log" }, effect: "lists what you did in the browser lately, also in other chats" },
  {
    example: { tool: "search_cold_history", query: "roofer quote price shingles" },
    effect: "searches earlier messages of this chat that you no longer see; name several words for the same thing, as the old message may have put it",
  },
  {
    example: { tool: "ask_user", question: "Which of the two addresses is right?" },
    effect: "asks the owner and waits for the answer; write nothing beside it",
  },
  {
    example: { tool: "finish_task", summary: "Booked the van for Tuesday, 9:00. Confirmation 4417." },
    effect: "ends a task; the summary is your whole answer to the owner, with names and figures. A long answer or a table you write as plain text instead, without an action",
  },
];

export const offeredTools: ReadonlySet<string> = new Set(toolGuides.map(({ example }) => example.tool));

export const toolGuideText = toolGuides
  .map(({ example, effect }) => `- ${JSON.stringify(example)}: ${effect}`)
  .join("\n");
