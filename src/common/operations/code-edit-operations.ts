import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

/** Without a folder, the active project's. */
const inFolder = { cwd: z.string().optional() };
const fileSchema = z.object({ ...inFolder, filePath: z.string() });
const rangeSchema = fileSchema.extend({ startLine: z.number(), endLine: z.number() });
/** `before`: the file's text when it was last sound, where that isn't known here. */
const checkSchema = fileSchema.extend({ before: z.string().optional() });
const editSchema = fileSchema.extend({ searchBlock: z.string(), replaceBlock: z.string() });
const checkpointSchema = z.object({ ...inFolder, message: z.string() });
const searchSchema = z.object({ ...inFolder, query: z.string().min(1), isPattern: z.boolean().optional(), limit: z.number().int().positive().optional() });

export interface OutlineSymbol {
  kind: string;
  name: string;
  startLine: number;
  endLine: number;
}

/** What a type check says of a file and of those that use it. Errors that stood there before the last edit don't count. */
export interface CompilerGate {
  ok: boolean;
  language: string;
  command: string;
  stdout: string;
  stderr: string;
  /** The lines around each error. */
  slicedContext: { filePath: string; errorLine: number; snippet: string }[];
}

export interface CodeMatch {
  filePath: string;
  line: number;
  text: string;
}

/** Small exact changes to the files of a project, and what tells whether they are right. */
export interface CodeEditOperations {
  coderReadFileOutline(request: z.infer<typeof fileSchema>): Promise<Outcome<{ symbols: OutlineSymbol[] }>>;
  coderReadCodeRange(request: z.infer<typeof rangeSchema>): Promise<Outcome<{ content: string; totalLines: number }>>;
  /** The block must stand in the file exactly so, and once. */
  coderApplySurgicalEdit(request: z.infer<typeof editSchema>): Promise<Outcome>;
  coderRunMultilangVerifier(request: z.infer<typeof checkSchema>): Promise<CompilerGate>;
  coderGitCheckpoint(request: z.infer<typeof checkpointSchema>): Promise<Outcome<{ tag: string }>>;
  coderSearchCode(request: z.infer<typeof searchSchema>): Promise<Outcome<{ matches: CodeMatch[]; isCut: boolean }>>;
}

export const codeEditArguments: ArgumentSchemas<CodeEditOperations> = {
  coderReadFileOutline: z.tuple([fileSchema]),
  coderReadCodeRange: z.tuple([rangeSchema]),
  coderApplySurgicalEdit: z.tuple([editSchema]),
  coderRunMultilangVerifier: z.tuple([checkSchema]),
  coderGitCheckpoint: z.tuple([checkpointSchema]),
  coderSearchCode: z.tuple([searchSchema]),
};
