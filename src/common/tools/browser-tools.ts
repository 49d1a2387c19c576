import type { ToolGroup } from "./tool-facts.ts";

const url = ["address", "link", "uri"];

/** They work in the docked browser, and in the owner's real Chrome. */
export const browserToolFacts = {
  navigate: {
    effect: "reads", reach: null, opens: ["url", "target"], otherNames: { url }, example: { url: "https://example.com" },
    guide: "opens an address. Another site gets a tab of its own, and one that is open already is shown there",
  },
  search: { effect: "reads", reach: null, example: { query: "tree service Austin reviews" }, guide: "searches the web" },
  open_tab: {
    effect: "reads", reach: null, opens: ["url", "target"], otherNames: { url }, example: { url: "https://example.com" },
    guide: "opens an address in a new tab, which becomes the active one",
  },
  switch_tab: {
    effect: "reads", reach: null, example: { target: "#2" },
    guide: "goes to an open tab: its place in the list of tabs, or words of its title or address",
  },
  close_tab: { effect: "reads", reach: null, example: { target: "#2" }, guide: "closes a tab that you opened and no longer need" },
  go_back: { effect: "reads", reach: null, example: {}, guide: "goes back to the page before" },
  read_page: {
    effect: "reads", reach: null, opens: ["url"], example: {},
    guide: "reads the active page. Every other step in the browser ends with a reading too, so you need this only for a page that was open already or has changed by itself",
  },
  headless_browse: { isNamedByToolOnly: true, sameAs: "navigate" },
  click: {
    effect: "changes", reach: null, needs: [["target", "text"]], example: { target: "#12" },
    guide: 'clicks an element: its number, or its exact visible text, as in "target":"Sign up"; with "double":true twice, as to open a file or to edit a cell',
  },
  type: {
    effect: "changes", reach: null, needsEvenEmpty: [["text", "vaultHandle", "fromClipboard"]],
    otherNames: { target: ["field"] },
    example: { target: "#7", text: "42 Oak Street" },
    guide: 'replaces what a field holds, except for a quoted mail and the signature ("clearFirst":true replaces these too, "clearFirst":false adds to the end); with "replaces":"14:00" only these words, which keeps the rest of a long text; without "target" it writes where the cursor is, so that a row of a table is one reply: type, press_key "Tab", type. With "formatted":true an editor gets the Markdown in the text as bold words, lists, links and tables; with "submit":true it presses Enter afterwards, and with "fromClipboard":true instead of "text" it pastes what a page\'s Copy button has copied',
  },
  select: {
    effect: "changes", reach: null, isNamedByToolOnly: true, needs: [["target"], ["text", "option", "value"]],
    otherNames: { target: ["field"] },
    example: { target: "#9", text: "Texas" },
    guide: "chooses an option of a drop-down list",
  },
  press_key: {
    effect: "changes", reach: null, example: { key: "Escape" },
    guide: "presses Enter, Escape, Tab, Space, Backspace, Delete, Home, End, PageUp, PageDown or an arrow key such as ArrowDown",
  },
  scroll: {
    effect: "reads", reach: null, example: { direction: "down" },
    guide: 'moves the page by most of a screen: "down", "up", "top" or "bottom"; with "target":"#12" it moves the list or pane around that element',
  },
  wait: { effect: "reads", reach: null, example: { waitMs: 2000 }, guide: "gives a page time that is still working" },
  harvest_structured_web_data: {
    effect: "reads", reach: null, isLong: true, otherNames: { filePath: ["path", "file"] }, example: {},
    guide: 'reads a table or long list to its end, over all its pages, into a file, with "filePath":"data/prices.csv" into one of the project; with "target":"Invoices" the one of that heading, with "target":"#12" the one around that element',
  },
  harvest_table: { isNamedByToolOnly: true, sameAs: "harvest_structured_web_data" },
  watch_video: {
    effect: "reads", reach: null, example: {},
    guide: "plays the page's video to its end and gives what it says, where it has captions",
  },
  login: {
    effect: "changes", reach: "vault", opens: ["url"], example: { siteName: "GitHub" },
    guide: "signs in with the owner's saved credentials; you never see the password",
  },
  vault_auto_login: { isNamedByToolOnly: true, sameAs: "login" },
  inspect_devtools: { effect: "reads", reach: null, example: {}, guide: "lists a page's errors, requests and layout faults" },
  open_real_chrome: {
    effect: "reads", reach: null, opens: ["url"], example: { url: "https://example.com", accountEmail: "ana@example.com" },
    guide: "opens a page in the owner's own Chrome, for sites that refuse this browser; your steps go there until you return",
  },
  return_to_docked_browser: { effect: "reads", reach: null, example: {}, guide: "comes back to the docked tab that was left" },
  restore_docked_browser: { sameAs: "return_to_docked_browser" },
  open_headed_browser: {
    effect: "reads", reach: null, opens: ["url"], example: { url: "https://example.com" },
    guide: "shows the owner a page that he has to see, or the one in front",
  },
  switch_to_headed: { sameAs: "open_headed_browser" },
} as const satisfies ToolGroup;
