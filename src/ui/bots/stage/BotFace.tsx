/*
 * Draws a bot's face, small in a list or large on the stage, where the owner can also correct its
 * points. The pictures and points come from useFace, useGaze turns the layer that holds the
 * picture, and MovingFace chooses the frame that suits the moment. A dragged point changes the
 * local face at once and reaches the bot manager when the drag is committed. MovingFace is keyed
 * by the neutral picture, so another face starts on a fresh canvas instead of keeping the last
 * picture of the one before.
 */
import { Suspense, useState, useSyncExternalStore, type ComponentProps } from "react";
import { resolveFaceDisplayMode, portraitOf, type FaceDisplayMode, type FacedBot } from "#bots/faces/face-choice.ts";
import { isPlatformBot } from "#bots/manager/platform-studio.ts";
import type { FaceBundle } from "#common/bots/face-bundle.ts";
import { usualPoints } from "#common/bots/usual-points.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { classes } from "../../kit/classes.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { lazyPart } from "../../kit/lazy-part.ts";
import { laterBotManager } from "../later-bot-manager.ts";
import { activeExpression, restingExpression } from "./active-expression.ts";
import { initialsOf } from "./bot-sign.ts";
import { CachedFaceFrameCanvas } from "./CachedFaceFrameCanvas.tsx";
import { closeUp, moveLandmark, pictureOf, type Landmark } from "./face-points.ts";
import { useFace } from "./use-face.ts";
import { useGaze } from "./use-gaze.ts";

/**
 * Loaded when a face on the stage first needs it, so that lists of small faces do without it.
 */
const FaceControls = lazyPart(() => import("./FaceControls.tsx").then((module) => module.FaceControls));

/**
 * The id is left out because botId carries it; the component puts the two together again for
 * useFace.
 */
export interface BotFaceProps extends Omit<FacedBot, "id"> {
  botId: string;
  botName: string;
  /** A small round one in a list, or one that the owner looks at. */
  size?: "sm" | "stage";
  /**
   * Width and height in pixels. Without it a stage face has 320 and a small one 36.
   */
  customSizePx?: number;
  /** It answers in the chat on screen: it blinks, and its mouth moves with the voice. */
  isActiveBot?: boolean;
  hasUnreadAlert?: boolean | undefined;
  alertReason?: string | undefined;
  onToggleDisplayMode?: (mode: FaceDisplayMode) => void;
}

/** A bot's face. Its pictures tell what it does; the name stands beside it. */
export function BotFace({
  botId, botName, size = "sm", customSizePx = size === "stage" ? 320 : 36, isActiveBot = false, hasUnreadAlert, alertReason, onToggleDisplayMode, ...look
}: BotFaceProps) {
  const isStage = size === "stage";
  // From 56 pixels on, a face outside the stage counts as large too: it follows the gaze and isn't
  // cropped to a close-up. The usual 36 stay below that.
  const isLarge = isStage || customSizePx >= 56;
  const [face, setFace] = useFace({ id: botId, ...look }, isLarge);
  const portrait = portraitOf(look);
  // The choice is kept with the portrait it was made for. Once the bot has another portrait it no
  // longer matches, and the calibration decides again, without an effect to reset it.
  const [adjusted, setAdjusted] = useState<{ portrait: string; isOpen: boolean } | null>(null);
  // Where nobody has found the eyes, the owner is asked.
  const isAdjusting = adjusted?.portrait === portrait ? adjusted.isOpen : isStage && face.calibration?.gazeConfidenceLow === true;
  // The picture has to hold still while the owner places points on it.
  const turned = useGaze({ isTurning: isLarge && !isAdjusting, isActiveBot });
  const mode = resolveFaceDisplayMode(look.avatarDisplayMode, portrait !== "");

  // Runs for each move of a handle, but saves only the last one. The built-in faces have no
  // portrait, and so nothing to move.
  function applyCalibrationDrag(landmark: Landmark, x: number, y: number, commit: boolean): void {
    if (!portrait) return;
    // A portrait without points of its own starts from the usual ones, so moving one landmark
    // still gives a whole calibration.
    const calibration = moveLandmark(face.calibration ?? usualPoints, landmark, x, y);
    // An explicit choice keeps the handles open even if the moved points no longer count as
    // uncertain, which would otherwise close them in the middle of a drag.
    setAdjusted({ portrait, isOpen: true });
    setFace({ ...face, neutral: portrait, calibration });
    if (commit) void laterBotManager.use((manager) => manager.moveFacePoints(botId, portrait, calibration));
  }

  return (
    <span className="group relative block shrink-0" style={{ width: customSizePx, height: customSizePx }}>
      <span
        className={classes(
          "absolute inset-0 overflow-hidden border bg-raised",
          isStage ? "rounded-dialog" : "rounded-full",
          isActiveBot ? "border-accent/70" : "border-line-strong",
        )}
      >
        <span ref={turned} className="absolute inset-0 transition-transform duration-200 ease-out">
          <MovingFace
            key={face.neutral}
            botId={botId}
            face={face}
            isMoving={isActiveBot && !isAdjusting}
            sizePx={customSizePx}
            styleTransform={isLarge ? undefined : closeUp(face)}
            fallback={<span aria-hidden className={classes("absolute inset-0 grid place-items-center font-semibold", isStage ? "text-heading" : "text-label")}>{initialsOf(botName)}</span>}
          />
        </span>
      </span>
      {hasUnreadAlert && (
        <span data-tone="waiting" title={alertReason} className="absolute -top-0.5 -right-0.5 size-2.5 rounded-full border-2 border-pane bg-tone" />
      )}
      {isStage && (
        <Suspense>
          <FaceControls
            calibration={portrait ? face.calibration ?? usualPoints : undefined}
            isAdjusting={isAdjusting}
            onAdjust={(isOpen) => setAdjusted({ portrait, isOpen })}
            onMove={applyCalibrationDrag}
            mode={mode}
            // A portrait is always shown as one.
            onToggleDisplayMode={portrait ? undefined : onToggleDisplayMode}
          />
        </Suspense>
      )}
    </span>
  );
}

/**
 * The source is left out because MovingFace works it out from the face and the current frame.
 */
interface MovingFaceProps extends Omit<ComponentProps<typeof CachedFaceFrameCanvas>, "src"> {
  botId: string;
  face: FaceBundle;
  isMoving: boolean;
}

/** Apart from the rest, which would be drawn anew with each word. */
function MovingFace({ botId, face, isMoving, ...canvas }: MovingFaceProps) {
  // The window has one voice, which a coding program may have borrowed.
  const isOthersVoice = useSyncExternalStore(botVoiceEngine.subscribe, () =>
    botVoiceEngine.getStatus().isSpeaking && isPlatformBot(botVoiceEngine.activeBotId) !== isPlatformBot(botId));
  // The voice is another's when it speaks for a platform bot and this is none, or the other way
  // round. The face then rests, so that its mouth doesn't move to words that aren't its own.
  const frame = useServiceState(isMoving && !isOthersVoice ? activeExpression : restingExpression);
  return <CachedFaceFrameCanvas src={pictureOf(face, frame)} {...canvas} />;
}
