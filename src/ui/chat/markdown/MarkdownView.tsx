import { useDeferredValue, useMemo, useState } from "react";
import type { AppSettings } from "#settings/app-settings.ts";
import { BlockGroup, groupBlocks } from "./BlockGroup.tsx";
import { GrowingMarkdown } from "./markdown-blocks.ts";
import { MarkdownHooksContext, type MarkdownHooks } from "./markdown-hooks.ts";

interface MarkdownViewProps extends MarkdownHooks {
  content: string;
  settings?: AppSettings;
}

/** A Markdown text, also one that is still being written. */
export function MarkdownView({
  content,
  onOpenWebUrl,
  onOpenLocalFile,
  renderMarkdownDocCard,
  renderInlineMediaLink,
  holdsPictures,
  onToggleTask,
  drawToken,
  drawDiagram,
}: MarkdownViewProps) {
  const [markdown] = useState(() => new GrowingMarkdown());
  const groups = useMemo(() => groupBlocks(markdown.parse(content)), [markdown, content]);
  const [firstContent] = useState(content);
  // A chat opens at its end: what is far above that follows when the end is on screen.
  const isWhole = useDeferredValue(true, false);
  const hooks = useMemo(
    () => ({
      onOpenWebUrl, onOpenLocalFile, renderMarkdownDocCard, renderInlineMediaLink, holdsPictures, onToggleTask, drawToken, drawDiagram,
    }),
    [onOpenWebUrl, onOpenLocalFile, renderMarkdownDocCard, renderInlineMediaLink, holdsPictures, onToggleTask, drawToken, drawDiagram],
  );
  return (
    <MarkdownHooksContext value={hooks}>
      <div className="flex min-w-0 flex-col gap-3 text-chat *:first:*:first:mt-0">
        {groups.map((blocks, index) => {
          const isAtEnd = index >= groups.length - 2;
          // The last but one as well: its height is known only a picture after it was finished.
          const isGrowing = isAtEnd && content !== firstContent;
          return <BlockGroup key={index} blocks={blocks} isDrawn={isWhole || isAtEnd} isGrowing={isGrowing} />;
        })}
      </div>
    </MarkdownHooksContext>
  );
}
