/*
 * Turns what was inspected last into the short report that a window gets.
 */
import type { WebInspection, XRayReport } from "#common/operations/xray-operations.ts";
import type { ProgramReports } from "./programs/inspect-program.ts";

/** The page and the program that were inspected last. */
export interface Inspected {
  web?: WebInspection;
  program?: ProgramReports;
}

/**
 * A part that wasn't inspected leaves no key at all, since spreading `undefined` adds nothing. The
 * defaults let a missing `program` pass as one without reports.
 */
export function reportOf({ web, program: { peReport, asarReport } = {} }: Inspected): XRayReport {
  return {
    ...(web && { web }),
    ...(peReport && {
      desktopPe: {
        ok: true, source: peReport.source, format: peReport.format, arch: peReport.architecture, subsystem: peReport.subsystem,
        frameworks: peReport.frameworkHints, importDllCount: peReport.importedDlls.length,
      },
    }),
    ...(asarReport && {
      asar: {
        ok: true, asarPath: asarReport.asarPath, parsedJsModules: asarReport.parsedJsModules, ipcHandlers: asarReport.discoveredIpcChannels,
      },
    }),
  };
}
