import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const projectSchema = z.object({ cwd: z.string() });
const serverSchema = z.object({ cwd: z.string(), url: z.string() });

/** Something of an app that doesn't work. */
export interface AppFault {
  /** "/contact" */
  page: string;
  /** In a sentence. */
  title: string;
  /** How somebody comes to it. */
  steps: string[];
}

/** What nobody knows of an app yet. */
export interface UntriedPart {
  page: string;
  part: string;
  reason: string;
}

/** How an app fares when somebody opens every page, and uses all that is there. */
export interface AppTrial {
  /** The addresses of the pages that have opened. */
  pages: string[];
  /** How much was used. */
  buttons: number;
  forms: number;
  faults: AppFault[];
  untried: UntriedPart[];
}

export interface BuildResult {
  /** "none": the project has nothing to build. "unfinished": it took too long. "unsure": it fails, but the copy lacks some of its data. */
  result: "built" | "failed" | "unfinished" | "unsure" | "none";
  /** What the program has said last, and its error before that. */
  output: string;
  seconds: number;
}

export interface TesterOperations {
  /** In a copy of the project, so that none of the owner's data changes, and nothing that the app does reaches anybody. */
  qaTryApp(request: z.infer<typeof projectSchema>): Promise<Outcome<{ trial: AppTrial }>>;
  /** In a copy as well: a server that runs in the project may use the same folders. */
  qaBuildApp(request: z.infer<typeof projectSchema>): Promise<Outcome<{ build: BuildResult }>>;
  /** Whether the server at an address of this computer is the project's own: any port may be another app's. Null where nobody can tell. */
  qaServesProject(request: z.infer<typeof serverSchema>): Promise<Outcome<{ isOwn: boolean | null }>>;
}

export const testerArguments: ArgumentSchemas<TesterOperations> = {
  qaTryApp: z.tuple([projectSchema]),
  qaBuildApp: z.tuple([projectSchema]),
  qaServesProject: z.tuple([serverSchema]),
};
