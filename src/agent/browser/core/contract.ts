import type { ApprovalCard } from "#common/guards/approvals/approval-card.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import type { FullAutoLease } from "#conversation/limits/full-auto-lease.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { Listener } from "#platform/state/observable.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import type { DirectorFields } from "../../director/director-fields.ts";
import type { BridgeFields } from "../../ide-bridge/bridge-fields.ts";
import type { StepResult } from "../actions/step-result.ts";
import type { TabAccountMethods } from "../accounts/tab-accounts/tab-accounts-contract.ts";
import type { ContextMethods } from "../context/context-contract.ts";
import type { NavigationFields, NavigationMethods } from "../page/navigation-contract.ts";
import type { RealChromeFields, RealChromeMethods } from "../real-chrome/real-chrome-contract.ts";
import type { SessionMemoryFields, SessionMemoryMethods } from "../session-memory/session-memory-contract.ts";
import type { SignInFields, SignInMethods } from "../sign-in/sign-in-contract.ts";
import type { HeadlessFields, HeadlessMethods } from "../snapshot/headless-contract.ts";
import type { FrameWay, SnapshotFields, SnapshotMethods } from "../snapshot/snapshot-contract.ts";
import type { TabFields, TabMethods } from "../tabs/tabs-contract.ts";
import type { VaultFields, VaultMethods } from "../vault/vault-contract.ts";
import type { ElementBoundingBox, VisionFields, VisionMethods } from "../vision/vision-contract.ts";
import type { AutonomyFields, AutonomyMethods } from "./autonomy-contract.ts";

/**
 * Everything the browser agent can do, group by group. Groups are made by `make…Methods(agent)` and
 * reach each other through the agent, never by import; `docked-browser-agent.ts` joins them.
 */
export interface DockedBrowserAgent
  extends Readonly<AgentFields>,
    StateMethods,
    ControlMethods,
    ActionMethods,
    TabMethods,
    PageMethods,
    NavigationMethods,
    SnapshotMethods,
    HeadlessMethods,
    VisionMethods,
    NavigationGuardMethods,
    IdentityMethods,
    TabAccountMethods,
    AutonomyMethods,
    VaultMethods,
    ContextMethods,
    SignInMethods,
    RealChromeMethods,
    SessionMemoryMethods {}

export type ViewMode = "closed" | "compact" | "expanded" | "fullscreen" | "inline_chat" | "popout" | "chrome";
export type ControlMode = "agent" | "user";

/**
 * For the room whose fields these are, which is the only one to set them: everybody else calls its methods. Whoever makes an
 * agent, as tests do, may set all.
 */
export type WritableAgent<Fields = AgentFields> = DockedBrowserAgent & Fields;

/** One tab of the docked browser. */
export interface AgentTab {
  id: string;
  url: string;
  title: string;
  /** The title that the tab had when the studio started. */
  cleanTitle?: string;
  /** The cookie partition that its page lives in. */
  partition: string;
  companyEntityId?: string;
  companyName?: string;
  /** The account that the tab is meant to be signed in to. */
  expectedAccount?: string;
  /** Only because the vault has a sign-in for the site: on another one, that says nothing. */
  isExpectedHere?: boolean;
  /** The account that its page shows. */
  signedInAccount?: string;
  profileLabel?: string;
  /** Missing until the accounts were compared. */
  accountMatchStatus?: "matched" | "mismatch" | "unknown";
  mismatchReason?: string;
  /** Another of the owner's companies, which the page shows instead of the tab's own. */
  matchedWrongCompany?: string;
  /** The account that the owner was content with, and a checksum of the request that it holds for. */
  accepted?: { account: string; request: string };
  /** The page held something typed when it was last looked at. */
  hasUnsavedFormState?: boolean;
  /** The owner has taken this tab over: the agent leaves it alone. */
  userProtected?: boolean;
  /** The page exists already: another one opened it. */
  adopt?: number;
  /** It has no page at the moment: one opens when somebody turns to it. */
  isAsleep?: boolean;
  /** What a server was asked for last, or the owner has gone to since. While the agent works there, the page's scripts may make up any other address. */
  openedUrl?: string;
  /** The agent wasn't at work there when that was asked for. */
  isOpenedByOwner?: boolean;
  /** It slept: its page opens anew at the address that it had. */
  hasSlept?: boolean;
  /** Where the page was when it fell asleep. */
  scrolled?: { url: string; top: number };
}

