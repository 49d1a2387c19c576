/*
 * Maps the name of each working browser tool to the handler that carries it out. The record is
 * checked against the tool facts at compile time and then turned into a read-only map for lookup
 * by plain string. A name that isn't in the map gives undefined, also one such as "constructor",
 * which a lookup in a plain object would find.
 */
import type { browserToolFacts } from "#common/tools/browser-tools.ts";
import type { WorkingTool } from "#common/tools/tool-facts.ts";
import type { ToolHandler } from "./tool-step.ts";
import { click } from "./tools/click.ts";
import { harvest } from "./tools/harvest.ts";
import { inspectDevTools } from "./tools/inspect-devtools.ts";
import { login } from "./tools/login.ts";
import { goBack, navigate, openTab } from "./tools/navigate.ts";
import { pressKey } from "./tools/press-key.ts";
import { readPage, wait } from "./tools/read-page.ts";
import { openHeadedBrowser, openRealChrome, returnToDockedBrowser } from "./tools/real-chrome.ts";
import { scroll } from "./tools/scroll.ts";
import { select } from "./tools/select.ts";
import { closeTab, switchTab } from "./tools/tabs.ts";
import { type } from "./tools/type.ts";
import { watchVideo } from "./tools/watch-video.ts";

/**
 * A working tool added to the facts doesn't compile until it has an entry here. Several names may
 * share a handler: `search` and `headless_browse` both run `navigate`, and `vault_auto_login` runs
 * `login`.
 */
const handlers: Readonly<Record<WorkingTool<typeof browserToolFacts>, ToolHandler>> = {
  navigate,
  search: navigate,
  open_tab: openTab,
  headless_browse: navigate,
  go_back: goBack,
  switch_tab: switchTab,
  close_tab: closeTab,
  read_page: readPage,
  wait,
  scroll,
  click,
  type,
  select,
  press_key: pressKey,
  login,
  vault_auto_login: login,
  inspect_devtools: inspectDevTools,
  watch_video: watchVideo,
  open_real_chrome: openRealChrome,
  return_to_docked_browser: returnToDockedBrowser,
  restore_docked_browser: returnToDockedBrowser,
  open_headed_browser: openHeadedBrowser,
  switch_to_headed: openHeadedBrowser,
  harvest_structured_web_data: harvest,
  harvest_table: harvest,
};

/** The tools that work in the docked browser. */
export const browserTools: ReadonlyMap<string, ToolHandler> = new Map(Object.entries(handlers));
