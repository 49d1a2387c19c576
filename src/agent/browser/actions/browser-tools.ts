import type { ToolHandler } from "./tool-step.ts";
import { click } from "./tools/click.ts";
import { goBack, navigate, openTab } from "./tools/navigate.ts";
import { pressKey } from "./tools/press-key.ts";
import { readPage, wait } from "./tools/read-page.ts";
import { scroll } from "./tools/scroll.ts";
import { select } from "./tools/select.ts";
import { closeTab, switchTab } from "./tools/tabs.ts";
import { type } from "./tools/type.ts";

/** The tools that work in the docked browser. */
export const browserTools: ReadonlyMap<string, ToolHandler> = new Map(Object.entries({
  navigate,
  search: navigate,
  open_tab: openTab,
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
}));
