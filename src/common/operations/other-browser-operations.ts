import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const windowSchema = z.object({
  browserId: z.string().min(1),
  /** The chats in which the window is at work. */
  chatsAtWork: z.array(z.string()),
  /** The folder of the project that it works for. */
  projectPath: z.string().optional(),
  /** Only of the main window of each browser: since when it has been that of all browsers, too. Null if it isn't. */
  mainSince: z.number().nullable().optional(),
});
const broadcastSchema = z.object({ browserId: z.string().min(1), channel: z.string(), message: z.unknown() });

/** The windows of one browser hear each other. Those of the owner's other browsers hear them through the host. */
export interface OtherBrowserOperations {
  /** Takes the place of what the window has said of itself before. */
  windowDescribe(window: z.infer<typeof windowSchema>): Promise<void>;
  /** Passes a message on to every window of the other browsers. */
  windowBroadcast(broadcast: z.infer<typeof broadcastSchema>): Promise<void>;
  /** The address that lets one more browser of this computer in. */
  windowInvite(): Promise<string>;
}

export interface OtherBrowserEvents {
  /**
   * The host doesn't know the window: it is new, or the host has restarted, or was out of reach for long. What others
   * have told meanwhile has passed the window by.
   */
  onWindowUnknown: null;
  /** Whether this is the main window of all the owner's browsers. */
  onMainWindowChosen: boolean;
  onBroadcastElsewhere: { channel: string; message: unknown };
  /** All chats in which windows of other browsers are at work. */
  onChatsAtWorkElsewhere: string[];
}

export const otherBrowserArguments: ArgumentSchemas<OtherBrowserOperations> = {
  windowDescribe: z.tuple([windowSchema]),
  windowBroadcast: z.tuple([broadcastSchema]),
  windowInvite: z.tuple([]),
};
