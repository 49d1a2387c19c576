import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const engine = z.enum(["chromium", "firefox", "webkit"]);
const crossBrowserSchema = z.object({ url: z.string(), engines: z.array(engine).min(1) });
const relaySchema = z.object({ url: z.string() });
const pictureSchema = z.object({ url: z.url({ protocol: /^https?$/ }) });

const tabSchema = z.object({
  /** 0 is the tab in front in the owner's Chrome. */
  webContentsId: z.number().int().nonnegative(),
});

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

/** How a page fares in one browser. */
export interface CrossBrowserFinding {
  engine: CrossBrowserEngine;
  loaded: boolean;
  /** Missing for a page that has not loaded. */
  loadMs?: number;
  consoleErrors: string[];
  /** Missing where the browser doesn't tell. */
  failedRequests?: string[];
  /** Why it has not loaded. */
  error?: string;
}

/** Where the owner's phone hears of this studio. Empty without a relay, which the owner names. */
export interface MissionRemoteStatus {
  /** With the pairing's key behind the "#", which no server gets to see. */
  pairUrl?: string;
  roomId?: string;
}

/** Its size is that of the page: the picture has more points. */
export interface PagePicture {
  dataUrl: string;
  width: number;
  height: number;
}

export interface MissionOperations {
  missionGetWorkspaceFacts(request: { cwd: string; since?: number | undefined }): Promise<Outcome<WorkspaceFacts>>;
  missionGetRemoteStatus(): Promise<MissionRemoteStatus>;
  /** "" takes the relay away. */
  missionSetRelay(relay: z.infer<typeof relaySchema>): Promise<Outcome<MissionRemoteStatus>>;
  /** The page as somebody's phone shows it who isn't signed in. */
  missionPicturePage(request: z.infer<typeof pictureSchema>): Promise<Outcome<{ picture: PagePicture }>>;
  /** A page of the agent's as it stands there, without secrets. */
  missionPictureTab(request: z.infer<typeof tabSchema>): Promise<Outcome<{ dataUrl: string }>>;
  qaCrossBrowserStatus(): Promise<{ engines: Record<CrossBrowserEngine, { installed: boolean; hint?: string }> }>;
  /** Opens this one address, as somebody who isn't signed in. */
  qaCrossBrowserRun(request: z.infer<typeof crossBrowserSchema>): Promise<
    Outcome<{ markdownMatrix: string; summary: string; findings: CrossBrowserFinding[] }>
  >;
}

export const missionArguments: ArgumentSchemas<MissionOperations> = {
  missionGetWorkspaceFacts: z.tuple([z.object({ cwd: z.string(), since: z.number().optional() })]),
  missionGetRemoteStatus: z.tuple([]),
  missionSetRelay: z.tuple([relaySchema]),
  missionPicturePage: z.tuple([pictureSchema]),
  missionPictureTab: z.tuple([tabSchema]),
  qaCrossBrowserStatus: z.tuple([]),
  qaCrossBrowserRun: z.tuple([crossBrowserSchema]),
};
