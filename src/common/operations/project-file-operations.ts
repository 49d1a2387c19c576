import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const writeSchema = z.object({ projectPath: z.string(), relativePath: z.string(), content: z.string() });

export type ProjectFileWrite = z.infer<typeof writeSchema>;

/** Files of the registered project folders. A path that leaves its folder is refused. */
export interface ProjectFileOperations {
  /** The text; for a missing file a text that begins with "File not found:". */
  projectReadFile(projectPath: string, relativePath: string): Promise<string>;
  /** `files` are the names of the plan files that the folder then holds. */
  projectsWriteFile(request: ProjectFileWrite): Promise<Outcome<{ files: string[] }>>;
}

export const projectFileArguments: ArgumentSchemas<ProjectFileOperations> = {
  projectReadFile: z.tuple([z.string(), z.string()]),
  projectsWriteFile: z.tuple([writeSchema]),
};
