import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const textSchema = z.object({ fileName: z.string().max(200), content: z.string() });

export interface SavedTextOperations {
  /** Puts a text beside the files that pages have downloaded, under a name that is free. */
  downloadsSaveText(text: z.infer<typeof textSchema>): Promise<Outcome<{ path: string }>>;
}

export const savedTextArguments: ArgumentSchemas<SavedTextOperations> = {
  downloadsSaveText: z.tuple([textSchema]),
};
