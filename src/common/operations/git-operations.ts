import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const inFolder = { cwd: z.string() };
const quietSchema = z.object({ ...inFolder, waitIfBusy: z.boolean() });
const syncSchema = z.object({
  ...inFolder,
  message: z.string(),
  tagGreenCheckpoint: z.boolean(),
  /** The checkpoint of the hand-over: only what has changed since then is committed. Without one, nothing is. */
  sinceTag: z.string().optional(),
});
const openWorkSchema = z.object({
  ...inFolder,
  /** Of a push: the server's name, and the branches that go there beside or instead of the one in front. */
  server: z.string().optional(),
  branches: z.union([z.literal("all"), z.array(z.string().regex(/^\w[\w./-]*$/)).max(100)]).optional(),
});
const historySchema = z.object({ ...inFolder, files: z.array(z.string()).max(2000) });
const rollbackSchema = z.object({ ...inFolder, targetTag: z.string().min(1) });
const cloneSchema = z.object({ url: z.string(), name: z.string().optional() });
const branchSchema = z.object({ ...inFolder, name: z.string() });
const othersSchema = z.object({ ...inFolder, names: z.array(z.string()).max(100), known: z.array(z.string()).max(100) });
const othersFilesSchema = z.object({ ...inFolder, since: z.string().regex(/^[\da-f]*$/) });
const pushSchema = z.object({
  ...inFolder,
  /** As `gitFindPushTarget` told them: the owner has agreed to this push and to no other. */
  branch: z.string(),
  remoteUrl: z.string(),
});

interface SyncedWork {
  headHash: string;
  committedFiles: string[];
  /** Changed too, but the owner has staged a part of them. */
  leftFiles: string[];
  /** A checkpoint of the work that passed. */
  greenTag?: string;
}

/** A commit that has changed some files, or a checkpoint that holds them. */
export interface FileVersion {
  commitShort: string;
  /** The checkpoint's name: its commit alone doesn't lead to it in each folder. */
  checkpoint?: string;
  subject: string;
  at: number;
}

/** Files that a git command may take along without naming them. */
export interface OpenWork {
  /** They differ from the last commit, new ones included. */
  uncommitted: string[];
  /** Those of them that the next commit takes by itself. */
  staged: string[];
  /** Git keeps nothing of them; a whole folder ends with "/". */
  ignored: string[];
  /** In commits that the server lacks which was asked about, or else every server. */
  unpushed: string[];
  /** Branches with commits that the current one lacks. */
  unmerged: string[];
  /** What was put aside, by its titles. */
  stashed: string[];
  /** Where a plain push takes the branch in front: "origin/main", or "" where git tells nothing of it. */
  pushesTo: string;
  /** Where a push may go: "origin https://git.test/shop". */
  servers: string[];
}

/** Where the work in a folder comes from. Each is "" or empty where git tells nothing of it. */
export interface WorkSource {
  /** What the branch in front follows: "origin/main". */
  upstream: string;
  /** "https://git.test/shop" */
  server: string;
  authors: string[];
}

export interface OthersWork {
  commits: number;
  authors: string[];
}

export interface OthersFiles extends Pick<OthersWork, "authors"> {
  /** The commit that stands there now; "" where there is none. */
  head: string;
  /** Seen from the folder. */
  files: string[];
}

/** Who shares a repository with the owner and with coding programs. Nothing here touches what the owner has staged. */
export interface GitOperations {
  coderCheckRepoQuiescence(request: z.infer<typeof quietSchema>): Promise<{ quiescent: boolean; gitLockPresent: boolean; headHash: string }>;
  /** Commits what a coding program has left uncommitted. Never pushes: a push may deploy. */
  coderSmartGitSync(request: z.infer<typeof syncSchema>): Promise<Outcome<SyncedWork>>;
  /** Puts the folder's files back to a checkpoint, and first keeps what stands there. Only in a quiet folder. */
  coderGitRollback(request: z.infer<typeof rollbackSchema>): Promise<Outcome<{ targetRef: string; headHash: string; undoRef: string }>>;
  /** The newest first. `newestOther` is the newest that isn't what stands there now. */
  gitListVersions(request: z.infer<typeof historySchema>): Promise<Outcome<{ versions: FileVersion[]; newestOther: string | null }>>;
  gitListOpenWork(request: z.infer<typeof openWorkSchema>): Promise<Outcome<OpenWork>>;
  gitReadSource(request: { cwd: string }): Promise<Outcome<WorkSource>>;
  /** Of the commits to which names lead, such as those of branches, what would be new here and wasn't made in this folder. What `known` leads to isn't new. */
  gitFindOthersWork(request: z.infer<typeof othersSchema>): Promise<Outcome<OthersWork>>;
  /** Of what has come to the folder since the commit `since` stood there, the files that others have changed. None where that is "". */
  gitFindOthersFiles(request: z.infer<typeof othersFilesSchema>): Promise<Outcome<OthersFiles>>;
  /** Answers the new folder; the caller makes it a project. */
  gitCloneRepo(request: z.infer<typeof cloneSchema>): Promise<Outcome<{ path: string; name: string }>>;
  gitCreateBranch(request: z.infer<typeof branchSchema>): Promise<Outcome<{ branch: string }>>;
  /** Where the branch in front would go. Fails for the main branch. */
  gitFindPushTarget(request: { cwd: string }): Promise<Outcome<{ branch: string; remoteUrl: string }>>;
  /** Pushes the branch. `url` is the page on which the request is written, "" where the server names none. */
  gitOpenPullRequest(request: z.infer<typeof pushSchema>): Promise<Outcome<{ branch: string; url: string }>>;
}

export const gitArguments: ArgumentSchemas<GitOperations> = {
  coderCheckRepoQuiescence: z.tuple([quietSchema]),
  coderSmartGitSync: z.tuple([syncSchema]),
  coderGitRollback: z.tuple([rollbackSchema]),
  gitListVersions: z.tuple([historySchema]),
  gitListOpenWork: z.tuple([openWorkSchema]),
  gitReadSource: z.tuple([z.object(inFolder)]),
  gitFindOthersWork: z.tuple([othersSchema]),
  gitFindOthersFiles: z.tuple([othersFilesSchema]),
  gitCloneRepo: z.tuple([cloneSchema]),
  gitCreateBranch: z.tuple([branchSchema]),
  gitFindPushTarget: z.tuple([z.object(inFolder)]),
  gitOpenPullRequest: z.tuple([pushSchema]),
};
