/*
 * Splits a plan into lanes that can be offered for choice, and cuts its text, steps and files down
 * to the chosen one. The two halves share no state: each parses the markdown anew, and only the
 * lane's key passes between them. The prefixes written into the keys must therefore stay the ones
 * that the filter reads back. Route paths can also be turned into labels for people.
 */
import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { collectBlueprintFileRefs, mergeFiles, parseBlueprintBlocks, type BlueprintBlock, type BlueprintFileRef } from "./blueprint-blocks.ts";

/** A part of the app, to which a plan can be narrowed down. */
export interface BlueprintLane {
  /**
   * "spine:SPINE_SHARED", "route:" with the path, or "heading:" with the full title, its number
   * included.
   */
  key: string;
  label: string;
  kind: "spine" | "route" | "heading";
  fileCount: number;
  stepCount: number;
  hasHumanLock: boolean;
}

const spineKey = "spine:SPINE_SHARED";
const mostHeadingLanes = 10;

export function buildBlueprintLanes(markdown = ""): BlueprintLane[] {
  const { blocks } = parseBlueprintBlocks(markdown);
  const spine = laneOf(spineKey, "SPINE_SHARED (Core)", "spine", blocks.filter(({ isSpineShared }) => isSpineShared));
  const routes = [...new Set(blocks.flatMap((block) => block.routes))].sort((one, other) => one.localeCompare(other));
  // The title is the key, and the filter takes the first block that bears it, so a repeated title
  // gets no second lane.
  const headings = blocks.filter((block) => block.level === 2 && blocks.find(({ headingTitle }) => headingTitle === block.headingTitle) === block);
  return [
    ...(spine.fileCount + spine.stepCount > 0 ? [spine] : []),
    ...routes.map((path) => laneOf(`route:${path}`, path, "route", blocks.filter((block) => block.routes.includes(path)))),
    ...(routes.length >= 2 ? [] : headings.slice(0, mostHeadingLanes)).map((block) => {
      const title = block.headingTitle;
      // "2.1 — Pay out" becomes "Pay out". "3 May" stays whole, because a dot or dash must follow
      // the number.
      const label = firstCharacters(title.replace(/^\d+(?:\.\d+)*\s*[—–.-]\s+/, ""), 34);
      // The counts cover the heading's own block, without the level-3 blocks under it.
      return laneOf(`heading:${title}`, label, "heading", [block]);
    }),
  ];
}

function laneOf(key: string, label: string, kind: BlueprintLane["kind"], blocks: readonly BlueprintBlock[]): BlueprintLane {
  // A file named in two blocks counts once. Steps need no such care, since a step stands in one
  // block.
  return {
    key,
    label,
    kind,
    fileCount: new Set(blocks.flatMap(({ files }) => files.map(({ relPath }) => relPath))).size,
    stepCount: blocks.flatMap(({ stepIndices }) => stepIndices).length,
    hasHumanLock: blocks.some(({ hasHumanLock }) => hasHumanLock),
  };
}

interface LaneFilterResult {
  markdown: string;
  /** In the order in which the steps stand in `markdown`. */
  checklist: PlanChecklistItem[];
  matchedFiles: BlueprintFileRef[];
  /** 0 for the whole plan. */
  matchedHeadingCount: number;
}

/** The part of a plan that a lane stands for; the whole plan when there is none. */
export function filterBlueprintToLane(markdown = "", checklist: readonly PlanChecklistItem[] = [], laneKey = "all"): LaneFilterResult {
  const { preambleLines, blocks } = parseBlueprintBlocks(markdown);
  const picked = blocksOfLane(blocks, laneKey);
  // "all", an unknown key and a lane that has since gone from the plan all end here.
  if (picked.length === 0) {
    return { markdown, checklist: [...checklist], matchedFiles: collectBlueprintFileRefs(markdown), matchedHeadingCount: 0 };
  }
  const title = preambleLines.find((line) => line.trim().startsWith("# "));
  const text = picked.flatMap(({ headingLine, rawLines }) => [headingLine, ...rawLines, ""]);
  // `stepIndices` count through the whole plan, so `checklist` must be the unfiltered one. An
  // index past its end is skipped.
  return {
    markdown: [...(title === undefined ? [] : [title, ""]), ...text].join("\n").trimEnd(),
    checklist: picked.flatMap(({ stepIndices }) => stepIndices.flatMap((index) => checklist[index] ?? [])),
    matchedFiles: mergeFiles(picked.flatMap(({ files }) => files)),
    matchedHeadingCount: picked.length,
  };
}

function blocksOfLane(blocks: readonly BlueprintBlock[], laneKey: string): readonly BlueprintBlock[] {
  if (laneKey === spineKey) return blocks.filter(({ isSpineShared }) => isSpineShared);
  const [, kind, name = ""] = /^(route|heading):(.*)$/.exec(laneKey) ?? [];
  if (kind === "route") {
    // "/crm/orders/[id]" gives "orders", so a block headed "Orders" belongs to the lane even if
    // its text doesn't name the route.
    const lastFolder = name.split("/").findLast((folder) => folder && !folder.startsWith("["))?.toLowerCase();
    return blocks.filter(({ routes, headingTitle }) => {
      return routes.includes(name) || (lastFolder && headingTitle.toLowerCase().includes(lastFolder));
    });
  }
  const start = blocks.findIndex(({ headingTitle }) => kind === "heading" && headingTitle === name);
  const level = blocks[start]?.level ?? 0;
  // The lane ends before the next heading of the same or a higher level. With levels 2, 3, 2 and
  // start 0, end is 2 and two blocks are taken.
  const end = blocks.findIndex((block, index) => index > start && block.level <= level);
  return start === -1 ? [] : blocks.slice(start, end === -1 ? undefined : end);
}

const acronyms = { Crm: "CRM", Ppe: "PPE", Traq: "TRAQ", Eddm: "EDDM", B2b: "B2B", Ai: "AI", Hq: "HQ", Api: "API", Ipc: "IPC" };

/** "/crm/b2b-leads/[id]" as people read it: "CRM • B2B Leads". */
export function routeDisplayLabel(path: string): string {
  return path
    .split("/")
    .filter((folder) => folder && !folder.startsWith("["))
    .map((folder) => {
      // Capitals come first, because the acronyms are looked up in that form: "b2b-leads" turns
      // into "B2b Leads", then "B2B Leads".
      const words = folder.replace(/[-_]/g, " ").replace(/(?<!\w)\w/g, (letter) => letter.toUpperCase());
      return Object.entries(acronyms).reduce((label, [word, acronym]) => label.replace(new RegExp(`\\b${word}\\b`), acronym), words);
    })
    .join(" • ");
}
