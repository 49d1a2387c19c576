import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const scriptSchema = z.object({
  /** The caller's own name for this run, with which it can stop it. */
  runId: z.string().optional(),
  /** A line for the system's shell. */
  command: z.string().optional(),
  /** A file in the folder, run when there is no command. */
  filePath: z.string().optional(),
  /** A folder in one of the projects; without one, the script runs in an empty folder of the studio's. */
  cwd: z.string().optional(),
  /** It tells what another command would do, which nobody has allowed yet: git starts nothing for it that the folder's settings name. */
  onlyReads: z.boolean().optional(),
});
const devServerSchema = z.object({
  action: z.enum(["start", "stop", "status"]),
  cwd: z.string().optional(),
  /** One of the scripts in the folder's package.json. */
  scriptName: z.string().optional(),
  portHint: z.number().int().min(1).max(65_535).optional(),
});
const auditSchema = z.object({
  cwd: z.string(),
  /** A checkpoint: what has changed since then, commits included. */
  sinceTag: z.string().optional(),
});
const fileListSchema = z.object({
  /** Without one, the active project's. */
  cwd: z.string().optional(),
  /** A part of the paths that are wanted. */
  query: z.string().optional(),
  limit: z.number().int().positive().optional(),
  /** Reads every file, to tell one state of the folder from another. */
  withRootHash: z.boolean().optional(),
  /** Also what git keeps in folders that elsewhere only tools fill, such as "vendor", and where links lead. */
  withKept: z.boolean().optional(),
});
const fileQuerySchema = z.object({
  cwd: z.string().optional(),
  /** Relative to the folder. */
  targetFilePath: z.string(),
});

export type ScriptRequest = Omit<z.infer<typeof scriptSchema>, "cwd">;
export type DevServerRequest = Omit<z.infer<typeof devServerSchema>, "cwd">;

export interface ScriptRun {
  ok: boolean;
  /** -1 for a script that was stopped, or never began. */
  exitCode: number;
  /** Of a long output, the beginning and the end. */
  stdout: string;
  stderr: string;
  durationMs: number;
  /** The script is one, and goes on running. */
  server?: { url: string; cwd: string };
}

/** A file that a command would change. */
export interface TriedChange {
  path: string;
  became: "new" | "gone" | "other";
  /** Of a text, or of a database's records: what isn't there any more, and what is there instead. The first lines of each. */
  gone?: string[];
  come?: string[];
  /** How many there are of each. */
  lines?: [gone: number, come: number];
  /** In bytes, before and after. */
  sizes?: [number, number];
}

export interface Rehearsal {
  changes: TriedChange[];
  /** Of how many more files nothing is told. */
  more: number;
}

export interface DevServerReply {
  ok: boolean;
  cwd: string;
  pid?: number;
  url?: string;
  running?: boolean;
  /** The server ran already. */
  reused?: boolean;
  /** There was one to stop. */
  hasStopped?: boolean;
  /** Files of its folder have changed since it came up. The next start begins it anew. */
  isOutdated?: boolean;
  /** Something that the studio hasn't started answers at the wanted port, perhaps the same server. */
  isPortTaken?: boolean;
  /** The project has no server at all: what is written in it can't be looked at in a page. */
  hasNothingToServe?: boolean;
  error?: string;
  recentLogs?: string[];
}

interface RepoFileList {
  cwd: string;
  files: string[];
  totalFiles: number;
  /** The same for the same files with the same contents. */
  rootHash?: string;
  /** Seen from the folder: "../candles" for "dist". */
  links?: Readonly<Record<string, string>>;
  merkleMs?: number;
}

export interface CoderOperations {
  /** Answers when the script and everything that it started have ended. */
  coderRunScript(script: z.infer<typeof scriptSchema>): Promise<ScriptRun>;
  /** What a command would change that only handles the project's files: it runs in a copy. Null where that would take too long. */
  coderRehearse(request: { cwd: string; command: string }): Promise<Rehearsal | null>;
  /** Ends a script of this window with everything that it started. */
  coderStopScript(request: { runId: string }): Promise<{ stopped: boolean }>;
  /** What has changed since the last commit, and whether it looks finished. */
  coderAuditGitDiff(request: z.infer<typeof auditSchema>): Promise<
    Outcome<{ filesTouched: string[]; diffPreview: string; passed: boolean; violationCount: number }>
  >;
  /** The owner's files, without those that tools have put there. */
  coderListRepoFiles(request: z.infer<typeof fileListSchema>): Promise<Outcome<RepoFileList>>;
  /** What the studio itself serves at an address of this computer: all of a folder but hidden files and keys. "" for the folder where a program answers. */
  coderListServedFiles(request: { url: string }): Promise<Outcome<{ folder: string; files: string[] }>>;
  /** A file for the model: what it says, what it uses and what uses it. */
  coderQueryRepoGraph(request: z.infer<typeof fileQuerySchema>): Promise<Outcome<{ compactContextBlock: string }>>;
  qaManageDevServer(request: z.infer<typeof devServerSchema>): Promise<DevServerReply>;
}

export const coderArguments: ArgumentSchemas<CoderOperations> = {
  coderRunScript: z.tuple([scriptSchema]),
  coderRehearse: z.tuple([z.object({ cwd: z.string(), command: z.string() })]),
  coderStopScript: z.tuple([z.object({ runId: z.string() })]),
  coderAuditGitDiff: z.tuple([auditSchema]),
  coderListRepoFiles: z.tuple([fileListSchema]),
  coderListServedFiles: z.tuple([z.object({ url: z.url() })]),
  coderQueryRepoGraph: z.tuple([fileQuerySchema]),
  qaManageDevServer: z.tuple([devServerSchema]),
};
