import { createContext, type MouseEvent, type ReactNode } from "react";
import type { InlineToken } from "./inline-tokens.ts";

/** What a screen makes of the parts of a Markdown text. */
export interface MarkdownHooks {
  /** Without it, links open in a new window. */
  onOpenWebUrl?: (address: string, event: MouseEvent) => void;
  /** Without it, the studio's editor opens the file. */
  onOpenLocalFile?: (path: string, line?: number) => void;
  renderMarkdownDocCard?: (address: string, label: string) => ReactNode;
  /** Gives nothing for an address that is no media. Before a picture stands no link that names it. */
  renderInlineMediaLink?: (address: string, label: string, isPicture?: boolean) => ReactNode;
  /** Of a text that didn't come about in the chat on screen: its pictures ask each time before they load. */
  holdsPictures?: boolean;
  /** Lets the owner tick the tasks; gets the task's line, counted from 0, and ends when the text has changed. */
  onToggleTask?: (line: number) => Promise<unknown>;
  /** Gives nothing for what is drawn as everywhere. */
  drawToken?: (token: InlineToken) => ReactNode;
  drawDiagram?: (code: string) => ReactNode;
}

export const MarkdownHooksContext = createContext<MarkdownHooks>({});
