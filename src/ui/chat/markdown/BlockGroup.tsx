import { memo, useState } from "react";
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
}

export const BlockGroup = memo(
  function BlockGroup({ blocks, isDrawn }: BlockGroupProps) {
    const [style] = useState({ containIntrinsicHeight: `auto ${blocks.length * guessedHeightPx}px` });
    return (
      <div className="skip-out-of-view flex flex-col gap-3" style={style}>
        {/* Blocks are known by their place: a reply grows at its end. */}
        {isDrawn && blocks.map((block, index) => <BlockView key={index} block={block} />)}
      </div>
    );
  },
  (previous, next) =>
    previous.isDrawn === next.isDrawn &&
    previous.blocks.length === next.blocks.length && previous.blocks.every((block, index) => block === next.blocks[index]),
);
