import type { WebhookEvent } from "#connectors/official-api/webhooks.ts";
import type { FaceBundle } from "#common/bots/face-bundle.ts";
import type { AskedThere } from "#common/fleet/door-protocol.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { CouncilRunRequest } from "#plans/council/council-types.ts";
import type { QaBounceStrikeState } from "#projects/coder/qa-bounce-strikes.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import type { ReadPlan } from "#turn/answers/execute-approved-plan.ts";
import type { WorkspaceSignal } from "#turn/sessions/workspace-signal.ts";
import type { VocalGestureDetail } from "#voice/voice-types.ts";
import type { XRayScopeApproval } from "#workbench/xray/xray-proposal.ts";
import { isStudioStarting } from "../later-part.ts";
import type { OfflineItem } from "../offline-queue.ts";
import type { RightDockOpenRequest, RightDockTab } from "./dock-request.ts";

export interface RemotePrompt {
  /** The reply goes back under this id. */
  cloudCommandId: string;
  prompt: string;
  /** What of it he has typed; unknown in prompts of older studios. */
  ownersWords?: string | undefined;
  /** All that he has pasted into these. */
  pasted?: readonly string[] | undefined;
  botId?: string;
  attachments?: readonly ChatAttachment[];
  isPlanOnly?: boolean | undefined;
  asksFirst?: boolean | undefined;
  fromDevice: string;
  /** The device's own chat here. */
  sessionId?: string;
  /** For which project he wants it, "" for none; unknown where he hasn't seen them. */
  projectId?: string | undefined;
  /** Aborted when the owner stops it there. */
  signal?: AbortSignal;
  /** Asks him there. Null when the question was answered here, or its step has ended. */
  ask?: (text: string, over: AbortSignal, asked?: AskedThere | undefined) => Promise<boolean | null>;
}

export interface PlanApproval {
  planId: string;
  companyEntityId: string;
  dispatchedToZerudoravoz: boolean;
}

/** Every event that parts of the program send each other within one window: name → detail, null for none. */
export interface WindowEvents {
  "daravor-open-right-dock": RightDockOpenRequest;
  "daravor-right-dock-tab-changed": RightDockTab;
  /** Null swaps the panes back or forth. */
  "daravor-set-pane-swapped": boolean | null;
  "daravor-ui-toggle-browser": { op: "open" | "close" | "toggle" } | null;
  "daravor-switch-workspace": { workspace: "chat" | "browser" | "command_center" | "studio"; subTab?: RightDockTab };
  /** Turns studio, browser and chat to another company. */
  "daravor-switch-company-workspace": WorkspaceSignal;
  "daravor-open-bot-market": { tab?: string } | null;
  "daravor-approve-xray-scope": XRayScopeApproval;
  /** Another of the owner's devices sends a prompt. */
  "daravor-remote-fleet-prompt": RemotePrompt;
  "daravor-open-studio-file": { path: string; line?: number };
  /** Sent by the settings themselves, after every change. */
  "daravor-settings-updated": AppSettings;
  "daravor-compact-session-context": null;
  "daravor-plan-show-diff": { planId: string; version: number };
  /** The owner has approved a plan: the agent sets to work, or stands by while a coding program does. With `shown`, he has said yes to what he was shown of it. */
  "daravor-execute-approved-plan": PlanApproval | { title: string; version: number; shown: ReadPlan };
  "daravor-pause-and-edit-plan": { sessionId: string; reviewId?: string; reason?: string };
  "daravor-run-plan-review-council": CouncilRunRequest;
  "daravor-xray-report-updated": { kind: string; timestamp: number };
  "daravor-studio-char-change": null;
  "daravor-custom-frames-updated": { botId: string; neutralUrl: string; frames?: FaceBundle | undefined };
  /** A bot stands before something else; the same change may be told twice. */
  "daravor-stage-backdrop-changed": { botId: string; preset?: string; customBgUrl?: string };
  /** The address of the bot app that was built anew. */
  "daravor-reload-bot-ui": string;
  /** A tab of the docked browser is to show a bot's app. */
  "daravor-open-bot-app": { url: string; title: string; isAgentsStep?: boolean | undefined };
  /** A check rejects a coding program's work. */
  "supervisor:qa-bounce-strike": QaBounceStrikeState;
  /** The studio works on a project itself again: whoever has a task for it must hear that. */
  "daravor-stop-coding-program": { projectPath: string };
  "daravor-director-voice-callout": { text: string; isBlockerOrFinalVerdict?: boolean };
  /** A bot laughs, sighs or gasps: its face may do the same. */
  "daravor-vocal-gesture": VocalGestureDetail;
  /** Services have sent something for the owner's company. */
  "daravor-webhook-received": { workspaceId: string; events: readonly WebhookEvent[] };
  /** The connection is back: send what you can, and take it out of the `offlineQueue`. */
  "quendrel-flush-offline-queue": { items: readonly OfflineItem[] };
}

type DetailArgument<Detail> = null extends Detail ? [detail?: Detail] : [detail: Detail];

export function sendWindowEvent<Name extends keyof WindowEvents>(
  name: Name,
  ...[detail]: DetailArgument<WindowEvents[Name]>
): void {
  const event = new CustomEvent(name, { detail });
  if (isStudioStarting() && !listening.get(name)) unheard.push(event);
  else dispatchEvent(event);
}

const listening = new Map<string, number>();
/** What the owner has asked for before anybody could hear it. */
let unheard: Event[] = [];

/** Gives back what ends the listening. */
export function onWindowEvent<Name extends keyof WindowEvents>(
  name: Name,
  listener: (detail: WindowEvents[Name]) => void,
): () => void {
  const tell = (event: Event) => listener((event as CustomEvent<WindowEvents[Name]>).detail);
  addEventListener(name, tell);
  listening.set(name, (listening.get(name) ?? 0) + 1);
  const waiting = unheard.filter(({ type }) => type === name);
  unheard = unheard.filter(({ type }) => type !== name);
  // Whoever listens may not be ready himself before he has what ends it.
  if (waiting.length > 0) queueMicrotask(() => waiting.forEach((event) => dispatchEvent(event)));
  return () => {
    removeEventListener(name, tell);
    listening.set(name, (listening.get(name) ?? 0) - 1);
  };
}
