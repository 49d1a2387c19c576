/*
 * Turns up to three findings of an inspection, a web specification, a program and an .asar
 * archive, into paragraphs for the model, each kept within bounds where it could grow long.
 */
import type { XRayReport } from "#common/operations/xray-operations.ts";
import { firstCharacters } from "#common/text/first-characters.ts";

const longestSpecification = 4500;
const mostHandlers = 25;

/** The last inspection, for the model; "" for none. */
export function describeXRayReport({ web, desktopPe: program, asar }: XRayReport = {}): string {
  // What is missing or not ok leaves undefined, false or "" here, which the filter drops: an empty
  // report ends as "". Of 30 handlers the first 25 are named, without a sign of the cut.
  const parts = [
    web?.cleanRoomSpecMarkdown && firstCharacters(web.cleanRoomSpecMarkdown, longestSpecification),
    program?.ok &&
      `[PE Binary Inspection]: ${program.source} • ${program.format} (${program.arch}) • Subsystem=${program.subsystem}`
      + ` • Frameworks=${program.frameworks.join(", ")} • Import DLLs=${program.importDllCount}`,
    asar?.ok &&
      `[.asar Virtual Graph]: ${asar.asarPath} • ${asar.parsedJsModules} JS modules`
      + ` • IPC Handlers=[${asar.ipcHandlers.slice(0, mostHandlers).join(", ")}]`,
  ].filter(Boolean);
  return parts.join("\n\n");
}
