import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";
import type { ScriptReply } from "./docked-view-operations.ts";

/** The way into a frame: in each document, its place among those that the page's last reading found. */
export const frameWaySchema = z.array(z.number().int().nonnegative()).max(8).readonly();
const isolatedScriptSchema = z.object({
  /** Below 0 for a tab of the owner's own Chrome. */
  webContentsId: z.number().int().optional(),
  frame: frameWaySchema.optional(),
  script: z.string(),
  timeoutMs: z.number().positive().optional(),
});
export const trustedInputSchema = z.object({
  webContentsId: z.number().int().positive(),
  kind: z.enum(["click", "type"]),
  /** What is typed without a place goes where the focus is. */
  x: z.number().optional(),
  y: z.number().optional(),
  isDouble: z.boolean().optional(),
  /** Lines end with Shift+Enter, as a person goes on within a paragraph. Otherwise a text of several lines comes as a whole. */
  hasSoftBreaks: z.boolean().optional(),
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

/** 0 for a step that begins without a page, below 0 for a tab of the owner's own Chrome. */
const heldSchema = z.object({ webContentsId: z.number().int() });
const holdSchema = heldSchema.extend({
  isHeld: z.boolean(),
  isWatched: z.boolean().optional(),
  /** It may change what the page keeps in the browser alone: to find that out takes a moment. */
  isPress: z.boolean().optional(),
  opens: z.string().optional(),
  /** The owner has opened that address before, and left its tab open. */
  isOwnersAddress: z.boolean().optional(),
  typed: z.array(z.string()).readonly().optional(),
  /** The agent or the owner has written something in the page, if only words that are no secret. */
  hasWriting: z.boolean().optional(),
  /** Others have named the address that it opens: what its page sends while it loads may be the deed. */
  holdsLoading: z.boolean().optional(),
  /** The sites that know the owner: what their pages send as they open may change something of his. */
  accounts: z.array(z.string()).readonly().optional(),
});
const drawnSchema = heldSchema.extend({ scale: z.number().positive() });
const keptSchema = heldSchema.extend({ verdict: z.enum(["wanted", "unwanted"]).optional() });
type HoldSending = z.infer<typeof holdSchema>;

/** What a page wants to send, where nothing that the browser knows sets it free. */
export interface HeldRequest {
  id: number;
  /**
   * "SEND" for a message through a socket: refused, it is gone only with its connection, which is broken off. Also for the words with which a page ends one. "CALL" for what goes to another browser without a
   * server. "COOKIE" for what a press has set in cookies, which leaves with all that goes to that site.
   * "SAVE" for a file that the page has made itself, and puts among the owner's downloads.
   */
  method: string;
  /** Its whole address. */
  url: string;
  /** What a script has set beside that, as far as it can say what is done: "x-http-method-override: delete", one a line. Also what a press before has left in the browser, where this may send it. */
  headers?: string | undefined;
  /** What is sent along, as text. */
  body: string;
  /**
   * How it came about, as the browser saw it: a plain link that was followed, a form, a script, or a page that leads to another site by itself.
   * "counter": a beacon to another site, which gets none of the owner's cookies.
   */
  cause: "link" | "form" | "script" | "redirect" | "counter";
  /** The address of the page that sends it. */
  page: string;
  /** It carries something that wasn't allowed before. */
  wasRefused: boolean;
  /** But its address names another record than what was refused. */
  isForOther?: boolean;
  /** The vault's entry whose secret it carries to where that doesn't belong. Only the owner may let it go. */
  secretOf?: string | undefined;
  /** The names of records in it that exist only since the same press, such as "17": the site has answered so to what was sent before. */
  createdIds?: readonly string[] | undefined;
  /** The site has taken the last one that the same press has sent to this place: to send it again is no second try. */
  followsSuccess?: boolean | undefined;
  /**
   * It comes of something that was there before the press, such as a timer of the page's own. It may still carry what was typed or changed meanwhile.
   * "opening": the page sends it before anybody has done anything there.
   */
  isByItself?: boolean | "opening" | undefined;
  /** It comes of a page in which nobody has done anything yet, or of one that has just taken a saved sign-in: it shows what that has opened. */
  isArriving?: boolean | undefined;
  /** It carries a saved secret to where that belongs. */
  signsIn?: boolean | undefined;
  /** The owner is at the page just now, though he doesn't seem to have brought it about: he can be asked. */
  isOwnerThere?: boolean | undefined;
}

/** What a press has left in the browser for a site. */
export interface KeptForLater {
  site: string;
  text: string;
}

/** Part of what a page has drawn. All in points of the screen, from the corner of the page's window. */
export interface DrawnLayer {
  /** A data address. "" for what the page doesn't draw itself, such as a film or a frame of another site. */
  picture: string;
  width: number;
  height: number;
  /** Where it lies, as a canvas takes it. */
  matrix: readonly [a: number, b: number, c: number, d: number, e: number, f: number];
  /** All that can be seen of it, where it scrolls in a small part of the page. */
  clip: { left: number; top: number; width: number; height: number } | null;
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
   * While a page is held, what it sends waits for `pageAnswerSending`, unless a fact sets it free: the page has sent the same by itself, it only follows
   * what was let go, or it fetches a picture. To be ended before the next step, too: what comes of this one later is held back, or waits on if
   * `isWatched`, until somebody does something else in the page. The tab in which the step `opens` an address is held with the page. What was `typed`
   * reaches no other site by the way.
   * `hasSocket`: the page has connections whose messages can't wait, or can't be read. `hasOnlyCopy`: what it shows is kept in the browser alone, as far as a press asks.
   */
  pageHoldSending(request: HoldSending): Promise<{ hasSocket: boolean; hasOnlyCopy?: boolean }>;
  /** Keeps for a while all that the page has drawn, also out of its window. To be called right before a picture of it is taken. */
  pageKeepDrawn(request: z.infer<typeof heldSchema>): Promise<void>;
  /** What was kept, from the lowest layer to the topmost. */
  pageReadDrawn(request: z.infer<typeof drawnSchema>): Promise<readonly DrawnLayer[]>;
  /** What presses have left in the browser for the site of a page, which may send it later. What is "wanted" may stay; of what is "unwanted", all that can be is put back. */
  pageKeptUnseen(request: z.infer<typeof keptSchema>): Promise<readonly KeptForLater[]>;
  /** What a page says, with `stepMark`, while it waits to turn into another one and runs no script; "" for any other. */
  pageSaidLeaving(request: z.infer<typeof heldSchema>): Promise<string>;
  /** Answers with all that has begun to wait since it was asked last, as soon as there is anything, or with null when the page is held no longer. */
  pageNextSending(request: z.infer<typeof heldSchema>): Promise<readonly HeldRequest[] | null>;
  /** For some of what waits; without `ids`, for all that waits and all that the press still sends. What is refused by its id stays so. */
  pageAnswerSending(request: { webContentsId: number; isAllowed: boolean; ids?: readonly number[] | undefined }): Promise<void>;
}

export const pageDriverArguments: ArgumentSchemas<PageDriverOperations> = {
  execInWebviewIsolated777: z.tuple([isolatedScriptSchema]),
  nativeWebviewInput777: z.tuple([trustedInputSchema]),
  nativeCancelInput777: z.tuple([viewSchema]),
  browserWaitNetworkIdle: z.tuple([networkIdleSchema]),
  pageHoldSending: z.tuple([holdSchema]),
  pageKeepDrawn: z.tuple([heldSchema]),
  pageReadDrawn: z.tuple([drawnSchema]),
  pageKeptUnseen: z.tuple([keptSchema]),
  pageSaidLeaving: z.tuple([heldSchema]),
  pageNextSending: z.tuple([heldSchema]),
  pageAnswerSending: z.tuple([heldSchema.extend({ isAllowed: z.boolean(), ids: z.array(z.number().int()).readonly().optional() })]),
};
