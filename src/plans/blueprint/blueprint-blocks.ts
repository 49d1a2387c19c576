import { findFileMentions, type FileMention } from "./file-paths.ts";
import { linesOf, readPlanLines } from "./plan-lines.ts";

export interface BlueprintFileRef {
  relPath: string;
  action: FileMention["action"];
  /** "Overview" before the first heading. */
  sectionHeading: string;
  /** Those of its block. */
  routes: readonly string[];
}

export interface BlueprintBlock {
  headingLine: string;
  headingTitle: string;
  level: number;
  rawLines: string[];
  /** Paths of the app that the block names, in the order of their first mention. */
  routes: string[];
  files: BlueprintFileRef[];
  /** Which steps of the whole plan stand in it. */
  stepIndices: number[];
  /** What all parts of the app rest on. */
  isSpineShared: boolean;
  hasHumanLock: boolean;
}

interface BlueprintBlocks {
  preambleLines: string[];
  preambleStepIndices: number[];
  blocks: BlueprintBlock[];
}

/** Cuts a plan at its headings of the second and third level. */
export function parseBlueprintBlocks(markdown = ""): BlueprintBlocks {
  const preamble = { rawLines: [] as string[], stepIndices: [] as number[] };
  const parts: (typeof preamble & Pick<BlueprintBlock, "headingLine" | "headingTitle" | "level">)[] = [];
  let stepCount = 0;
  for (const read of readPlanLines(linesOf(markdown))) {
    if (read.kind === "heading" && (read.level === 2 || read.level === 3)) {
      parts.push({ headingLine: read.line, headingTitle: read.text, level: read.level, rawLines: [], stepIndices: [] });
      continue;
    }
    const part = parts.at(-1) ?? preamble;
    part.rawLines.push(read.line);
    if (read.kind === "step") part.stepIndices.push(stepCount++);
  }
  return { preambleLines: preamble.rawLines, preambleStepIndices: preamble.stepIndices, blocks: parts.map(finishBlock) };
}

const spineTitle = /spine|schema\.prisma|ledgerengine|shared core|phase 1(?!\d)/i;
const spineFile = /prisma\/schema\.prisma|ledgerengine|^src\/types\//i;
const humanLock = /human-approval-lock|human_approval|tier-2 gate/i;

function finishBlock(part: Omit<BlueprintBlock, "routes" | "files" | "isSpineShared" | "hasHumanLock">): BlueprintBlock {
  const lines = [part.headingLine, ...part.rawLines];
  const prose = withoutCode(lines);
  const routes = [...new Set(prose.flatMap(findRoutes))];
  const files = mergeFiles(fileRefsIn(prose, part.headingTitle, routes));
  return {
    ...part,
    routes,
    files,
    isSpineShared: spineTitle.test(part.headingTitle) || files.some(({ relPath }) => spineFile.test(relPath)),
    hasHumanLock: lines.some((line) => humanLock.test(line)),
  };
}

/** Code names files that it loads, and addresses that aren't the app's. */
function withoutCode(lines: readonly string[]): string[] {
  return readPlanLines(lines).flatMap(({ kind, line }) => (kind === "code" ? [] : line));
}

/** From a slash to the end of its word or to its query; not in an address, a path or a tag, nor in "900 €/month". */
const routeWord = /(?<![\p{L}\p{N}\p{Sc}%_/:.<>)\]}*~-]|[\p{N}\p{Sc}%] )\/[\p{L}[][^\s`'"|,;)<>?#]*/giu;
const route = /^(?:\/(?:[\p{L}\p{M}\w-]+|\[+[\w.-]+\]+))+$/u;
const folderOfMachine = /^\/(?:home|users|usr|etc|var|tmp|opt|mnt)(?:\/|$)/i;

function findRoutes(line: string): string[] {
  return [...line.matchAll(routeWord)]
    .map(([word]) => word.replace(/[/.:!*]+$/, "").replace(/\/(?::(\w+)|\{(\w+)\})/g, (_, colon, braced) => `/[${colon ?? braced}]`))
    .filter((word) => route.test(word) && !folderOfMachine.test(word));
}

function fileRefsIn(lines: readonly string[], sectionHeading: string, routes: readonly string[]): BlueprintFileRef[] {
  return lines.flatMap(findFileMentions).map(({ path, action }) => ({ relPath: path, action, sectionHeading, routes }));
}

/** Each path once, where it stood first. What happens to a file says more than its mere name. */
export function mergeFiles(files: readonly BlueprintFileRef[]): BlueprintFileRef[] {
  const merged = new Map<string, BlueprintFileRef>();
  for (const file of files) {
    const known = merged.get(file.relPath);
    if (!known || (known.action === "REF" && file.action !== "REF")) merged.set(file.relPath, file);
  }
  return [...merged.values()];
}

export function collectBlueprintFileRefs(markdown = ""): BlueprintFileRef[] {
  const { preambleLines, blocks } = parseBlueprintBlocks(markdown);
  const preamble = new Map(fileRefsIn(withoutCode(preambleLines), "Overview", []).map((file) => [file.relPath, file]));
  return mergeFiles([...preamble.values(), ...blocks.flatMap(({ files }) => files)]);
}
