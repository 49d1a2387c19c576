import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const networkGuardSchema = z.object({
  /** While it is false, nothing is blocked. */
  localTestQaActive: z.boolean(),
  blockedProductionHosts: z.array(z.string()),
  allowedLocalOrigin: z.string(),
});

export interface DirectorOperations {
  /** While the app is tested on this computer, no docked page reaches these hosts, with whatever kind of request. */
  browserSetDirectorNetworkGuard(guard: z.infer<typeof networkGuardSchema>): Promise<void>;
}

export const directorArguments: ArgumentSchemas<DirectorOperations> = {
  browserSetDirectorNetworkGuard: z.tuple([networkGuardSchema]),
};
