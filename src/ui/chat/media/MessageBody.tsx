import type { AppSettings } from "#settings/app-settings.ts";
import { MarkdownView } from "../markdown/MarkdownView.tsx";
import { openWebLink } from "./web-link-opener.ts";

interface MessageBodyProps {
  content: string;
  settings: AppSettings;
}

/** The text of a reply with the media in it. */
export function MessageBody({ content, settings }: MessageBodyProps) {
  return <MarkdownView content={content} settings={settings} onOpenWebUrl={openWebLink} />;
}
