import type { DetailedHTMLProps, HTMLAttributes } from "react";
import type { DockedViewEvent } from "#common/operations/docked-view-operations.ts";
import type { FittedPage } from "./fit-page.ts";

type FromHost = {
  [Type in DockedViewEvent["type"]]: Omit<Extract<DockedViewEvent, { type: Type }>, "type" | "webContentsId">;
};

/** The name of each event of the element → its `detail`. */
export interface DockedWebviewEvents extends FromHost {
  /** From now on `getWebContentsId` answers. Comes again, with another id, when the host was restarted. */
  "did-attach": { webContentsId: number };
  "page-title-updated": { title: string };
  /** The files that the owner has dropped didn't get to the page. */
  "drop-failed": { error: string };
  /** The page closed itself or was closed in the host: whatever held it, such as a tab, can go. */
  close: null;
}

/** The input that `sendInputEvent` takes, in page pixels. */
export type PageInputEvent =
  | { type: "mouseEnter" | "mouseMove"; x: number; y: number }
  | { type: "mouseDown" | "mouseUp"; x: number; y: number; button?: "left" | "middle" | "right"; clickCount?: number }
  | { type: "mouseWheel"; x: number; y: number; deltaX: number; deltaY: number }
  /** Keys such as "Enter" or, with modifiers, "a". A plain character is typed by "char" alone. */
  | { type: "keyDown" | "keyUp"; keyCode: string; modifiers?: readonly PageInputModifier[] }
  | { type: "char"; keyCode: string };
type PageInputModifier = "shift" | "control" | "alt" | "meta";

/**
 * `<docked-webview src="…" partition="persist:…" allowpopups>`: a real browser page that lives in the host.
 *
 * It opens once it is in the document and has a size, and closes soon after it was taken out; moving it is fine.
 * `src` is only the address it opens with: later ones go through `loadURL`. With `adopt="<webContentsId>"` it
 * shows a page that exists already, such as a pop-up. A page that can't be seen (opacity 0 counts) runs on
 * without sending pictures.
 *
 * Keys go to the page as to a frame, and F6 leaves it. A shortcut of the studio that shall work here too has to
 * listen in the capture phase and prevent the default.
 */
export interface DockedWebviewElement extends HTMLElement {
  /** The page's own size, and how much smaller the element shows it. Places in the page are told and taken in its own pixels. */
  readonly fittedPage: Readonly<FittedPage>;
  getURL(): string;
  getTitle(): string;
  isLoading(): boolean;
  canGoBack(): boolean;
  canGoForward(): boolean;
  /** Throws before "did-attach". */
  getWebContentsId(): number;
  /** Why there is no page any more, such as after a crash; null while there is one, or will be. */
  readonly endReason: string | null;

  /** Rejects when the address can't be loaded. */
  loadURL(url: string): Promise<void>;
  reload(): Promise<void>;
  stop(): Promise<void>;
  goBack(): Promise<void>;
  goForward(): Promise<void>;

  /** Runs in the page's own world. Rejects when the script throws, and after 30 seconds where no other time is given. */
  executeJavaScript(code: string, userGesture?: boolean, timeoutMs?: number): Promise<unknown>;
  /** Runs in a world that sees the document, but nothing of the page's own scripts. It lasts until the page changes. */
  executeJavaScriptInIsolatedWorld(world: 777, sources: readonly { code: string }[]): Promise<unknown>;
  capturePage(format?: "png" | "jpeg"): Promise<{ toDataURL(): string }>;
  sendInputEvent(event: PageInputEvent): void;

  /** Answers the dialog that the last "dialog" event told of. */
  answerDialog(accept: boolean, promptText?: string): Promise<void>;
  /** Lets it stand until it is answered. */
  keepDialog(): Promise<void>;
  /** Answers the last "file-chooser" event; no files cancel it. */
  chooseFiles(files: readonly File[]): Promise<void>;
  /** Types a text into the page, as pasting does. */
  insertText(text: string): void;

  addEventListener<Type extends keyof DockedWebviewEvents>(
    type: Type,
    listener: (event: CustomEvent<DockedWebviewEvents[Type]>) => void,
    options?: boolean | AddEventListenerOptions,
  ): void;
  addEventListener(
    type: string,
    listener: EventListenerOrEventListenerObject,
    options?: boolean | AddEventListenerOptions,
  ): void;
}

/** `onstate`, `ondid-navigate` and so on: React listens to them by itself. */
type EventAttributes = {
  [Type in keyof DockedWebviewEvents as `on${Type}`]?: (event: CustomEvent<DockedWebviewEvents[Type]>) => void;
};

interface DockedWebviewAttributes extends HTMLAttributes<DockedWebviewElement>, EventAttributes {
  src?: string;
  partition?: string;
  allowpopups?: boolean;
  adopt?: number;
  /** Its page was open before: nobody has just asked for the address. */
  opensanew?: boolean | undefined;
}

declare module "react" {
  namespace JSX {
    interface IntrinsicElements {
      "docked-webview": DetailedHTMLProps<DockedWebviewAttributes, DockedWebviewElement>;
    }
  }
}
