/*
 * Shows a critique as Markdown without its think blocks; as long as nothing but those or blank
 * space has come in, a waiting line stands there instead.
 */
import { stripThinkBlocks } from "#conversation/protocol/display-text.ts";
import { MarkdownView } from "../../chat/markdown/MarkdownView.tsx";
import { openWebLink } from "../../chat/media/web-link-opener.ts";

/** What a reviewer wrote, also while he still writes. */
export function CritiqueView({ markdown }: { markdown: string }) {
  const text = stripThinkBlocks(markdown).trim();
  if (!text) return <p className="text-faint">Waiting for critique tokens...</p>;
  return <MarkdownView content={text} holdsPictures onOpenWebUrl={openWebLink} />;
}
