import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const writeSchema = z.object({ projectPath: z.string(), relativePath: z.string(), content: z.string() });
const newProjectSchema = z.object({
  name: z.string().optional(),
  /** The owner hasn't said this name himself. */
  isNamedByOthers: z.boolean().optional(),
  description: z.string().optional(),
  targetUrl: z.string().optional(),
  status: z.string().optional(),
  /** The id of a project whose folder is gone, and which begins anew with this. */
  insteadOf: z.string().optional(),
  /** Each replaces the text that the plan file starts with. */
  masterPlanContent: z.string().optional(),
  architecturePlanContent: z.string().optional(),
  truthPlanContent: z.string().optional(),
  notesPlanContent: z.string().optional(),
  researchPlanContent: z.string().optional(),
});
const savedHubSchema = z.object({
  projects: z.array(z.looseObject({ id: z.string().min(1), name: z.string(), path: z.string(), updatedAt: z.number() })),
  activeProjectId: z.string().nullable(),
});

type ProjectFileWrite = z.infer<typeof writeSchema>;
export type NewProject = z.infer<typeof newProjectSchema>;
export type SavedProjectHub = z.infer<typeof savedHubSchema>;

/** A project's whole record; the shell itself reads only these fields. */
export interface StoredProject {
  id: string;
  name: string;
  /** The real path of its folder. */
  path: string;
  [field: string]: unknown;
}

/** Newest project first. */
export interface StoredProjectHub {
  projects: StoredProject[];
  activeProjectId: string | null;
}

export interface FolderToChoose {
  /** Its real path. */
  path: string;
  /** Missing where nothing above it leads on. */
  parent?: string;
  /** It may become a project's. Others only lead to such. */
  mayOpen: boolean;
  folders: { name: string; path: string }[];
}

export interface FileTime {
  writtenAt: number;
  /** It was written elsewhere, and copied here with its time, as by a folder that people share. */
  isBrought: boolean;
}

/** The registered projects and the files in their folders. A path that leaves its folder is refused. */
export interface ProjectFileOperations {
  projectsGetHub(): Promise<StoredProjectHub>;
  /** Makes a folder with the plan files. The project becomes active, unless it is a draft beside an active one. */
  projectsCreate(project: NewProject): Promise<Outcome<{ hub: StoredProjectHub; project: StoredProject }>>;
  /** For the owner to find a folder that he has; "~" is where his begin. */
  projectsListFolders(request: { path: string }): Promise<Outcome<FolderToChoose>>;
  /** Makes a folder that the owner has a project, the active one; one that is a project already is only opened. */
  projectsOpenFolder(request: { path: string }): Promise<Outcome<{ hub: StoredProjectHub; project: StoredProject }>>;
  /**
   * Keeps new and changed projects, of two copies the newer one; the others stay. A new project's `path` opens the
   * folder it names; where it can't, the project gets a folder of its own. `paths` are the folders by project id.
   */
  projectsSaveHub(hub: SavedProjectHub): Promise<Outcome<{ paths: Record<string, string> }>>;
  /** The text; for a missing file a text that begins with "File not found:". */
  projectReadFile(projectPath: string, relativePath: string): Promise<string>;
  /** The same for many at once; null for each that is missing, or can't be read as a whole. */
  projectReadFiles(projectPath: string, relativePaths: readonly string[]): Promise<(string | null)[]>;
  /** The same for when they were written. */
  projectReadTimes(projectPath: string, relativePaths: readonly string[]): Promise<(FileTime | null)[]>;
  /** The file that a path leads to when it is a link, else the path itself. */
  projectRealFileName(projectPath: string, relativePath: string): Promise<string>;
  /** What stands in a file and is one of the owner's secrets elsewhere, such as in ".env" or his vault. */
  projectKnownSecrets(projectPath: string, relativePath: string): Promise<string[]>;
  /** `files` are the names of the plan files that the folder then holds. */
  projectsWriteFile(request: ProjectFileWrite): Promise<Outcome<{ files: string[] }>>;
}

export const projectFileArguments: ArgumentSchemas<ProjectFileOperations> = {
  projectsGetHub: z.tuple([]),
  projectsCreate: z.tuple([newProjectSchema]),
  projectsListFolders: z.tuple([z.object({ path: z.string() })]),
  projectsOpenFolder: z.tuple([z.object({ path: z.string() })]),
  projectsSaveHub: z.tuple([savedHubSchema]),
  projectReadFile: z.tuple([z.string(), z.string()]),
  projectReadFiles: z.tuple([z.string(), z.array(z.string())]),
  projectReadTimes: z.tuple([z.string(), z.array(z.string())]),
  projectRealFileName: z.tuple([z.string(), z.string()]),
  projectKnownSecrets: z.tuple([z.string(), z.string()]),
  projectsWriteFile: z.tuple([writeSchema]),
};
