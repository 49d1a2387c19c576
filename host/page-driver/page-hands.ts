import type { Outcome } from "#common/operations/operation-types.ts";
import type { RunViewScript, ScriptReply, ViewInputEvent } from "#common/operations/docked-view-operations.ts";
import type { TrustedInput } from "#common/operations/page-driver-operations.ts";
import type { DrawnPage } from "./drawn-page.ts";
import type { FocusedField } from "./focused-field.ts";
import type { SendingHold } from "./sending/sending-hold.ts";

type WithoutView<Request> = Omit<Request, "webContentsId">;

export type PictureFormat = "png" | "jpeg";

/** What a page tells by itself, through a script of ours in its isolated world. */
export type PageReport =
  | { type: "title"; title: string }
  | { type: "address"; url: string }
  | { type: "find" }
  | { type: "copied"; text: string }
  | { type: "cursor"; cursor: string }
  | { type: "signed-in"; url: string; hasTyped: boolean }
  | { type: "context-menu"; x: number; y: number; linkUrl: string; selectedText: string; isEditable: boolean };

/** Everything that can be done in one page of a docked view. Nothing here throws. */
export interface PageHands {
  /** `way` leads into a frame: see `PageFrames`. */
  runScript(request: WithoutView<RunViewScript>, way?: readonly number[]): Promise<ScriptReply>;
  /** Passes on what the owner does by hand, or with `isMade` what the agent does. Never waits for an earlier event's answer. */
  dispatch(event: ViewInputEvent, isMade?: boolean): void;
  /**
   * The agent's click or typing, at a person's pace. A second one waits until the first is over.
   * `checkBeforeKey` runs before every key; the typing ends when it rejects.
   */
  perform(
    input: WithoutView<TrustedInput>,
    checkBeforeKey?: () => Promise<void>,
  ): Promise<{ ok: boolean; error?: string; cancelled?: boolean }>;
  /** Where keys go now, in whichever frame; null when no field has them. Rejects when the page can't tell. */
  focusedField(): Promise<FocusedField | null>;
  /** Stops what `perform` does and what waits for it; answers whether there was anything to stop. */
  cancelInput(): boolean;
  /** Ends with the next `cancelInput`: for what has to be fetched before `perform` can begin. */
  inputSignal(): AbortSignal;
  waitNetworkIdle(timeoutMs: number, quietWindowMs: number): Promise<{ idle: boolean }>;
  /** Holds back what the page sends until it is judged. */
  readonly sending: SendingHold;
  /** What the page says while it waits to turn into another one, and runs no script. "" for any other. */
  readonly saidLeaving: string;
  /** When the owner has last pressed something in a window of his own browser; 0 for never, and for docked views. */
  readonly ownerWorkedAt: number;
  readonly drawn: DrawnPage;
  capture(format?: PictureFormat): Promise<Outcome<{ dataUrl: string }>>;
  onReport(listener: (report: PageReport) => void): () => void;
}
