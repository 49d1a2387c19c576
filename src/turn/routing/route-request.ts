import type { AppSettings } from "#settings/app-settings.ts";

/** Who gets a message: the studio itself, or the coding program docked beside it. */
export type RouteTarget = "vyra_local" | "docked_ide";

export interface UnifiedRouteRequest {
  text: string;
  /** "auto" when left out; otherwise the owner has decided already. */
  routeMode?: RouteTarget | "auto" | undefined;
  platformName?: string | undefined;
  workspaceName?: string | undefined;
  /** What the docked program is asking at the moment. */
  pendingDecisionCardTitle?: string | undefined;
  recentTurns?: readonly { role: string; content: string; senderLabel?: string | undefined }[] | undefined;
  settings: AppSettings;
  signal?: AbortSignal | undefined;
  /** Answers in place of the models. */
  customReasoner?: ((systemPrompt: string, userPrompt: string) => Promise<string>) | undefined;
}

export interface IntentRouteVerdict {
  target: RouteTarget | "ask_user";
  /** The message without an "@vyra" or "@ide". */
  cleanedText: string;
  /** For the owner. */
  reason: string;
  /** 0 to 1. */
  confidence: number;
  usedReasoningModel?: string;
  /** No model could be asked. */
  noRouterOnline?: boolean;
}

export interface RouterQuestion {
  systemPrompt: string;
  userPrompt: string;
  signal?: AbortSignal | undefined;
  /** In tokens; enough for a verdict when left out. */
  longestAnswer?: number;
}

export interface RouterReply {
  raw: string;
  modelLabel: string;
}
