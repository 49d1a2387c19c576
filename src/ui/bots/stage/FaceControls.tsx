/*
 * Lays handles for eyes, nose and mouth over a large face and offers the buttons that go with it.
 * It keeps no state: the parent says whether points are being adjusted and gets each move and
 * click back. While adjusting, the buttons stay visible, so that the way to finish is always in
 * sight.
 */
import { Check, Crosshair, Images } from "lucide-react";
import type { FaceDisplayMode } from "#bots/faces/face-choice.ts";
import type { FaceCalibration } from "#common/bots/face-bundle.ts";
import { classes } from "../../kit/classes.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import type { Landmark } from "./face-points.ts";
import { LandmarkHandle } from "./LandmarkHandle.tsx";

interface FaceControlsProps {
  /** Missing for the studio's own faces, whose points are right. */
  calibration: FaceCalibration | undefined;
  isAdjusting: boolean;
  onAdjust: (isAdjusting: boolean) => void;
  /**
   * Passes on the handle's place as shares of the picture, counted from the upper left, with
   * commit set on the last move.
   */
  onMove: (landmark: Landmark, x: number, y: number, commit: boolean) => void;
  /**
   * Decides the label of the first button and which mode a click asks for: the character mode
   * leads to the portrait, and any other leads to the character.
   */
  mode: FaceDisplayMode;
  /**
   * Undefined leaves the button out.
   */
  onToggleDisplayMode: ((mode: FaceDisplayMode) => void) | undefined;
}

/** What the owner can do with a large face. The buttons show while he is at it. */
export function FaceControls({ calibration, isAdjusting, onAdjust, onMove, mode, onToggleDisplayMode }: FaceControlsProps) {
  // Handles need both points and the adjusting mode; otherwise the list is empty and the picture
  // stays bare.
  const places = calibration && isAdjusting ? placesOf(calibration) : [];
  return (
    <>
      {places.map(({ landmark, label, x, y }) => (
        <LandmarkHandle key={landmark} label={label} x={x} y={y} onMove={(toX, toY, commit) => onMove(landmark, toX, toY, commit)} />
      ))}
      <span
        className={classes(
          "absolute right-2 bottom-2 flex gap-1 rounded-control bg-pane/80 transition-opacity pointer-coarse:opacity-100",
          !isAdjusting && "opacity-0 group-focus-within:opacity-100 group-hover:opacity-100",
        )}
      >
        {onToggleDisplayMode && (
          <IconButton
            icon={Images}
            size="small"
            label={mode === "anime_live2d" ? "Show as a portrait" : "Show as a character"}
            onClick={() => onToggleDisplayMode(mode === "anime_live2d" ? "nano_expression_atlas" : "anime_live2d")}
          />
        )}
        {calibration && (
          <IconButton
            icon={isAdjusting ? Check : Crosshair}
            size="small"
            isPressed={isAdjusting}
            label={isAdjusting ? "Eyes and mouth are right" : "Show where eyes and mouth are"}
            onClick={() => onAdjust(!isAdjusting)}
          />
        )}
      </span>
    </>
  );
}

/** In shares of the picture from its upper left corner. */
function placesOf({ leftSocket, rightSocket, noseBridgeY, mouthCenterX, mouthCenterY }: FaceCalibration) {
  // The calibration counts height from the lower edge, while the handles are placed from the top,
  // so each y is turned over: 0.6 becomes 0.4. The nose has a height but no x of its own and
  // stands midway between the sockets: 0.35 and 0.65 give 0.5.
  return [
    { landmark: "leftEye", label: "Left eye", x: leftSocket[0], y: 1 - leftSocket[1] },
    { landmark: "rightEye", label: "Right eye", x: rightSocket[0], y: 1 - rightSocket[1] },
    { landmark: "nose", label: "Bridge of the nose", x: (leftSocket[0] + rightSocket[0]) / 2, y: 1 - noseBridgeY },
    { landmark: "mouth", label: "Mouth", x: mouthCenterX, y: 1 - mouthCenterY },
  ] satisfies { landmark: Landmark; label: string; x: number; y: number }[];
}
