import { MarkdownView } from "../../chat/markdown/MarkdownView.tsx";
import { openWebLink } from "../../chat/media/web-link-opener.ts";

/** What a reviewer wrote. Pictures in it load only on a click. */
export function ReviewerText({ markdown }: { markdown: string }) {
  return <MarkdownView content={markdown} holdsPictures onOpenWebUrl={openWebLink} />;
}
