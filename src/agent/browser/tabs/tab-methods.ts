/*
 * Joins three groups of methods over one shared agent, so that what one group changes is what the
 * others read next.
 */
import type { WritableAgent } from "../core/contract.ts";
import { newTaskTabs } from "./follow-task.ts";
import { makeOpenTabMethods } from "./open-tabs.ts";
import { makeTabDetailMethods } from "./tab-details.ts";
import { makeTabPageMethods } from "./tab-pages.ts";
import type { TabFields, TabMethods } from "./tabs-contract.ts";

export function makeTabMethods(agent: WritableAgent<TabFields>): TabMethods {
  return {
    ...makeOpenTabMethods(agent),
    ...makeTabDetailMethods(agent),
    ...makeTabPageMethods(agent),
    // Puts a new record in place; a step still holding the old one doesn't write into this one.
    forgetTaskTabs: () => void (agent.taskTabs = newTaskTabs()),
  };
}
