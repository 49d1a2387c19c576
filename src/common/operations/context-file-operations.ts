import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const contextFilesSchema = z.object({
  /** Relative to the project, or whole paths inside it. */
  paths: z.array(z.string()),
  projectPath: z.string().optional(),
  maxCharsPerFile: z.number().int().positive(),
  /** Adds the list of the project's files and what git says of the latest commits. */
  includeWorkspaceDigest: z.boolean().optional(),
  /** Adds the files that this text names. */
  planMarkdownHint: z.string().optional(),
});

export interface ContextFile {
  path: string;
  content: string;
}

/** Project files for a reviewer outside: never one that may hold a secret. */
export interface ContextFileOperations {
  webAiReadContextFiles(request: z.infer<typeof contextFilesSchema>): Promise<{ files: ContextFile[] }>;
}

export const contextFileArguments: ArgumentSchemas<ContextFileOperations> = {
  webAiReadContextFiles: z.tuple([contextFilesSchema]),
};
