/*
 * Puts an agent's session memory together: one function gives the empty fields, the other joins
 * the methods of four makers. All four get the same agent, so what one of them writes to its
 * fields the others read.
 */
import type { DockedBrowserAgent } from "../core/contract.ts";
import { makeLearningMethods } from "./learning/learning-methods.ts";
import { makeRequestMemory } from "./request-memory.ts";
import type { SessionMemoryFields, SessionMemoryMethods } from "./session-memory-contract.ts";
import { makeTaskMemory, newTaskMemory } from "./task-memory.ts";
import { makeVideoMemory } from "./video-memory.ts";

/**
 * Makes new sets and maps with each call, so that two agents never share what they remember.
 */
export function createSessionMemoryFields(): SessionMemoryFields {
  return {
    taskMemory: newTaskMemory(),
    lastUserPromptText: "",
    activeSessionPinnedRequirements: [],
    watchedVideoKeys: new Set(),
    watchedVideoLabels: new Set(),
    watchedVideoDetails: new Map(),
    draftedAddonDomainsInSession: new Set(),
    pendingAddonCandidatesByDomain: new Map(),
  };
}

export function makeSessionMemoryMethods(agent: DockedBrowserAgent): SessionMemoryMethods {
  return {
    ...makeRequestMemory(agent),
    ...makeVideoMemory(agent),
    ...makeTaskMemory(agent),
    ...makeLearningMethods(agent),
  };
}
