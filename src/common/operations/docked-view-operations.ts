import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

/**
 * Docked views: real browser pages that live in the host and are shown in `<docked-webview>`.
 * A view is named by its `webContentsId`: positive, never used twice while the host runs.
 */

/** A name that survives a restart, with its own cookies, storage and browser profile. */
export const persistentPartitionPattern = /^persist:[a-z0-9_-]{1,100}$/;

const viewSchema = z.object({ webContentsId: z.number().int().positive() });
const captureSchema = viewSchema.extend({ format: z.enum(["png", "jpeg"]).optional() });
const sizeShape = { width: z.number().int().min(1).max(8192), height: z.number().int().min(1).max(8192) };

/** `opensAnew`: its page was open before, and nobody has just asked for the address. */
const openSchema = z.object({ partition: z.string().max(120), url: z.string(), allowPopups: z.boolean(), opensAnew: z.boolean().optional(), ...sizeShape });
/** `density`: how many points of the owner's screen there are for one pixel of the page; below 1 where it is shown smaller. */
const showSchema = viewSchema.extend({ visible: z.boolean(), ...sizeShape, density: z.number().min(0.1).max(8) });
const pictureDrawnSchema = viewSchema.extend({ picture: z.number() });
const loadSchema = viewSchema.extend({ url: z.string() });
const historySchema = viewSchema.extend({ step: z.enum(["back", "forward", "reload", "stop"]) });

const modifiersSchema = z.object({ shift: z.boolean(), control: z.boolean(), alt: z.boolean(), meta: z.boolean() });
const buttonSchema = z.enum(["none", "left", "middle", "right", "back", "forward"]);

/** What the owner does by hand, in page pixels. */
export const inputEventSchema = z.discriminatedUnion("type", [
  z.object({
    type: z.enum(["mouseDown", "mouseUp", "mouseMove"]),
    x: z.number(), y: z.number(),
    button: buttonSchema, heldButtons: z.number().int(), clickCount: z.number().int(),
    modifiers: modifiersSchema,
  }),
  z.object({
    type: z.literal("wheel"),
    x: z.number(), y: z.number(), deltaX: z.number(), deltaY: z.number(),
    modifiers: modifiersSchema,
  }),
  z.object({
    type: z.enum(["keyDown", "keyUp"]),
    key: z.string(), code: z.string(), keyCode: z.number().int(), location: z.number().int(), isRepeat: z.boolean(),
    modifiers: modifiersSchema,
  }),
  /** Text under composition by an input method; the last one of a composition is inserted. */
  z.object({ type: z.literal("composition"), text: z.string(), isFinal: z.boolean() }),
  /** Text from the owner's clipboard or from a key that gives more than a character. */
  z.object({ type: z.literal("insertText"), text: z.string() }),
]);
/** `isMade`: the owner hasn't done it himself. */
const inputSchema = viewSchema.extend({ event: inputEventSchema, isMade: z.boolean().optional() });

const runScriptSchema = viewSchema.extend({
  script: z.string(),
  /** "agent" is an isolated world: it sees the document, but nothing that the page's own scripts define. */
  world: z.enum(["agent", "page"]),
  hasUserGesture: z.boolean().optional(),
  timeoutMs: z.number().positive().optional(),
});
const dialogAnswerSchema = viewSchema.extend({ accept: z.boolean(), promptText: z.string().optional() });
const filesSchema = viewSchema.extend({
  files: z.array(z.object({ name: z.string(), base64: z.string() })),
});
const droppedFilesSchema = filesSchema.extend({ x: z.number(), y: z.number() });

type DockedViewRequest = z.infer<typeof viewSchema>;
export type OpenDockedView = z.infer<typeof openSchema>;
export type ShowDockedView = z.infer<typeof showSchema>;
export type ViewInputEvent = z.infer<typeof inputEventSchema>;
export type ViewModifiers = z.infer<typeof modifiersSchema>;
export type RunViewScript = z.infer<typeof runScriptSchema>;
type DialogAnswer = z.infer<typeof dialogAnswerSchema>;
export type ChosenFiles = z.infer<typeof filesSchema>;
export type DroppedFiles = z.infer<typeof droppedFilesSchema>;

/** What a page can be asked about without waiting: the element keeps the newest one. */
export interface DockedViewState {
  url: string;
  title: string;
  isLoading: boolean;
  canGoBack: boolean;
  canGoForward: boolean;
}

/** Why a script gave nothing: another document has taken the place of its own. */
export const pageLeftError = "The page was left before the script finished.";

/** `result` is missing when the script gave nothing, and null when it gave null. */
export type ScriptReply =
  | { ok: true; result?: unknown }
  | { ok: false; error: string; timedOut?: boolean };

export interface DownloadProgress {
  /** Tells downloads of the same name apart. */
  downloadId: string;
  name: string;
  state: "started" | "running" | "completed" | "canceled";
  /** Where the file lies, once it is complete; "" before. */
  path: string;
  receivedBytes: number;
  /** 0 while the server hasn't said it. */
  totalBytes: number;
}

