import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const scriptSchema = z.object({
  command: z.string().optional(),
  filePath: z.string().optional(),
  cwd: z.string().optional(),
});
const devServerSchema = z.object({
  action: z.enum(["start", "stop", "status"]),
  cwd: z.string().optional(),
  /** One of the scripts in the folder's package.json. */
  scriptName: z.string().optional(),
  portHint: z.number().int().min(1).max(65_535).optional(),
});

interface ScriptRun {
  ok: boolean;
  exitCode: number;
  stdout: string;
  stderr: string;
  durationMs: number;
}

interface DevServerReply {
  ok: boolean;
  cwd: string;
  pid?: number;
  url?: string;
  running?: boolean;
  /** The server ran already. */
  reused?: boolean;
  error?: string;
  recentLogs?: string[];
}

export interface CoderOperations {
  coderRunScript(script: z.infer<typeof scriptSchema>): Promise<ScriptRun>;
  /** What has changed since the last commit. */
  coderAuditGitDiff(request: { cwd: string }): Promise<Outcome<{ filesTouched: string[]; diffPreview: string }>>;
  qaManageDevServer(request: z.infer<typeof devServerSchema>): Promise<DevServerReply>;
}

export const coderArguments: ArgumentSchemas<CoderOperations> = {
  coderRunScript: z.tuple([scriptSchema]),
  coderAuditGitDiff: z.tuple([z.object({ cwd: z.string() })]),
  qaManageDevServer: z.tuple([devServerSchema]),
};
