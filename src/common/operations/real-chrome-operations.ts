import { z } from "zod";
import { inputEventSchema, type ViewInputEvent } from "./docked-view-operations.ts";
import type { Outcome, ArgumentSchemas } from "./operation-types.ts";
import { frameWaySchema, trustedInputSchema } from "./page-driver-operations.ts";

const accountShape = { accountEmail: z.string().optional() };
const addressSchema = z.object({ url: z.string(), ...accountShape });
const tabSchema = z.object({ targetId: z.string(), profileKey: z.string() });
const inputSchema = trustedInputSchema.omit({ webContentsId: true });
const scriptOptionsSchema = z.object({ frame: frameWaySchema.optional(), timeoutMs: z.number().positive() });
const idleSchema = z.object({ timeoutMs: z.number().nonnegative(), quietWindowMs: z.number().nonnegative() });
const historySchema = z.object({ step: z.enum(["back", "stop"]) });
const closeSchema = z.union([
  z.object({ profileKey: z.string(), closeAll: z.literal(false) }),
  z.object({ closeAll: z.literal(true) }),
]);

/** One tab of the owner's own Chrome. */
export interface RealChromeTab {
  /** Unique within its profile. */
  targetId: string;
  /** The browser profile that holds the tab. */
  profileKey: string;
  /** For `pageHoldSending` and its brothers, and `execInWebviewIsolated777`. Below 0: no docked view has such a number. */
  webContentsId: number;
  url: string;
  title: string;
  /** The profile's account, "" when it has none. */
  accountEmail: string;
  isActive: boolean;
  /** When the owner has last pressed a key or a button there himself; 0 for never. */
  ownerWorkedAt: number;
}

export interface RealChromeStateReply {
  ok: boolean;
  error?: string;
  tabs?: RealChromeTab[];
  /** How many windows are open. */
  instanceCount?: number;
  activeTargetId?: string;
  activeAccountEmail?: string;
  /** The active tab shows it and stands still until it is answered. */
  dialog?: { kind: "alert" | "confirm" | "prompt" | "beforeunload"; message: string; defaultText: string };
}

export type ChromeInput = z.infer<typeof inputSchema>;

/** The owner's own Chrome, one profile per account. Scripts and input go to its active tab. */
export interface RealChromeOperations {
  listRealChromeTabs(): Promise<RealChromeStateReply>;
  openRealChromeTab(request: z.infer<typeof addressSchema>): Promise<RealChromeStateReply>;
  activateRealChromeTab(tab: z.infer<typeof tabSchema>): Promise<RealChromeStateReply>;
  closeRealChromeTab(tab: z.infer<typeof tabSchema>): Promise<RealChromeStateReply>;
  /** Loads the address in the active tab: of the account's profile, where one is named. */
  navigateRealChrome(request: z.infer<typeof addressSchema>): Promise<RealChromeStateReply>;
  closeRealChrome(request: z.infer<typeof closeSchema>): Promise<RealChromeStateReply>;
  /** The script's value; an object with `error` when it failed. `frame` as in `execInWebviewIsolated777`. */
  execInRealChrome(script: string, options: z.infer<typeof scriptOptionsSchema>): Promise<unknown>;
  chromeTrustedInput(input: ChromeInput): Promise<{ ok: boolean; error?: string }>;
  /** One key or text, as it is. An open dialog of the page takes Enter and Escape. */
  chromeInput(event: ViewInputEvent): Promise<void>;
  /** Ends the input that is still running. */
  chromeCancelInput(): Promise<{ cancelled: boolean }>;
  chromeHistory(request: z.infer<typeof historySchema>): Promise<Outcome>;
  chromeWaitNetworkIdle(request: z.infer<typeof idleSchema>): Promise<{ idle: boolean }>;
  /** Opens or closes the developer tools of the active tab. `opened`: they are open now. */
  toggleBrowserDevTools(): Promise<{ ok: boolean; opened: boolean; target: string }>;
  captureRealChromeScreenshot(request: { format: "png" | "jpeg" }): Promise<Outcome<{ dataUrl: string }>>;
}

export const realChromeArguments: ArgumentSchemas<RealChromeOperations> = {
  listRealChromeTabs: z.tuple([]),
  openRealChromeTab: z.tuple([addressSchema]),
  activateRealChromeTab: z.tuple([tabSchema]),
  closeRealChromeTab: z.tuple([tabSchema]),
  navigateRealChrome: z.tuple([addressSchema]),
  closeRealChrome: z.tuple([closeSchema]),
  execInRealChrome: z.tuple([z.string(), scriptOptionsSchema]),
  chromeTrustedInput: z.tuple([inputSchema]),
  chromeInput: z.tuple([inputEventSchema]),
  chromeCancelInput: z.tuple([]),
  chromeHistory: z.tuple([historySchema]),
  chromeWaitNetworkIdle: z.tuple([idleSchema]),
  toggleBrowserDevTools: z.tuple([]),
  captureRealChromeScreenshot: z.tuple([z.object({ format: z.enum(["png", "jpeg"]) })]),
};