/** What an event tells of already stands in the "state" that came before it. */
export type DockedViewEvent = { webContentsId: number } & (
  | { type: "state"; state: DockedViewState }
  | { type: "did-start-loading" | "did-stop-loading" }
  /** `hasCrashed`: nobody has closed it. */
  | { type: "destroyed"; hasCrashed?: boolean }
  | { type: "did-navigate"; url: string }
  | { type: "did-navigate-in-page"; url: string }
  /** Only of the page itself, not of its frames; a load that another one replaced has not failed. */
  | { type: "did-fail-load"; url: string; error: string }
  /** `source` is the script's address, "" when unknown; lines count from 1. */
  | { type: "console-message"; level: "debug" | "info" | "warning" | "error"; message: string; source: string; line: number }
  /** The page waits until the dialog is answered; the host answers it by itself after a while. */
  | { type: "dialog"; kind: "alert" | "confirm" | "prompt" | "beforeunload"; message: string; defaultText: string }
  | { type: "dialog-closed" }
  /** The page opened a window. It exists already and waits to be adopted by an element. */
  | { type: "popup"; popupId: number; url: string; partition: string }
  | { type: "file-chooser"; allowsMultiple: boolean }
  | ({ type: "download" } & DownloadProgress)
  | { type: "context-menu"; x: number; y: number; linkUrl: string; selectedText: string; isEditable: boolean }
  /** The owner pressed the keys that search a page, and it has no search of its own for them. */
  | { type: "find" }
  | { type: "copied"; text: string }
  | { type: "cursor"; cursor: string }
  /** A site may know the owner from now on. `hasTyped`: somebody has typed a password there. */
  | { type: "signed-in"; url: string; hasTyped: boolean }
);

export interface DockedViewOperations {
  /** Whether docked views can work here, and if not, in one sentence what to do. Always offered. */
  dockedViewStatus(): Promise<{ available: boolean; hint: string }>;
  dockedViewOpen(request: OpenDockedView): Promise<Outcome<{ webContentsId: number }>>;
  /** Makes an existing view (a pop-up, or one from before a lost connection) this window's own. */
  dockedViewAdopt(request: DockedViewRequest): Promise<Outcome<{ state: DockedViewState }>>;
  /** Sets the page's size and whether pictures of it are sent. Before the first call none are. */
  dockedViewShow(request: ShowDockedView): Promise<Outcome>;
  /** The host runs at most two pictures ahead of the one that was drawn last. */
  dockedViewPictureDrawn(request: z.infer<typeof pictureDrawnSchema>): Promise<void>;
  /** Answers once the navigation has been committed or has failed. */
  dockedViewLoad(request: z.infer<typeof loadSchema>): Promise<Outcome>;
  dockedViewHistory(request: z.infer<typeof historySchema>): Promise<Outcome>;
  dockedViewInput(request: z.infer<typeof inputSchema>): Promise<void>;
  dockedViewRunScript(request: RunViewScript): Promise<ScriptReply>;
  /** Without a format, a PNG. A JPEG takes half the time. */
  dockedViewCapture(request: z.infer<typeof captureSchema>): Promise<Outcome<{ dataUrl: string }>>;
  dockedViewAnswerDialog(request: DialogAnswer): Promise<void>;
  /** Somebody knows of the dialog and will answer it: the host leaves him the time. */
  dockedViewKeepDialog(request: DockedViewRequest): Promise<void>;
  dockedViewChooseFiles(request: ChosenFiles): Promise<Outcome>;
  /** Lets go of files over this place of the page, as if they were dragged there. */
  dockedViewDropFiles(request: DroppedFiles): Promise<Outcome>;
  /** Closes the view. */
  nativeReleaseDetachedWebview(webContentsId: number): Promise<void>;
}

export const dockedViewArguments: ArgumentSchemas<DockedViewOperations> = {
  dockedViewStatus: z.tuple([]),
  dockedViewOpen: z.tuple([openSchema]),
  dockedViewAdopt: z.tuple([viewSchema]),
  dockedViewShow: z.tuple([showSchema]),
  dockedViewPictureDrawn: z.tuple([pictureDrawnSchema]),
  dockedViewLoad: z.tuple([loadSchema]),
  dockedViewHistory: z.tuple([historySchema]),
  dockedViewInput: z.tuple([inputSchema]),
  dockedViewRunScript: z.tuple([runScriptSchema]),
  dockedViewCapture: z.tuple([captureSchema]),
  dockedViewAnswerDialog: z.tuple([dialogAnswerSchema]),
  dockedViewKeepDialog: z.tuple([viewSchema]),
  dockedViewChooseFiles: z.tuple([filesSchema]),
  dockedViewDropFiles: z.tuple([droppedFilesSchema]),
  nativeReleaseDetachedWebview: z.tuple([z.number().int().positive()]),
};

/**
 * Pictures travel as binary messages: a header, then a JPEG.
 * Header, big endian: web-contents id and picture number (32 bits each), page width and height (32-bit floats), when the page
 * looked so (a 64-bit float, by a clock that nobody sets), and 1 for a still with all that the owner's screen can show (32 bits).
 */
export const pictureHeaderBytes = 28;
