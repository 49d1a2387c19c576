// Not built yet.
import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

export const xrayModeSchema = z.literal(["clean_room_spec", "ui_clone_extend"]);
export type XRayMode = z.infer<typeof xrayModeSchema>;

export interface XRayOperations {
  /** Holds for every inspection from now on. */
  xraySetMode(request: { mode: XRayMode }): Promise<unknown>;
}

export const xrayArguments: ArgumentSchemas<XRayOperations> = {
  xraySetMode: z.tuple([z.object({ mode: xrayModeSchema })]),
};
