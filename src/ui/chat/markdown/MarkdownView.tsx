import { useMemo, useState } from "react";
import type { AppSettings } from "#settings/app-settings.ts";
import { BlockView } from "./BlockView.tsx";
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
}: MarkdownViewProps) {
  const [markdown] = useState(() => new GrowingMarkdown());
  const blocks = useMemo(() => markdown.parse(content), [markdown, content]);
  const hooks = useMemo(
    () => ({ onOpenWebUrl, onOpenLocalFile, renderMarkdownDocCard, renderInlineMediaLink }),
    [onOpenWebUrl, onOpenLocalFile, renderMarkdownDocCard, renderInlineMediaLink],
  );
  return (
    <MarkdownHooksContext value={hooks}>
      <div className="flex min-w-0 flex-col gap-3 text-chat">
        {blocks.map((block, index) => (
          // Blocks are known by their place: a reply grows at its end.
          <BlockView key={index} block={block} />
        ))}
      </div>
    </MarkdownHooksContext>
  );
}