export interface PendingApproval {
  id: string;
  action: AgentAction;
  /** What the step would do, with all that is known of it. */
  description: string;
  /** Why the owner is asked; "" where that needs no word. */
  reason: string;
  /** What he reads first. */
  card: ApprovalCard;
  /** Whose page the step acts in, "" for none: the page's title and buttons may name anybody. */
  site: string;
  /** The title of the chat that it belongs to, where another computer asks; "" for this one's own. */
  chat: string;
  /** Since when the owner sees it; it may wait behind others. */
  shownAt: number;
  /** True approves. */
  resolve: (isApproved: boolean) => void;
}

export interface ActivityLogEntry {
  id: string;
  timestamp: number;
  /** The tool, or the kind of event. */
  actionType: string;
  summary: string;
  url: string;
  details?: string;
  status: "completed" | "blocked" | "failed" | "denied";
  /** For whose work; older entries don't say. */
  companyEntityId?: string | undefined;
}

/** Where the agent points at the moment, in page pixels. */
interface AgentCursor {
  tabId: string;
  x: number;
  y: number;
}

/** The company and project that the browser works for. */
export interface ProjectIdentityLock {
  companyEntityId: string;
  companyName: string;
  projectName: string;
  projectPath: string;
  /** The step in progress, else the last task, else "". */
  activeTaskGoal: string;
  /** The saved credentials that belong to the company or name it. */
  matchingVaultAccounts: readonly VaultEntry[];
  otherCompanyNames: readonly string[];
}

/** The agent's state. Each room sets its own fields, and then calls `emit`. */
export interface AgentFields
  extends CoreFields, ActionFields, NavigationGuardFields, TabFields, NavigationFields, SnapshotFields, HeadlessFields, VisionFields,
    VaultFields, SignInFields, RealChromeFields, SessionMemoryFields, BridgeFields, DirectorFields {}

export interface CoreFields extends AutonomyFields {
  viewMode: ViewMode;
  lastDockedViewMode: ViewMode;
  controlMode: ControlMode;
  /** A step waits until the owner gives the browser back. Others, such as those in files, go on meanwhile. */
  isStepHeld: boolean;
  /** When he last gave it back, by `performance.now()`. */
  handedBackAt: number;
  /** Click, type and login need the owner's approval. */
  safeMode: boolean;
  isAgentActing: boolean;
  agentStatusText: string;
  agentCursorOverlay: AgentCursor | null;
  activityLog: readonly ActivityLogEntry[];
  activeProjectPath: string;
}

export interface ActionFields {
  /** Ends every action at work. */
  activeActionAbortController: AbortController | null;
  /** The request that the owner is asked now; further ones wait for their turn. */
  pendingApproval: PendingApproval | null;
  /** Models that are asked at the moment whether the owner wants a step. */
  looksUnderWay: number;
}

export interface NavigationGuardFields {
  /** Pages that are gone, each as host and path and as `normalizeUrlForComparison` writes it. */
  known404Urls: Set<string>;
  /** What to open instead, by host and path. */
  known404Fallbacks: Map<string, string>;
  /** Addresses and paths that somebody has named, that have opened, or that a page led to. */
  discoveredPageHrefs: Set<string>;
  lastKnownValidUrlByTab: Map<string, string>;
  lastSnapshotWas404: boolean;
}

/**
 * What screens and other services see of the agent: the same object until the next change. Safe mode and gear are those
 * that hold in the chat on screen; notes and vault entries are the active company's.
 */
