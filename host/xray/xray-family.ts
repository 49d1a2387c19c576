import { realpath } from "node:fs/promises";
import { guardMcpTool } from "#common/guards/scope/clean-room-guards.ts";
import type { WebInspection, XRayMode, XRayOperations } from "#common/operations/xray-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { typedPath } from "../programs/typed-path.ts";
import type { AnalysisServer } from "./analysis/analysis-server.ts";
import { findTools } from "./analysis/find-tools.ts";
import { reportAppArchive, reportProgram, reportTool } from "./analysis/program-report.ts";
import { reportOf, type Inspected } from "./latest-report.ts";
import { inspectPage } from "./pages/inspect-page.ts";
import type { InspectedView } from "./pages/inspected-view.ts";
import { readTelemetry } from "./pages/read-telemetry.ts";
import { findInstalledProgram } from "./programs/find-installed-program.ts";

export interface InspectedViews {
  readonly isAvailable: boolean;
  find(webContentsId: number): InspectedView | undefined;
  lastShown(): InspectedView | undefined;
}

type PageOperation = "xrayInspectWeb" | "xrayCaptureSiteLearningTelemetry";

/** Looks into other software. Nothing of it is run, changed or kept. */
export function xrayFamily(views: InspectedViews, server: AnalysisServer): OperationFamily {
  let modeInForce: XRayMode = "clean_room_spec";
  /** In whichever window: one that was loaded anew goes on with it. */
  const latest: Inspected = {};

  /** Whoever asks may be stricter than the owner, not laxer. */
  const modeFor = (wanted: XRayMode | undefined) => (wanted === "clean_room_spec" ? wanted : modeInForce);
  const viewOf = (webContentsId: number | undefined) => {
    const view = webContentsId === undefined ? views.lastShown() : views.find(webContentsId);
    if (!view) throw new Error(webContentsId === undefined ? "No page is open in the docked browser." : "This page is no longer open.");
    return view;
  };

  /** The chat's command and the panel that it opens ask for the same at once. */
  const atWork = new Map<string, Promise<WebInspection>>();
  const inspect = (view: InspectedView, captureWindowMs: number, mode: XRayMode) => {
    const key = `${view.id} ${mode}`;
    const inspection = atWork.get(key) ?? inspectPage(view, captureWindowMs, mode).finally(() => atWork.delete(key));
    atWork.set(key, inspection);
    return inspection;
  };

  const ofPages = (note: (news: Inspected) => void): Pick<XRayOperations, PageOperation> => ({
    xrayInspectWeb: ({ webContentsId, captureWindowMs, modeOverride }) => outcomeOf(async () => {
      const web = await inspect(viewOf(webContentsId), captureWindowMs, modeFor(modeOverride));
      note({ web });
      return web;
    }),
    xrayCaptureSiteLearningTelemetry: ({ webContentsId, maxAxNodes, captureWindowMs }) => outcomeOf(() => {
      return readTelemetry(viewOf(webContentsId), maxAxNodes, captureWindowMs);
    }),
  });

  const ofPrograms = (note: (news: Inspected) => void): Omit<XRayOperations, PageOperation | "xrayGetLatestReport"> => ({
    async xrayResolveDesktopTarget({ query }) {
      const start = performance.now();
      const durationMs = () => Math.round(performance.now() - start);
      try {
        return { ok: true, ...await findInstalledProgram(query), durationMs: durationMs() };
      } catch (error) {
        return { ok: false, error: reasonOf(error), durationMs: durationMs() };
      }
    },
    xrayInspectDesktopBinary: ({ targetPath }) => outcomeOf(async () => {
      const program = await reportProgram(server, targetPath);
      note({ program });
      return { targetPath, ...program };
    }),
    xrayInspectAsar: ({ asarPath }) => outcomeOf(async () => {
      const asarReport = await reportAppArchive(server, asarPath);
      note({ program: { asarReport } });
      return asarReport;
    }),
    xraySetMode: async ({ mode }) => void (modeInForce = mode),

    mcpGetStatus: async () => {
      const { running } = server;
      return {
        ok: true, connected: running !== null, systemNodePath: process.execPath, xrayMode: modeInForce,
        // Nobody else gets to the host's operations.
        ownerAuthorized: true,
        ...(running && { pid: running.pid ?? 0, safeStaticTools: running.tools.length }),
      };
    },
    mcpSearchTools: ({ query, limit, modeOverride }) => outcomeOf(async () => {
      const { tools, version } = await server.describe();
      const safe = tools.filter(({ name }) => guardMcpTool(name, {}, modeFor(modeOverride)).decision === "allow");
      return {
        matches: findTools(safe, query).slice(0, limit), totalSafeTools: safe.length,
        blockedDynamicCount: tools.length - safe.length, serverInfo: { version },
      };
    }),
    mcpCallTool: ({ toolName, toolArgs, modeOverride }) => outcomeOf(async () => {
      const start = performance.now();
      if (toolName.trim() === reportTool) throw new Error(`Tool ${reportTool} not found`);
      const path = typeof toolArgs["path"] === "string" ? typedPath(toolArgs["path"]) : "";
      const named = { ...toolArgs, ...(path && { path }) };
      // A link may have a harmless name.
      const realPath = path && await realpath(path).catch(() => path);
      for (const names of [named, { path: realPath }]) {
        const decision = guardMcpTool(toolName, names, modeFor(modeOverride));
        if (decision.decision !== "allow") throw new Error(decision.reason);
      }
      return { outputText: await server.callTool(toolName.trim(), named), durationMs: Math.round(performance.now() - start) };
    }),
  });

  return () => {
    const own: Inspected = {};
    const note = (news: Inspected) => {
      Object.assign(own, news);
      Object.assign(latest, news);
    };
    return {
      ...ofPrograms(note), ...(views.isAvailable && ofPages(note)),
      xrayGetLatestReport: async () => reportOf({ ...latest, ...own }),
    };
  };
}
