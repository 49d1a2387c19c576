// Not built yet.
import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const scriptSchema = z.object({
  command: z.string().optional(),
  filePath: z.string().optional(),
  cwd: z.string().optional(),
});

interface ScriptRun {
  ok: boolean;
  exitCode: number;
  stdout: string;
  stderr: string;
  durationMs: number;
}

export interface CoderOperations {
  coderRunScript(script: z.infer<typeof scriptSchema>): Promise<ScriptRun>;
}

export const coderArguments: ArgumentSchemas<CoderOperations> = {
  coderRunScript: z.tuple([scriptSchema]),
};
