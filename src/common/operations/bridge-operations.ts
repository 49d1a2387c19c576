import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const text = z.string();
const optionalText = z.string().optional();
const texts = z.array(z.string());

/** What outside coding programs and the studio tell each other. */
export const bridgeMessageSchema = z.object({
  id: text,
  timestamp: z.number(),
  /** "daravor": the studio itself; "user": its owner; anything else: a coding program. */
  sender: text,
  /** The sender's name, where it gives one. */
  senderLabel: optionalText,
  /** "browser_task", "fix_ready", "bug_report" and others. With "stop_work", the studio takes back all tasks of the project. */
  type: text,
  code: optionalText,
  title: text,
  content: text,
  /** The page that the message is about. */
  url: text,
  consoleErrors: texts,
  /** "open", "fixed_pending_retest" or "verified"; of an `ownersWords` also "taken": the program is at it. */
  status: text,
  /** Of a task that isn't done: whether a program has fetched it. */
  taskState: z.enum(["waiting", "taken"]).optional(),
  targetMilestone: optionalText,
  milestoneId: optionalText,
  blueprintReference: optionalText,
  truthPlanDeviation: optionalText,
  reproductionSteps: texts.optional(),
  targetRoutes: texts.optional(),
  /** The only program that gets it; without one, whichever works on the project. */
  targetPlatform: optionalText,
  /** The task that this message goes on with. */
  inReplyToId: optionalText,
  /** A browser task may change nothing, unless this is false. */
  readOnly: z.boolean().optional(),
  intentHint: optionalText,
  /** What the owner can answer a program, by pressing a button. */
  choices: texts.optional(),
  /** The sender waits for the outcome, unless this is false. */
  replyToBridge: z.boolean().optional(),
  accountEmail: optionalText,
  projectPath: optionalText,
  companyEntityId: optionalText,
});
export type BridgeMessage = z.infer<typeof bridgeMessageSchema>;

/** What is known of the project that is open in a coding program. */
export const syncedProjectSchema = z.object({
  projectName: text,
  projectPath: text,
  /** Which program told of it. */
  syncedFrom: optionalText,
  syncedAt: z.number(),
  /** The app's address while it is being developed. */
  targetUrl: optionalText,
  publicAppTunnelUrl: optionalText,
  testServerUrl: optionalText,
  liveServerUrl: optionalText,
  directorReleaseMode: z.enum(["review_before_live", "full_auto_to_live"]).optional(),
  masterPlanFile: optionalText,
  architecturePlanFile: optionalText,
  truthPlanFile: optionalText,
  zerudoravozPlanFile: optionalText,
  masterPlanExcerpt: optionalText,
  architecturePlanExcerpt: optionalText,
  truthPlanExcerpt: optionalText,
  zerudoravozPlanExcerpt: optionalText,
  routes: texts,
  testAccounts: z.array(z.object({ siteName: text, role: text, username: text })).optional(),
  keyFiles: texts,
  activePlanSubtreeExcerpt: optionalText,
  activePlanId: optionalText,
  canonicalPlanMirrorPath: optionalText,
  activeWorkspacePlanTitle: optionalText,
  activeWorkspacePlanStatus: optionalText,
});
export type SyncedProjectInfo = z.infer<typeof syncedProjectSchema>;

/** The type of what the owner himself writes to one program, and that it answers. With a "stop_work" for the program, he takes it back. */
export const ownersWords = "owners_words";

/** The code of what a program says of a task that the studio has taken back from it. */
export const stoppedTaskCode = "TASK_STOPPED";

/** The code of a delivery that the owner has closed without a test. */
export const untestedCode = "NOT_TESTED";

const remote = { remoteBridgeUrl: optionalText };
/** A known id changes that message, and what is missing stays. In a new one it gets its usual value. */
const newMessageSchema = bridgeMessageSchema.partial().extend(remote);
const programSchema = z.object({
  /**
   * Such as "zerudoravoz", "claude_code" or "cursor"; "daravor" is the studio of another computer. Anything else is some
   * program that speaks the protocol.
   */
  platform: z.string().regex(/^(?!user$)[\w-]{1,40}$/i),
  label: z.string().max(80).optional(),
});

export type NewBridgeMessage = Omit<z.infer<typeof newMessageSchema>, "remoteBridgeUrl">;

/** A coding program that the owner has let onto the bridge. */
export interface BridgeProgram {
  id: string;
  platform: string;
  label: string;
  addedAt: number;
  /** 0 until it came for the first time. */
  lastSeenAt: number;
  /** It waits for tasks, or has asked for something a moment ago. */
  isConnected: boolean;
  /** The folder that it has open, "" while it hasn't told. */
  projectPath: string;
  /** Those of all its windows: each may have another project. */
  openFolders?: string[];
}

