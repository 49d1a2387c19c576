import type { Object3D } from "three";
import type { AudioEnvelopeFrame } from "../orb/audio-envelope.ts";

/** What a stage tells all that stands on it before each picture. */
export interface StageMoment {
  timeSec: number;
  dtSec: number;
  isSpeaking: boolean;
  voice: AudioEnvelopeFrame;
  /** The assistant works on something. */
  isBusy: boolean;
  /** Nothing is to move by itself: what would get somewhere, is there at once. */
  isStill: boolean;
  /** Of the picture. */
  heightPx: number;
  /** How many times wider than high the picture is. */
  aspect: number;
}

export interface StageLayer {
  object: Object3D;
  step(moment: StageMoment): void;
  dispose(): void;
}

/** Who stands on the stage. */
export interface StageFigure extends StageLayer {
  /** From the middle of the picture to its upper edge, at the figure's depth. */
  halfHeight: number;
  /** False as long as it is on its way back from what it did while the bot spoke. */
  isAtRest(): boolean;
  /** Draws on the finished picture. */
  paintOver?(context: CanvasRenderingContext2D, moment: StageMoment): void;
}
