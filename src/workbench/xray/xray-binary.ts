/*
 * Finds an installed program, reads its headers and app archive through the shell, and answers
 * with a digest for the model. The query becomes a path, the path one or two reports, and the
 * reports one ProgramFacts, from which the stack, the lists and the features are drawn. The same
 * facts are kept as the chat's target before the answer is put together. The abort signal is
 * checked after the waits, so a step stopped by then neither announces nor keeps anything.
 */
import type { AppArchiveReport, ProgramReport } from "#common/operations/xray-operations.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import { announceXRayReport, keepXRayTarget } from "./inspected-target.ts";
import { asOutsideDigest, type XRayContext } from "./xray-context.ts";
import type { XRayFeature } from "./xray-proposal.ts";

interface FoundProgram {
  targetPath: string;
  companionAsarPath?: string;
}

/** What an installed program is built with, read from its headers and its app archive. */
export async function inspectDesktopBinaryTarget(action: AgentAction, context: XRayContext): Promise<string> {
  const { signal, task } = context;
  const shell = context.getShellBridge();
  const inspect = shell?.xrayInspectDesktopBinary;
  if (!inspect) return "❌ Desktop Binary X-Ray Inspector requires the desktop runtime.";
  const query = actionText(action, "filePath", "target", "query").trim();
  const found = await findProgram(shell, query);
  signal.throwIfAborted();
  if ("problem" in found) return found.problem;

  const { targetPath, companionAsarPath = "" } = found;
  // A rejection becomes an answer with ok false, so the archive beside the program can still be
  // tried.
  const inspected = await inspect({ targetPath }).catch(asFailure);
  // The archive report that came with the inspection goes first; the companion file is read when
  // there is none, even after a failed inspection.
  const archive = inspected.ok && inspected.asarReport ? inspected.asarReport : await inspectArchive(shell, companionAsarPath);
  signal.throwIfAborted();
  announceXRayReport("binary", task.sessionId);
  // An archive alone is enough to go on: the stack then reads "Electron app.asar (x64)".
  if (!inspected.ok && !archive) {
    return `⚠️ X-Ray Binary Inspection failed for "${escapeOutsideText(targetPath)}": ${escapeOutsideText(inspected.error) || "Unsupported binary format"}`;
  }

  const facts = factsOf(inspected.ok ? inspected.peReport : undefined, archive);
  const { stack } = facts;
  const asarPath = archive?.asarPath ?? "";
  // The label is the last part of the path that isn't empty, split at both kinds of slash:
  // "C:\Apps\tea.exe" gives "tea.exe". What keepXRayTarget returns closes the digest.
  const goingOn = keepXRayTarget({
    sessionId: task.sessionId, targetKind: "desktop_binary", targetLabel: targetPath.split(/[\\/]/).findLast(Boolean) ?? targetPath,
    targetUrlOrPath: targetPath, detectedFrameworkOrStack: stack,
    findingsSummary: [
      `Binary Path: ${targetPath}`,
      asarPath && `Companion ASAR: ${asarPath}`,
      `Architecture / Stack: ${stack}`,
      ...describeLists(facts, ["Native DLL Imports", "ASAR Dependencies"]),
    ].filter(Boolean).join("\n"),
    features: featuresOf(facts), capturedAt: Date.now(),
  }, task.project);
  const lines = [
    `• Resolved Binary: ${targetPath}`,
    asarPath && `• Virtual ASAR Inspected: ${asarPath} (0 raw disk extraction)`,
    `• Architecture & Stack: ${stack}`,
    ...describeLists(facts, ["Imported Native Libraries", "ASAR Package Dependencies"]).map((line) => `• ${line}`),
  ];
  return [
    "=== 🔬 X-RAY DESKTOP BINARY DIGEST ===",
    asOutsideDigest(lines, `program ${targetPath}`, context),
    "• Synced full static binary report to the right-side 🔬 X-Ray panel.",
    goingOn,
  ].join("\n");
}