export type AgentStateSnapshot = Readonly<
  Pick<
    AgentFields,
    | "viewMode" | "lastDockedViewMode" | "tabs" | "activeTabId" | "ownersTabId" | "currentUrl" | "currentTitle" | "isLoading"
    | "isAgentActing" | "agentStatusText" | "agentCursorOverlay" | "pendingApproval" | "controlMode" | "isStepHeld" | "safeMode" | "autonomyGear"
    | "userObservationLog" | "browserLaunchMode" | "activityLog" | "memories" | "vaultEntries" | "projectInfo" | "activeProjectPath"
    | "recentConsoleErrors" | "webcamActive" | "lastWebcamSnapshotUrl"
    | "bridgeMessages" | "bridgePrograms" | "bridgeLocalUrl" | "bridgeFilePath" | "tunnelUrl" | "remoteBridgeUrl" | "appTunnelActive" | "appTunnelUrl"
    | "realChromeRunning" | "realChromeTabs" | "realChromeActiveTargetId" | "realChromeActiveProfileEmail" | "realChromeWindowCount"
  >
> & {
  activeCompanyEntityId: string;
  activePartition: string;
  /** Under which the agent works in the chat on screen. */
  fullAutoLease: FullAutoLease | null;
  /** Financial, payroll or tax data is in play. */
  isRegulatedTaxPayrollMode: boolean;
  regulatedModeReasons: readonly string[];
  /** The numbered elements of the last reading. */
  elementBoundingBoxes: readonly ElementBoundingBox[];
};

export interface StateMethods {
  getState(): AgentStateSnapshot;
  subscribe(listener: Listener<AgentStateSnapshot>): () => void;
  emit(): void;
  /** Takes over the autonomy gear; called at the start and after every change of the settings. */
  applySettings(settings: AppSettings): void;
  logActivity(
    actionType: string,
    summary: string,
    more?: { url?: string; details?: string; status?: ActivityLogEntry["status"]; isPictured?: boolean },
  ): void;
  setActiveProjectPath(path: string): void;
}

export interface ControlMethods {
  /** "user": the agent's steps wait until the owner hands the browser back. */
  setControlMode(mode: ControlMode): void;
  /** What the owner sees of the agent's work. What isn't given stays; no `cursor` is null. */
  showWork(work: { isActing?: boolean; status?: string; cursor?: AgentCursor | null }): void;
  /** Ends early when the signal does. */
  waitIfUserInControl(signal: AbortSignal): Promise<void>;
  /** "chrome" with an address opens it there; false when that failed. Leaving it keeps its windows open. */
  setViewMode(mode: ViewMode, options?: { targetUrl?: string; accountEmail?: string }): Promise<boolean>;
  /** Back from real Chrome to the docked tab that was left for it. */
  restoreDockedViewMode(): void;
  /** Turns the dock to the browser, once in a task; also later where the owner has to see the page. */
  ensureScreenVisible(options?: { isUrgent?: boolean }): Promise<void>;
}

interface StepOptions {
  signal?: AbortSignal;
  timeoutMs?: number;
  /** Missing for a step that no turn has asked for. */
  task?: TaskFacts;
  /** What the same reply does after it. */
  nextActions?: readonly AgentAction[];
  /** The owner has begun it himself, with a button of the studio. */
  isOwners?: boolean;
}

export interface ActionMethods {
  /** The one door for every action. Never throws. */
  runStep(action: AgentAction, options?: StepOptions): Promise<StepResult>;
  /** The same, for those who need no more than what the model reads. */
  executeAction(action: AgentAction, options?: StepOptions): Promise<string>;
  forceAbortActiveAction(reason: string): void;
  /** Asks the owner; false also when the signal ends the step. */
  requestMandatoryApproval(action: AgentAction, description: string, signal: AbortSignal, options?: { isAboutPage?: boolean; reason?: string; site?: string; chat?: string | undefined; card?: ApprovalCard | undefined; isNotedElsewhere?: boolean }): Promise<boolean>;
  /** A model is asked whether the owner wants a step. It has a limit of its own, so the step's clock stands still meanwhile. */
  whileLooking<Look>(look: () => Promise<Look>): Promise<Look>;
}

