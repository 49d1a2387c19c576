import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";
import type { ScriptReply } from "./docked-view-operations.ts";

/** The way into a frame: in each document, its place among those that the page's last reading found. */
export const frameWaySchema = z.array(z.number().int().nonnegative()).max(8).readonly();
const isolatedScriptSchema = z.object({
  webContentsId: z.number().int().positive().optional(),
  frame: frameWaySchema.optional(),
  script: z.string(),
  timeoutMs: z.number().positive().optional(),
});
export const trustedInputSchema = z.object({
  webContentsId: z.number().int().positive(),
  kind: z.enum(["click", "type"]),
  x: z.number(),
  y: z.number(),
  text: z.string().optional(),
  clearFirst: z.boolean().optional(),
  submit: z.boolean().optional(),
  humanJitter: z.boolean().optional(),
});
const networkIdleSchema = z.object({
  /** 0 when there is no view: answered at once. */
  webContentsId: z.number().int().nonnegative(),
  timeoutMs: z.number().nonnegative(),
  quietWindowMs: z.number().nonnegative(),
});

type IsolatedScript = z.infer<typeof isolatedScriptSchema>;
export type TrustedInput = z.infer<typeof trustedInputSchema>;
type NetworkIdleRequest = z.infer<typeof networkIdleSchema>;

const viewSchema = z.object({ webContentsId: z.number().int().positive() });

const holdSchema = viewSchema.extend({ isHeld: z.boolean(), isWatched: z.boolean().optional(), frame: z.string().optional() });
type HoldSending = z.infer<typeof holdSchema>;

/** What a page wants to send, and where to. */
export interface HeldSending {
  host: string;
  path: string;
  isDeletion: boolean;
  /** By which an answer means it and its like. */
  place: string;
  /** All that it says: its path with what follows, and what is sent along. */
  content: string;
}

/** The agent's hands in a docked view. */
export interface PageDriverOperations {
  /** Runs in the view's isolated world; without an id, in the view that was shown last. */
  execInWebviewIsolated777(request: IsolatedScript): Promise<ScriptReply>;
  /** Clicks or types as a person would, with events the page trusts. In one view one input follows the other. */
  nativeWebviewInput777(request: TrustedInput): Promise<{ ok: boolean; error?: string; cancelled?: boolean }>;
  /** Ends the input that is still running in a view; nothing more of it reaches the page. */
  nativeCancelInput777(request: { webContentsId: number }): Promise<{ cancelled: boolean }>;
  browserWaitNetworkIdle(request: NetworkIdleRequest): Promise<{ idle: boolean }>;
  /**
   * While a page is held, what it sends to change something waits for `pageAnswerSending`. `frame` is the address of the document that is pressed.
   * To be ended before the next step, too: late sendings are held back a little longer, or wait on if `isWatched`. What goes through a socket can't wait.
   */
  pageHoldSending(request: HoldSending): Promise<{ hasSocket: boolean }>;
  /** Answers when something waits, or with null when the page is held no longer. */
  pageNextSending(request: { webContentsId: number }): Promise<HeldSending | null>;
  /** For all that the press sends, or only for what it sends to one place. */
  pageAnswerSending(request: { webContentsId: number; isAllowed: boolean; place?: string | undefined }): Promise<void>;
}

export const pageDriverArguments: ArgumentSchemas<PageDriverOperations> = {
  execInWebviewIsolated777: z.tuple([isolatedScriptSchema]),
  nativeWebviewInput777: z.tuple([trustedInputSchema]),
  nativeCancelInput777: z.tuple([viewSchema]),
  browserWaitNetworkIdle: z.tuple([networkIdleSchema]),
  pageHoldSending: z.tuple([holdSchema]),
  pageNextSending: z.tuple([viewSchema]),
  pageAnswerSending: z.tuple([viewSchema.extend({ isAllowed: z.boolean(), place: z.string().optional() })]),
};