/**
 * Without a resolver the query itself is taken as the path, and no archive is known beside it.
 */
async function findProgram({ xrayResolveDesktopTarget: resolve }: ShellBridge, query: string): Promise<FoundProgram | { problem: string }> {
  if (!resolve) return { targetPath: query };
  const found = await resolve({ query }).catch((error: unknown) => ({ ...asFailure(error), durationMs: 0 }));
  if (found.ok) return { ...found, targetPath: found.resolvedPath };
  const message = found.error || `Could not locate "${query}".`;
  return { problem: `⚠️ Desktop Target Resolver (${found.durationMs}ms): ${escapeOutsideText(message)}` };
}

/**
 * No path, no such call in the shell, a rejection and a report that isn't ok all end as undefined,
 * so the caller has one case to handle.
 */
async function inspectArchive({ xrayInspectAsar: inspect }: ShellBridge, asarPath: string): Promise<AppArchiveReport | undefined> {
  const report = asarPath ? await inspect?.({ asarPath }).catch(() => undefined) : undefined;
  return report?.ok ? report : undefined;
}

interface ProgramFacts {
  architecture: string;
  subsystem: string;
  frameworks: readonly string[];
  stack: string;
  imports: readonly string[];
  packages: readonly string[];
  channels: readonly string[];
}

/**
 * Either report may be missing. An empty architecture or subsystem falls back like a missing one,
 * so with neither report the stack is "Native Desktop (x64)".
 */
function factsOf(program: ProgramReport | undefined, archive: AppArchiveReport | undefined): ProgramFacts {
  const architecture = program?.architecture || "x64";
  const subsystem = program?.subsystem || (archive ? "Electron Desktop App" : "Native Desktop");
  const frameworks = [...(program?.frameworkHints ?? []), ...(archive ? ["Electron app.asar"] : [])];
  return {
    architecture, subsystem, frameworks,
    stack: `${frameworks.join(", ") || subsystem} (${architecture})`,
    imports: program?.importedDlls ?? [],
    packages: Object.keys(archive?.packageJson.dependencies ?? {}),
    channels: archive?.discoveredIpcChannels ?? [],
  };
}

/**
 * The two titles stand in the order imports, packages, for the caller words them differently in
 * the findings and in the digest. Empty lists are dropped, and at most eight names are given,
 * without a mark for the rest.
 */
function describeLists({ imports, packages, channels }: ProgramFacts, [ofImports, ofPackages]: [string, string]): string[] {
  const lists = [[ofImports, imports], [ofPackages, packages], ["Discovered IPC Channels", channels]] as const;
  return lists.filter(([, names]) => names.length > 0).map(([title, names]) => `${title}: ${names.slice(0, 8).join(", ")}`);
}

function featuresOf({ architecture, subsystem, frameworks, imports, packages, channels }: ProgramFacts): XRayFeature[] {
  const features: XRayFeature[] = [{
    id: "feat_desktop_shell", label: `Desktop Shell & Window Architecture (${architecture} / ${subsystem})`, category: "architecture",
    description: `Stack: ${frameworks.join(", ") || subsystem}`, selectedByDefault: true,
  }];
  if (channels.length > 0) {
    features.push({
      id: "feat_ipc_bridge", label: `IPC Command Surface (${channels.length} channels)`, category: "api_ipc",
      description: `Channels: ${channels.slice(0, 6).join(", ")}`, selectedByDefault: true,
    });
  }
  if (packages.length > 0 || imports.length > 0) {
    // Packages go before libraries: imports are named here only when the archive lists no
    // dependencies.
    const modules = packages.length > 0 ? `Key packages: ${packages.slice(0, 6).join(", ")}` : `Native libraries: ${imports.slice(0, 6).join(", ")}`;
    features.push({
      id: "feat_core_modules", label: "Core Functional Modules & Native Integrations", category: "routes_flows", description: modules, selectedByDefault: true,
    });
  }
  return features;
}
