// Not built yet.
import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

export interface VisionOperations {
  /** Takes a picture in base64. */
  computePerceptualDhash(picture: string): Promise<string | { hash?: string }>;
}

export const visionArguments: ArgumentSchemas<VisionOperations> = {
  computePerceptualDhash: z.tuple([z.string()]),
};
