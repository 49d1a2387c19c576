import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const engine = z.enum(["chromium", "firefox", "webkit"]);
const crossBrowserSchema = z.object({ url: z.string(), engines: z.array(engine).min(1) });
const relaySchema = z.object({ url: z.string() });

export type CrossBrowserEngine = z.infer<typeof engine>;

/** A project's folder as git and the studio's own records know it. */
export interface WorkspaceFacts {
  workspacePath: string;
  branchName: string | null;
  /** Against the last commit, the one changed last first. */
  recentDiffs: { filePath: string; additions: number; deletions: number; patch: string }[];
  /** Since the time that was asked about, the newest first. */
  commitsSince: { hash: string; subject: string; at: number }[];
}

export interface CrossBrowserFinding {
  engine: CrossBrowserEngine;
  loaded: boolean;
  loadMs: number;
  consoleErrors: string[];
  failedRequests: string[];
  /** Why it could not run. */
  error?: string;
}

/** Where the owner's phone hears of this studio. Empty without a relay, which the owner names. */
export interface MissionRemoteStatus {
  /** With the pairing's key behind the "#", which no server gets to see. */
  pairUrl?: string;
  roomId?: string;
}

export interface MissionOperations {
  missionGetWorkspaceFacts(request: { cwd: string; since?: number | undefined }): Promise<Outcome<WorkspaceFacts>>;
  missionGetRemoteStatus(): Promise<MissionRemoteStatus>;
  /** "" takes the relay away. */
  missionSetRelay(relay: z.infer<typeof relaySchema>): Promise<Outcome<MissionRemoteStatus>>;
  /** A picture of the page from this machine's own server that is shown, with its secrets masked. Refuses where it can't mask them. */
  missionRemoteRequestSafePeek(): Promise<{ ok: true; dataUrl: string; sizeBytes: number } | { ok: false; reason: string }>;
  qaCrossBrowserStatus(): Promise<{ engines: Record<CrossBrowserEngine, { installed: boolean; hint?: string }> }>;
  qaCrossBrowserRun(request: z.infer<typeof crossBrowserSchema>): Promise<
    Outcome<{ markdownMatrix: string; summary: string; findings: CrossBrowserFinding[] }>
  >;
}

export const missionArguments: ArgumentSchemas<MissionOperations> = {
  missionGetWorkspaceFacts: z.tuple([z.object({ cwd: z.string(), since: z.number().optional() })]),
  missionGetRemoteStatus: z.tuple([]),
  missionSetRelay: z.tuple([relaySchema]),
  missionRemoteRequestSafePeek: z.tuple([]),
  qaCrossBrowserStatus: z.tuple([]),
  qaCrossBrowserRun: z.tuple([crossBrowserSchema]),
};
