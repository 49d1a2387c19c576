import { memo, useState } from "react";
import { classes } from "../../kit/classes.ts";
import { BlockView } from "./BlockView.tsx";
import type { MarkdownBlock } from "./markdown-blocks.ts";

const groupSize = 32;
/** Of a block that was never on screen; what was there keeps the height it had. */
const guessedHeightPx = 40;

/**
 * Cuts a text into parts that are laid out and painted on their own, and only near the view: what is
 * finished costs nothing while a long reply grows.
 */
export function groupBlocks(blocks: readonly MarkdownBlock[]): MarkdownBlock[][] {
  return Array.from({ length: Math.ceil(blocks.length / groupSize) }, (_, index) =>
    blocks.slice(index * groupSize, (index + 1) * groupSize),
  );
}

interface BlockGroupProps {
  blocks: readonly MarkdownBlock[];
  /** Until then, it only keeps its place. */
  isDrawn: boolean;
  /** More is being written to it: a guess at its height would make the text jump. */
  isGrowing: boolean;
}

export const BlockGroup = memo(function BlockGroup({ blocks, isDrawn, isGrowing }: BlockGroupProps) {
  const [style] = useState({ containIntrinsicHeight: `auto ${blocks.length * guessedHeightPx}px` });
  return (
    <div className={classes("flex flex-col gap-3", !isGrowing && "skip-out-of-view")} style={style}>
      {/* Blocks are known by their place: a reply grows at its end. */}
      {isDrawn && blocks.map((block, index) => <BlockView key={index} block={block} />)}
    </div>
  );
}, isSameGroup);

function isSameGroup(previous: BlockGroupProps, next: BlockGroupProps): boolean {
  return (
    previous.isDrawn === next.isDrawn &&
    previous.isGrowing === next.isGrowing &&
    previous.blocks.length === next.blocks.length &&
    previous.blocks.every((block, index) => block === next.blocks[index])
  );
}
