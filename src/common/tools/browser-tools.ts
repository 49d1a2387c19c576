/*
 * Describes as plain data the tools that work in a browser; nothing here opens a page or presses a
 * key. An entry either carries its own facts with an example and a guide, or refers by "sameAs" to
 * another key of this object, as harvest_table does. The guides assume an order: a step ends with
 * a reading, and the next click, type or select takes its element number from that newest reading.
 * open_real_chrome sends later steps to the owner's Chrome until return_to_docked_browser. "as
 * const" keeps the keys and words as literal types, while "satisfies" checks them against
 * ToolGroup.
 */
import type { ToolGroup } from "./tool-facts.ts";

/**
 * Other words for the "url" of navigate and open_tab, which hold this same array. They take it by
 * the shorthand { url }, so the constant's name is also the parameter's name: renaming it here
 * would rename the key in both entries. A word added here doesn't reach read_page,
 * open_real_chrome or open_headed_browser, which open a "url" too but list no other names for it.
 * Adding the list to login would clash, since "website" already stands there for "siteName", and
 * one word would then belong to two parameters.
 */
const url = ["address", "link", "uri", "website"];
/** The number of an element in the newest reading, and of a tab in the list. */
const element = ["index", "ref", "elementId", "elementIndex", "elementNumber"];
/**
 * Other words for the "target" of switch_tab and close_tab. "index" stands in the list for
 * elements as well, so the word alone doesn't tell what is meant; the tool does: { index: 2 } is
 * the second tab for switch_tab, but element 2 for click. This works as long as no entry takes
 * both lists for different parameters. switch_tab and close_tab share this one array, whereas type
 * and select spread the element list into arrays of their own, with "field" in front, so that
 * "field" doesn't become a word for the target of click.
 */
const tab = ["tab", "tabId", "tabNumber", "tabIndex", "index"];

/** They work in the docked browser, and in the owner's real Chrome. */
export const browserToolFacts = {
  navigate: {
    effect: "reads", reach: null, opens: ["url", "target"], otherNames: { url }, example: { url: "https://example.com" },
    guide: "opens an address: another site in a tab of its own, an open page where it is",
  },
  search: {
    effect: "reads", reach: null, otherNames: { query: ["q", "keywords", "searchQuery", "searchTerm"] }, example: { query: "tree service Austin reviews" },
    guide: "searches the web",
  },
  open_tab: {
    effect: "reads", reach: null, opens: ["url", "target"], otherNames: { url }, example: { url: "https://example.com" },
    guide: "opens an address in a new tab",
  },
  switch_tab: {
    effect: "reads", reach: null, worksOn: "severalTabs", otherNames: { target: tab }, example: { target: "#2" },
    guide: "goes to an open tab: its place in the list, or words of its title or address",
  },
  close_tab: { effect: "reads", reach: null, worksOn: "severalTabs", otherNames: { target: tab }, example: { target: "#2" }, guide: "closes a tab that you opened" },
  go_back: { effect: "reads", reach: null, worksOn: "pageInView", example: {}, guide: "goes back a page" },
  read_page: {
    effect: "reads", reach: null, worksOn: "page", opens: ["url"], example: {},
    guide: "reads the page in front. Each step in the browser ends with a reading, so use it only for a page that was open before or has changed by itself",
  },
  headless_browse: { isNamedByToolOnly: true, sameAs: "navigate" },
  click: {
    effect: "changes", reach: null, worksOn: "pageInView", needs: [["target", "text"]], otherNames: { target: element }, example: { target: "#12" },
    guide: 'clicks an element: its number, or its exact visible text, as in "target":"Sign up" (a number as text in quotation marks: "\\"31\\""); with "double":true twice, as to open a file or edit a cell',
  },
  type: {
    effect: "changes", reach: null, worksOn: "pageInView", needsEvenEmpty: [["text", "vaultHandle", "fromClipboard"]],
    otherNames: { target: ["field", ...element] },
    example: { target: "#7", text: "42 Oak Street" },
    guide: 'replaces what a field holds, except for a quoted mail and the signature ("clearFirst":true replaces these too, false adds to the end); with "replaces":"14:00" only these words. Without "target" it writes at the cursor, so a row of a table is one reply: type, press_key "Tab", type. "formatted":true turns Markdown into bold words, lists, links and tables; "submit":true presses Enter afterwards; "fromClipboard":true, instead of "text", pastes what a Copy button has copied',
  },
  select: {
    effect: "changes", reach: null, worksOn: "pageInView", isNamedByToolOnly: true, needs: [["target"], ["text", "option", "value"]],
    otherNames: { target: ["field", ...element], text: ["option", "value", "options", "values"] },
    example: { target: "#9", text: "Texas" },
    guide: "chooses an option of a drop-down list",
  },
  press_key: {
    effect: "changes", reach: null, worksOn: "pageInView", otherNames: { key: ["keys"] }, example: { key: "Escape" },
    guide: "presses Enter, Escape, Tab, Space, Backspace, Delete, Home, End, PageUp, PageDown or an arrow key (ArrowDown)",
  },
  scroll: {
    effect: "reads", reach: null, worksOn: "pageInView", example: { direction: "down" },
    guide: 'moves the page by most of a screen: "down", "up", "top" or "bottom"; with "target":"#12" the list or pane around that',
  },
  wait: {
    effect: "reads", reach: null, worksOn: "pageInView", otherNames: { waitMs: ["ms", "seconds", "time", "timeout", "duration"] }, example: { waitMs: 2000 },
    guide: "gives a page time that is still working",
  },
  harvest_structured_web_data: {
    effect: "reads", reach: null, worksOn: "pageInView", isLong: true, otherNames: { filePath: ["path", "file"] }, example: {},
    guide: 'saves a table or long list, over all its pages, among the downloads, or where the owner wants it in the project, as "filePath":"data/prices.csv"; "target" is its heading or an element in it',
  },
  harvest_table: { isNamedByToolOnly: true, sameAs: "harvest_structured_web_data" },
  watch_video: {
    effect: "reads", reach: null, worksOn: "pageInView", example: {},
    guide: "plays the page's video to its end and gives its captions",
  },
  login: {
    effect: "changes", reach: "vault", worksOn: "secret", isLong: true, opens: ["url"], example: { siteName: "GitHub" },
    otherNames: { siteName: ["site", "service", "website"], username: ["user", "email", "account"] },
    guide: "signs in with the owner's saved credentials, which you never see",
  },
  vault_auto_login: { isNamedByToolOnly: true, sameAs: "login" },
  inspect_devtools: { effect: "reads", reach: null, worksOn: "pageInView", example: {}, guide: "lists a page's errors, requests and layout faults" },
  open_real_chrome: {
    effect: "reads", reach: null, opens: ["url"], example: { url: "https://example.com", accountEmail: "ana@example.com" },
    guide: "opens a page in the owner's own Chrome, when a site refuses this browser; your steps go there until you return",
  },
  return_to_docked_browser: { effect: "reads", reach: null, worksOn: "realChrome", example: {}, guide: "comes back from the owner's Chrome to the docked tab" },
  restore_docked_browser: { sameAs: "return_to_docked_browser" },
  open_headed_browser: {
    effect: "reads", reach: null, opens: ["url"], example: { url: "https://example.com" },
    guide: "shows the owner a page that he has to see, or the one in front",
  },
  switch_to_headed: { sameAs: "open_headed_browser" },
} as const satisfies ToolGroup;
