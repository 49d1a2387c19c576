import { useEffect, useRef, useState, type ReactNode } from "react";
import { webGlSafeMode } from "#platform/web-gl.ts";
import { classes } from "../../../kit/classes.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import type { Stage } from "./play-stage.ts";
import { isLowSpecStage } from "./stage-conditions.ts";
import { stageContext } from "./stage-context.ts";
import { startInTurn } from "./start-in-turn.ts";

interface AvatarStageProps extends Omit<Stage, "isBusy"> {
  isBusy?: boolean;
  /** Stands there where no 3D picture can be had. */
  flatFigure?: ReactNode;
  /** Stands before what is drawn. */
  children?: ReactNode;
}

type Drawing = "coming" | "here" | "impossible";

/** Fills the element around it with a bot's backdrop and, for some, the bot itself. */
export function AvatarStage({ stageId, botId, isPrimaryWindow, figure, isBusy = false, flatFigure, children }: AvatarStageProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const isBusyNow = useRef(isBusy);
  const isSafeMode = useServiceState(webGlSafeMode);
  const [drawing, setDrawing] = useState<Drawing>("coming");
  const [error, setError] = useState<unknown>();

  useEffect(() => void (isBusyNow.current = isBusy), [isBusy]);

  useEffect(() => {
    if (isSafeMode) return;
    let isWanted = true;
    let end = () => {};
    startInTurn(async () => {
      if (!isWanted) return;
      if (!stageContext()) return setDrawing("impossible");
      // Behind a face, such a machine draws nothing.
      if (!figure && isLowSpecStage()) return;
      try {
        const { playStage } = await import("./play-stage.ts");
        if (!isWanted || !canvas.current) return;
        end = playStage(canvas.current, { stageId, botId, isPrimaryWindow, figure, isBusy: () => isBusyNow.current });
        setDrawing("here");
      } catch (failure) {
        setError(failure);
      }
    });
    return () => {
      isWanted = false;
      end();
    };
  }, [isSafeMode, stageId, botId, isPrimaryWindow, figure]);

  // The pane's error boundary offers to go on without 3D.
  if (error) throw error;
  return (
    <>
      {isSafeMode || drawing === "impossible" ? (
        <span className="absolute inset-0 grid place-items-center">{flatFigure}</span>
      ) : (
        <canvas ref={canvas} data-stage aria-hidden className={classes("absolute inset-0 size-full transition-opacity duration-500", drawing === "coming" && "opacity-0")} />
      )}
      {children}
    </>
  );
}