export interface TrustedText {
  /** Where the field lies; without a place, the text goes where the cursor is. */
  x?: number | undefined;
  y?: number | undefined;
  text: string;
  /** The same as rich text, for editors that take it. */
  html?: string | undefined;
  /** In which the field lies. */
  frame?: FrameWay;
  /** False adds to what stands there. */
  clearFirst?: boolean;
  /** The text goes on within a paragraph. */
  hasSoftBreaks?: boolean;
  /** Presses Enter at the end. */
  submit?: boolean;
}

/** Whether a step may act on a numbered element; if not, what the model reads instead. */
type TargetCheck = { ok: true } | { ok: false; abortedMessage: string };

export interface PageMethods {
  /** The page as the model reads it: address, title, text and numbered elements. */
  readPageSnapshot(): Promise<string>;
  /** A numbered target ("#12") must still be the element that the last reading showed; others pass. */
  verifyNumericTargetFingerprintBeforeAct(
    target: string,
    expected?: { expectedLabel?: string; expectedHref?: string },
  ): Promise<TargetCheck>;
  /** The script's value, or an object with the reason as `error`. */
  execScriptInPage(script: string, options?: { timeoutMs?: number; frame?: FrameWay }): Promise<unknown>;
  /**
   * False when it didn't get through to the end: the page refused it, the signal came, or the owner has or took
   * control. From that moment on nothing reaches the page.
   */
  sendNativeTrustedClick(x: number, y: number, signal: AbortSignal, options?: { isDouble: boolean }): Promise<boolean>;
  sendNativeTrustedText(text: TrustedText, signal: AbortSignal): Promise<boolean>;
}

type Known404Check = { blocked: false } | { blocked: true; fallbackUrl: string };

type DeepUrlProvenanceResult = { targetPathname: string } & ({ allowed: true } | { allowed: false; blockedMessage: string });

/** Keeps the agent from addresses that don't exist. */
export interface NavigationGuardMethods {
  /** Takes over the dead pages that this and other windows have stored. */
  loadPersistedKnown404RoutesSync(): void;
  isUrlKnown404(address: string, companyEntityId?: string): Known404Check;
  /** The page is refused from now on, in every window. */
  recordDead404RouteEverywhere(address: string, options?: { reason?: string; fallbackUrl?: string; companyEntityId?: string; skipShell?: boolean }): void;
  /** The page is back, or the owner wants another try. */
  forgetDeadRoute(address: string): void;
  /** Somebody has signed in to the site of this address: strangers are told there that what is private doesn't exist. */
  forgetDeadRoutesOfSite(address: string): void;
  /** The newest last. */
  getKnown404Urls(): string[];
  /** Called before every reading: the page may be there. */
  forgetLast404(): void;
  /** Called with every page that was read. */
  noteReadPage(page: { url: string; title: string; text: string; httpStatus: number }): void;
  /**
   * Called after a navigation, when its page has been read: leaves a page that says "not found", and gives what the
   * model reads instead. Null where nothing was wrong.
   */
  autoRecoverFrom404IfDetected(visited: string, signal: AbortSignal): Promise<string | null>;
  /** Refuses addresses on the site at work that nothing but the model's guess speaks for. */
  verifyDeepUrlProvenance(address: string): DeepUrlProvenanceResult;
  /** The page exists. */
  registerDiscoveredUrl(address: string): void;
  isWorkPortalUrl(address: string): boolean;
  speculativelyPrefetchNextRoutes(address: string): Promise<void>;
}

/** Where the tabs of a company live. */
export interface WorkspacePartition {
  partition: string;
  companyName: string;
  companyEntityId: string;
}

export interface IdentityMethods {
  /** Brings the browser along when the project hub has turned to another project. */
  setProjectIdentityLock(project: { projectName?: string; projectPath?: string; companyName?: string }): void;
  /** Follows the project hub's active project. */
  getActiveProjectIdentityLock(): ProjectIdentityLock;
  /** The cookie partition that all tabs of the active company share. */
  getWorkspacePartitionForActiveCompany(): WorkspacePartition;
}
