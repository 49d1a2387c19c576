import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

export interface VisionOperations {
  /**
   * Takes a PNG picture in base64. The 16 hexadecimal digits of two pictures differ in few bits when the
   * pictures look alike. "" for what can't be read.
   */
  computePerceptualDhash(picture: string): Promise<string | { hash?: string }>;
}

export const visionArguments: ArgumentSchemas<VisionOperations> = {
  computePerceptualDhash: z.tuple([z.string()]),
};
