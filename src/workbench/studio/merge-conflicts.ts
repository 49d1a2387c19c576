/**
 * Finds the conflict blocks that git's markers leave in a text, and rewrites the text with one of
 * them settled. Resolving parses the text afresh and picks the block by its position, so once a
 * block is settled, those after it move down by one index. Both steps split the text in the same
 * way, which keeps the marker lines valid as slice bounds.
 */
export interface MergeConflictBlock {
  index: number;
  /** The lines of the three markers, from 1. */
  startLine: number;
  separatorLine: number;
  endLine: number;
  currentLabel: string;
  incomingLabel: string;
  currentText: string;
  incomingText: string;
}

/** The places that git could not merge by itself. */
export function parseMergeConflictBlocks(text: string): MergeConflictBlock[] {
  const lines = linesOf(text);
  const blocks: MergeConflictBlock[] = [];
  for (let start = 0; start < lines.length; start += 1) {
    const opening = /^<{7}\s*(.*)$/.exec(lines[start] ?? "");
    // Looks only below the opening marker. A block without its separator or its end is skipped,
    // and its lines stay ordinary text.
    const separator = opening ? lines.findIndex((line, at) => at > start && /^={7}\s*$/.test(line)) : -1;
    const end = separator < 0 ? -1 : lines.findIndex((line, at) => at > separator && line.startsWith(">>>>>>>"));
    if (!opening || end < 0) continue;
    blocks.push({
      index: blocks.length,
      startLine: start + 1,
      separatorLine: separator + 1,
      endLine: end + 1,
      currentLabel: opening[1] || "HEAD",
      incomingLabel: lines[end]?.slice(7).trim() || "incoming",
      currentText: withoutOriginal(lines.slice(start + 1, separator)).join("\n"),
      incomingText: lines.slice(separator + 1, end).join("\n"),
    });
    // Goes on below the closing marker, so that blocks never overlap.
    start = end;
  }
  return blocks;
}

export type ConflictChoice = "current" | "incoming" | "both";

/** The text with that block resolved; as it was, when there is none. */
export function resolveMergeConflictBlock(text: string, index: number, choice: ConflictChoice): string {
  const block = parseMergeConflictBlocks(text)[index];
  if (!block) return text;
  const lines = linesOf(text);
  const { startLine, separatorLine, endLine } = block;
  const kept = [
    ...lines.slice(0, startLine - 1),
    ...(choice === "incoming" ? [] : withoutOriginal(lines.slice(startLine, separatorLine - 1))),
    ...(choice === "current" ? [] : lines.slice(separatorLine, endLine - 1)),
    ...lines.slice(endLine),
  ];
  return kept.join(text.includes("\r\n") ? "\r\n" : "\n");
}

/** Some let git show as well what stood there before both changes. */
function withoutOriginal(current: readonly string[]): readonly string[] {
  const start = current.findIndex((line) => line.startsWith("|||||||"));
  return start < 0 ? current : current.slice(0, start);
}

function linesOf(text: string): string[] {
  return text.replaceAll("\r\n", "\n").split("\n");
}
