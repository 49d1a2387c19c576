import type { AppArchiveReport } from "#common/operations/xray-operations.ts";
import type { ProgramReports } from "../programs/inspect-program.ts";
import type { AnalysisServer } from "./analysis-server.ts";

/** The studio's own: no model is offered it, or gets to call it. */
export const reportTool = "studio_program_report";

/** Anybody may have made the program, so the host itself never reads it. */
export async function reportProgram(server: AnalysisServer, path: string): Promise<ProgramReports> {
  return JSON.parse(await server.callTool(reportTool, { path, isArchive: false })) as ProgramReports;
}

export async function reportAppArchive(server: AnalysisServer, path: string): Promise<AppArchiveReport> {
  const { asarReport } = JSON.parse(await server.callTool(reportTool, { path, isArchive: true })) as Required<ProgramReports>;
  return asarReport;
}
