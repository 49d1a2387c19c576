/*
 * Types the messages of a speech worker: `requestId` ties audio or an error to its request; status
 * has none.
 */
import type { Utterance } from "#common/voice/utterance.ts";

export interface KokoroWorkerRequest {
  requestId: number;
  utterance: Utterance;
}

export type KokoroWorkerMessage =
  /** While the model loads. */
  | { type: "status"; kokoroProgress: number }
  | { type: "audio"; requestId: number; wavBuffer: ArrayBuffer }
  | { type: "error"; requestId: number; message: string };
