import { botManager } from "#bots/manager/bot-manager.ts";
import { getExecutionMode } from "#conversation/limits/execution-mode.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { getActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { getWordOrigins } from "#conversation/limits/word-origins.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { getOwnersChat, getOwnersWords, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { PressedElement } from "./read-pressed.ts";
import type { StepFacts } from "./step-guards.ts";

export const noElement: PressedElement = { id: "", label: "", button: "", href: "", isSecretField: false, use: "unread", place: "" };

export function factsOf(agent: DockedBrowserAgent, element: PressedElement): StepFacts {
  const sessionId = getTurnSessionId();
  return {
    executionMode: getExecutionMode(),
    scopeLock: getActiveScopeLock(),
    safeMode: agent.isSafeModeInForce(sessionId),
    lease: agent.getActiveFullAutoLease(sessionId),
    // The owner may turn to another bot while this one works.
    bot: botManager.canBotExecuteSystemOrBrowserTools(findSession(sessionId)?.botId),
    currentUrl: agent.currentUrl,
    currentTitle: agent.currentTitle,
    tab: agent.tabs.find(({ id }) => id === agent.activeTabId),
    element,
    ownersWords: getOwnersWords(sessionId),
    hasSuspectInput: getUntrustedInputTaint(sessionId).suspectedPromptInjection,
    ownersChat: getOwnersChat(sessionId),
    wordOrigins: getWordOrigins(sessionId),
    knownAddresses: agent.discoveredPageHrefs,
  };
}
