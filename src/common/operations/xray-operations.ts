import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

export const xrayModeSchema = z.literal(["clean_room_spec", "ui_clone_extend"]);
export type XRayMode = z.infer<typeof xrayModeSchema>;

const webInspectionSchema = z.object({
  captureWindowMs: z.number().min(0).max(10_000),
  /** May be stricter than the mode in force, not laxer. */
  modeOverride: xrayModeSchema.optional(),
  /** Else the page that was shown last. */
  webContentsId: z.number().optional(),
});
const telemetrySchema = z.object({
  maxAxNodes: z.number().int().min(1).max(500), captureWindowMs: z.number().min(0).max(10_000), webContentsId: z.number().optional(),
});
const server = z.literal("vesk");
const toolSearchSchema = z.object({ server, query: z.string(), limit: z.number().int().min(1).max(8), modeOverride: xrayModeSchema.optional() });
const toolCallSchema = z.object({
  server, toolName: z.string(), toolArgs: z.record(z.string(), z.unknown()), modeOverride: xrayModeSchema.optional(),
});

/** A request of the page to its own back end: fields and their types, never values. */
export interface ApiExchange {
  method: string;
  /** Numbers and ids stand as ":id". */
  pathPattern: string;
  statusCode: number;
  /** Field → type, such as "lines[].price" → "number". Missing where there are none, or where the browser has forgotten them. */
  requestFields?: Record<string, string>;
  responseFields?: Record<string, string>;
}

export interface WebInspection {
  mode: XRayMode;
  pageUrl: string;
  pageTitle: string;
  /** The most frequent first. */
  designTokens: { colors: string[]; fonts: string[]; fontSizes: string[]; radii: string[]; shadows: string[]; spacings: string[] };
  /** Tables of the page's databases, and things that its back end answers with. */
  erd: { entities: { name: string; fields: Record<string, string> }[] };
  discoveredRoutes: string[];
  apiExchanges: ApiExchange[];
  /** Names of libraries that the page shows. */
  frameworks: string[];
  /** From which the like can be built without the original. */
  cleanRoomSpecMarkdown: string;
}

/** A program for Windows or Linux, read from its headers. */
export interface ProgramReport {
  ok: boolean;
  source: string;
  /** "PE32+", "ELF64" and so on. */
  format: string;
  architecture: string;
  subsystem: string;
  importedDlls: string[];
  frameworkHints: string[];
}

/** An app archive, read from its list of files and its modules' texts. */
export interface AppArchiveReport {
  ok: boolean;
  asarPath: string;
  packageJson: { name?: string; version?: string; dependencies?: Record<string, string> };
  discoveredIpcChannels: string[];
  parsedJsModules: number;
}

interface ProgramInspection {
  targetPath: string;
  peReport?: ProgramReport;
  asarReport?: AppArchiveReport;
}

/** What was found in the web page and the program that were inspected last. */
export interface XRayReport {
  web?: WebInspection;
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

/** What of a page tells the way through it. */
export interface LearningTelemetry {
  pageUrl: string;
  pageTitle: string;
  axAnchors: { ariaName: string; ariaRole: string; tagName: string; testIdSelector?: string; stableCssSelector?: string }[];
  network2xxPatterns: { method: string; pathPattern: string; statusCode: number }[];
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

export interface AnalysisToolMatch {
  name: string;
  requiredArgs: string[];
  description: string;
}

export interface XRayOperations {
  xrayInspectWeb(request: z.infer<typeof webInspectionSchema>): Promise<Outcome<WebInspection>>;
  xrayCaptureSiteLearningTelemetry(request: z.infer<typeof telemetrySchema>): Promise<Outcome<LearningTelemetry>>;
  /** Finds a program by its path or name. */
  xrayResolveDesktopTarget(request: { query: string }): Promise<
    | { ok: true; resolvedPath: string; companionAsarPath?: string; durationMs: number }
    | { ok: false; error: string; durationMs: number }
  >;
  xrayInspectDesktopBinary(request: { targetPath: string }): Promise<Outcome<ProgramInspection>>;
  xrayInspectAsar(request: { asarPath: string }): Promise<Outcome<AppArchiveReport>>;
  xrayGetLatestReport(): Promise<XRayReport>;
  mcpGetStatus(request: { server: "vesk" }): Promise<Outcome<AnalysisServerStatus>>;
  mcpSearchTools(request: z.infer<typeof toolSearchSchema>): Promise<
    Outcome<{ matches: AnalysisToolMatch[]; totalSafeTools: number; blockedDynamicCount: number; serverInfo: { version: string } }>
  >;
  mcpCallTool(request: z.infer<typeof toolCallSchema>): Promise<Outcome<{ outputText: string; durationMs: number }>>;
  /** Holds for every inspection from now on. */
  xraySetMode(request: { mode: XRayMode }): Promise<unknown>;
}

export const xrayArguments: ArgumentSchemas<XRayOperations> = {
  xrayInspectWeb: z.tuple([webInspectionSchema]),
  xrayCaptureSiteLearningTelemetry: z.tuple([telemetrySchema]),
  xrayResolveDesktopTarget: z.tuple([z.object({ query: z.string().min(1) })]),
  xrayInspectDesktopBinary: z.tuple([z.object({ targetPath: z.string().min(1) })]),
  xrayInspectAsar: z.tuple([z.object({ asarPath: z.string().min(1) })]),
  xrayGetLatestReport: z.tuple([]),
  mcpGetStatus: z.tuple([z.object({ server })]),
  mcpSearchTools: z.tuple([toolSearchSchema]),
  mcpCallTool: z.tuple([toolCallSchema]),
  xraySetMode: z.tuple([z.object({ mode: xrayModeSchema })]),
};
