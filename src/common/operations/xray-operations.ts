// Not built yet.
import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

export const xrayModeSchema = z.literal(["clean_room_spec", "ui_clone_extend"]);
export type XRayMode = z.infer<typeof xrayModeSchema>;

/** What was found in the web page or program that was inspected last. */
export interface XRayReport {
  web?: { cleanRoomSpecMarkdown?: string };
  desktopPe?: {
    ok: boolean;
    source: string;
    format: string;
    arch: string;
    subsystem: string;
    frameworks: string[];
    importDllCount: number;
  };
  asar?: { ok: boolean; asarPath: string; parsedJsModules: number; ipcHandlers: string[] };
}

interface WebInspection {
  mode: XRayMode;
  designTokens?: { colors?: unknown[] };
  erd?: { entities?: unknown[] };
  discoveredRoutes?: unknown[];
}

/** Of the server with the tools for static analysis. */
export interface AnalysisServerStatus {
  connected: boolean;
  pid?: number;
  safeStaticTools?: number;
  systemNodePath?: string;
  ownerAuthorized?: boolean;
  xrayMode?: XRayMode;
}

export interface XRayOperations {
  xrayInspectWeb(request: { captureWindowMs: number }): Promise<Outcome<WebInspection>>;
  xrayGetLatestReport(): Promise<XRayReport>;
  mcpGetStatus(request: { server: "vesk" }): Promise<Outcome<AnalysisServerStatus>>;
  /** Holds for every inspection from now on. */
  xraySetMode(request: { mode: XRayMode }): Promise<unknown>;
}

export const xrayArguments: ArgumentSchemas<XRayOperations> = {
  xrayInspectWeb: z.tuple([z.object({ captureWindowMs: z.number().positive() })]),
  xrayGetLatestReport: z.tuple([]),
  mcpGetStatus: z.tuple([z.object({ server: z.literal("vesk") })]),
  xraySetMode: z.tuple([z.object({ mode: xrayModeSchema })]),
};
