/*
 * Sets up the real-Chrome part of a browser agent. One function gives the starting state, with no
 * Chrome running and nothing remembered; the other gathers the methods of several factories into
 * one object. The factories get the same agent, so their methods meet in its fields.
 */
import type { WritableAgent } from "../core/contract.ts";
import { makeChromeAccountMethods } from "./chrome-account.ts";
import { makeChromePageMethods } from "./chrome-page.ts";
import { makeChromeTabMethods } from "./chrome-tabs.ts";
import { makeDockedReturnMethods } from "./docked-return.ts";
import { makeEscalationMethods } from "./escalation.ts";
import type { RealChromeFields, RealChromeMethods } from "./real-chrome-contract.ts";

/**
 * Builds a new object, tab list and map at each call, so that no two agents share them.
 */
export function createRealChromeFields(): RealChromeFields {
  return {
    realChromeRunning: false,
    realChromeTabs: [],
    realChromeActiveTargetId: "",
    realChromeActiveProfileEmail: "",
    realChromeWindowCount: 0,
    realChromeProblem: "",
    chromeReturnDockedTabState: null,
    lastChromeAccountEmail: "",
    lastChromeCompanyId: "",
    accountEmailByPartition: new Map(),
    lastChromeErrorState: null,
    lastChromeViewportSize: null,
    turnPinnedBrowserSurface: null,
  };
}

export function makeRealChromeMethods(agent: WritableAgent<RealChromeFields>): RealChromeMethods {
  return {
    ...makeChromeAccountMethods(agent),
    ...makeChromeTabMethods(agent),
    ...makeChromePageMethods(agent),
    ...makeEscalationMethods(agent),
    ...makeDockedReturnMethods(agent),
    setTurnPinnedBrowserSurface: (surface) => void (agent.turnPinnedBrowserSurface = surface),
  };
}