/** The bridge as it stands. */
export interface BridgeUpdate {
  /** Newest first. An event brings only those that are new or have changed. */
  messages: BridgeMessage[];
  programs: BridgeProgram[];
  activeProject?: SyncedProjectInfo;
  /** The app that is public, null for none. Missing where nothing can make one public. */
  appTunnel?: PublicApp | null;
}

/** A server of this computer, and the address under which anybody can open it. */
export interface PublicApp {
  target: string;
  url: string;
}

/** The meeting place of studio and outside coding programs. */
export interface BridgeOperations {
  /** Answers the messages here, the posted one first; of a remote bridge only that one. */
  bridgePostMessage(message: z.infer<typeof newMessageSchema>): Promise<BridgeMessage[]>;
  /** The same, for those who don't need the others. */
  sendBridgeMessage(message: z.infer<typeof newMessageSchema>): Promise<void>;
  bridgeGetState(): Promise<BridgeUpdate>;
  /**
   * Lets this studio onto the bridge of another one, with the token that was made there for "daravor". The vault keeps the
   * token; the other operations need only the address.
   */
  bridgeJoinRemote(request: { address: string; token: string }): Promise<Outcome>;
  /** What is new on the bridge of another studio since this window last asked. Null when there is nothing to tell. */
  bridgePollRemote(address: string): Promise<Pick<BridgeUpdate, "messages" | "activeProject"> | null>;
  /** Asks the connected program, where there is one, and reads the project's folder. Without one it is the project that was chosen last. */
  bridgeSyncProjectFromZerudoravoz(request: { remoteBridgeUrl?: string | undefined; question?: string | undefined; projectPath?: string | undefined }): Promise<{
    projectInfo?: SyncedProjectInfo;
    messages?: BridgeMessage[];
  }>;
  /** What the project's folder tells; null for a folder that isn't a project's. */
  projectInspect(projectPath: string): Promise<SyncedProjectInfo | null>;
  /** Finds a project by folder or name, and opens it in the program where that is possible. */
  bridgeOpenProject(request: {
    query: string;
    instructions?: string | undefined;
    remoteBridgeUrl?: string | undefined;
    launchInIde: boolean;
    /** In none that the owner hasn't connected. */
    isOwnIdeOnly?: boolean | undefined;
  }): Promise<Outcome<{ projectInfo?: SyncedProjectInfo; message?: BridgeMessage }>>;
  /** Without ids, all of them. */
  bridgeArchivePendingFixes(request: { ids?: string[] | undefined }): Promise<{ messages: BridgeMessage[]; archivedCount: number }>;
  /** Makes a server of this computer public. Missing where no tunnel program is installed. */
  bridgeStartAppTunnel(address: string): Promise<Outcome<{ url: string }>>;
  bridgeStopAppTunnel(): Promise<void>;
  /** The token is told this once. `setup` is what the owner enters in the program, ready to copy. */
  bridgeAddProgram(program: z.infer<typeof programSchema>): Promise<Outcome<{ program: BridgeProgram; token: string; address: string; setup: string }>>;
  /** Its token is worth nothing from then on. */
  bridgeRemoveProgram(request: { id: string }): Promise<void>;
}

export interface BridgeEvents {
  /** After every change, also those that coding programs make. Fetch the whole state once, then put these on top. */
  onBridgeUpdate: BridgeUpdate;
}

export const bridgeArguments: ArgumentSchemas<BridgeOperations> = {
  bridgePostMessage: z.tuple([newMessageSchema]),
  sendBridgeMessage: z.tuple([newMessageSchema]),
  bridgeGetState: z.tuple([]),
  bridgeJoinRemote: z.tuple([z.object({ address: text, token: text })]),
  bridgePollRemote: z.tuple([text]),
  bridgeSyncProjectFromZerudoravoz: z.tuple([z.object({ ...remote, question: optionalText, projectPath: optionalText })]),
  projectInspect: z.tuple([text]),
  bridgeOpenProject: z.tuple([z.object({ ...remote, query: text, instructions: optionalText, launchInIde: z.boolean(), isOwnIdeOnly: z.boolean().optional() })]),
  bridgeArchivePendingFixes: z.tuple([z.object({ ids: z.array(text).optional() })]),
  bridgeStartAppTunnel: z.tuple([text]),
  bridgeStopAppTunnel: z.tuple([]),
  bridgeAddProgram: z.tuple([programSchema]),
  bridgeRemoveProgram: z.tuple([z.object({ id: text })]),
};
