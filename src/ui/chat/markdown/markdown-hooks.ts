import { createContext, type MouseEvent, type ReactNode } from "react";

/** What a screen makes of the links in a Markdown text. */
export interface MarkdownHooks {
  /** Without it, links open in a new window. */
  onOpenWebUrl?: (address: string, event: MouseEvent) => void;
  /** Without it, the studio's editor opens the file. */
  onOpenLocalFile?: (path: string, line?: number) => void;
  renderMarkdownDocCard?: (address: string, label: string) => ReactNode;
  /** Gives nothing for an address that is no media. Before a picture stands no link that names it. */
  renderInlineMediaLink?: (address: string, label: string, isPicture?: boolean) => ReactNode;
}

export const MarkdownHooksContext = createContext<MarkdownHooks>({});
