import { createContext, type MouseEvent, type ReactNode } from "react";

/** What a screen makes of the links in a Markdown text. */
export interface MarkdownHooks {
  /** Without it, links open in a new window. */
  onOpenWebUrl?: (address: string, event: MouseEvent) => void;
  /** Without it, the studio's editor opens the file. */
  onOpenLocalFile?: (path: string, line?: number) => void;
  renderMarkdownDocCard?: (address: string, label: string) => ReactNode;
  /** Gives nothing for an address that is no media. */
  renderInlineMediaLink?: (address: string, label: string) => ReactNode;
}

export const MarkdownHooksContext = createContext<MarkdownHooks>({});
