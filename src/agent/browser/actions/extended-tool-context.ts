import type { ExecuteConsultWebAi } from "#agent/consult/consult-types.ts";
import type { ApprovalCard } from "#common/guards/approvals/approval-card.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { intuitDomain } from "#common/services/business-sites.ts";
import { getToolTimeoutMs } from "#common/tools/step-timeout.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { AgentFields, DockedBrowserAgent } from "../core/contract.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import type { ToolStep } from "./tool-step.ts";

/** What tools beyond the browser may use of the agent. Getters, because a tool may run for minutes. */
export interface ExtendedToolContext
  extends Pick<
    DockedBrowserAgent,
    | "logActivity" | "recordCapturedApiKeyHandle" | "captureOrToggleWebcam" | "execScriptInPage" | "navigateToUrl"
    | "findVaultEntry" | "saveVaultEntry" | "findVaultApiKey" | "saveVaultApiKey" | "validateFinishTaskClaim" | "saveMemory"
    | "getActiveProjectIdentityLock"
  > {
  /** For tools that are a part of it. */
  agent: DockedBrowserAgent;
  task: TaskFacts;
  /** As it is at the moment when it is read. */
  agentState: Readonly<Pick<AgentFields, "activityLog" | "vaultEntries" | "taskMemory" | "activeSessionPinnedRequirements">>;
  getCurrentUrl(): string;
  getCurrentTitle(): string;
  /** Null where the studio runs without its host. */
  getShellBridge(): ShellBridge | null;
  /** About what the tool has found out on the way: all else was judged before it ran. */
  askOwner(text: string, card?: ApprovalCard): Promise<boolean>;
  /** He has just been asked about this very step, and has said yes. */
  isApproved: boolean;
  getActiveWebviewId(): number | undefined;
  /** Leaves a page of this machine for the tab that the prompt is about. Gives the web view's id. */
  focusTabMatchingPromptDomain(prompt?: string): number | undefined;
  getActiveCompanyName(): string;
  /** Puts a question to an AI chat in a docked tab, and ends in time for the step. */
  runConsultWebAi: ExecuteConsultWebAi;
  /** Ends with the step: a tool tests it before everything it changes. */
  signal: AbortSignal;
}

export function makeToolContext({ agent, action, task, signal, isApproved = false }: ToolStep): ExtendedToolContext {
  const getActiveWebviewId = () => webContentsIdOf(agent.getActiveWebview()) ?? undefined;
  return {
    agent,
    task,
    isApproved,
    agentState: agent,
    getCurrentUrl: () => agent.currentUrl,
    getCurrentTitle: () => agent.currentTitle,
    getShellBridge,
    logActivity: agent.logActivity,
    askOwner: (text, card) => agent.requestMandatoryApproval(action, text, signal, { card }),
    recordCapturedApiKeyHandle: agent.recordCapturedApiKeyHandle,
    captureOrToggleWebcam: (mode) => agent.captureOrToggleWebcam(mode, signal),
    execScriptInPage: agent.execScriptInPage,
    navigateToUrl: (url, options) => agent.navigateToUrl(url, { signal, ...options }),
    getActiveWebviewId,
    focusTabMatchingPromptDomain(prompt = agent.lastUserPromptText) {
      const domain = isLocalServerUrl(agent.currentUrl) ? domainIn(prompt) : "";
      const tab = agent.findTabByQueryOrId(domain);
      if (tab && tab.id !== agent.activeTabId) void agent.switchTab(tab.id);
      return getActiveWebviewId();
    },
    findVaultEntry: agent.findVaultEntry,
    saveVaultEntry: agent.saveVaultEntry,
    findVaultApiKey: agent.findVaultApiKey,
    saveVaultApiKey: agent.saveVaultApiKey,
    async runConsultWebAi(request, options) {
      const { executeConsultWebAi } = await import("#agent/consult/consult-web-ai.ts");
      const longestMs = getToolTimeoutMs({ tool: "consult_web_ai" });
      return executeConsultWebAi(agent, request, { sessionId: task.sessionId, signal, longestMs, ...options });
    },
    getActiveCompanyName: () => agent.getActiveProjectIdentityLock().companyName,
    validateFinishTaskClaim: agent.validateFinishTaskClaim,
    saveMemory: agent.saveMemory,
    getActiveProjectIdentityLock: agent.getActiveProjectIdentityLock,
    signal,
  };
}

const quickBooks = phrasePattern("quickbooks", "qbo\\.intuit\\.com");

function domainIn(prompt: string): string {
  const host = /https?:\/\/([a-z\d.-]+\.[a-z]{2,})/i.exec(prompt)?.[1]?.toLowerCase();
  if (host) return host.replace(/^www\./, "");
  return quickBooks.test(prompt) ? intuitDomain : "";
}
