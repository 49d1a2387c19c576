/*
 * Splits a reply into segments and joins their HTML; media become plain links, titled by their
 * title, their source's name or "Media".
 */
import { markdownToHtml } from "../markdown/markdown-to-html.ts";
import { nameOfSource } from "../media/media-address.ts";
import { GrowingMessage } from "../media/message-segments.ts";

/** A reply as mail and office programs take it. */
export function messageToHtml(text: string): string {
  return new GrowingMessage().read(text)
    .map((segment) => markdownToHtml(segment.kind === "markdown" ? segment.text : `[${segment.title || nameOfSource(segment.src) || "Media"}](${segment.src})`))
    .join("");
}
