import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

/** A program on the owner's desktop that takes scripts. */
export interface DesktopAppEntry {
  id: string;
  name: string;
  category: "adobe" | "cad_3d" | "office_media";
  installed: boolean;
  executablePath: string | null;
  /** How a script runs in it. */
  bridgeMode: string;
}

const runSchema = z.object({
  /** By which it can be stopped. */
  runId: z.string().optional(),
  app: z.string(), scriptContent: z.string().optional(), inputFilePath: z.string().optional(), outputPath: z.string().optional(), cwd: z.string().optional(),
  /** How to reach OBS Studio, as the owner has set it. */
  obs: z.object({ address: z.string(), password: z.string() }).optional(),
});
export type DesktopBridgeRunRequest = z.infer<typeof runSchema>;

export interface DesktopAppOperations {
  desktopBridgeScanApps(): Promise<{ ok: boolean; apps: DesktopAppEntry[] }>;
  desktopBridgeRunScript(request: DesktopBridgeRunRequest): Promise<{
    ok: boolean; durationMs: number; scriptPath?: string; outputPath?: string; stdout: string; stderr: string;
  }>;
  desktopBridgeStopScript(request: { runId: string }): Promise<void>;
}

export const desktopAppArguments: ArgumentSchemas<DesktopAppOperations> = {
  desktopBridgeScanApps: z.tuple([]),
  desktopBridgeRunScript: z.tuple([runSchema]),
  desktopBridgeStopScript: z.tuple([z.object({ runId: z.string() })]),
};
