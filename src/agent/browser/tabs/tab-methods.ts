import type { DockedBrowserAgent } from "../core/contract.ts";
import { makeOpenTabMethods } from "./open-tabs.ts";
import { makeTabDetailMethods } from "./tab-details.ts";
import { makeTabPageMethods } from "./tab-pages.ts";
import type { TabMethods } from "./tabs-contract.ts";

export function makeTabMethods(agent: DockedBrowserAgent): TabMethods {
  return { ...makeOpenTabMethods(agent), ...makeTabDetailMethods(agent), ...makeTabPageMethods(agent) };
}
