interface ToolGuide {
  example: { tool: string; [parameter: string]: unknown };
  effect: string;
}

/** What the model is told it can do. A tool stands here only when it works. */
const toolGuides: ToolGuide[] = [
  { example: { tool: "navigate", url: "https://example.com" }, effect: "opens an address in the active tab" },
  { example: { tool: "search", query: "tree service Austin reviews" }, effect: "searches the web in the active tab" },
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
