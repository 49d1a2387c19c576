/*
 * Runs one stage: it sets up a scene with a camera, an optional figure and an exchangeable
 * backdrop, and paints it into a 2D canvas. The budget from followStageBudget decides which
 * backdrop stands there and how fast pictures follow each other. Each picture steps the backdrop
 * and the figure with the same moment, paints them, and then decides whether another one is due.
 * Whatever needs a new picture goes through drawSoon, so at most one frame request is open at a
 * time. The functions share their state through the variables of playStage.
 */
import { PerspectiveCamera, Scene } from "three";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { createAudioEnvelope } from "../orb/audio-envelope.ts";
import { createNebula } from "../orb/nebula-figure.ts";
import { cameraDistance } from "../orb/orb-geometry.ts";
import { createOrb } from "../orb/orb-figure.ts";
import { wantsStillPicture } from "../still-picture.ts";
import { createBackdrop } from "./backdrop-layers.ts";
import type { StageRenderBudget } from "./render-budget.ts";
import { stageBackdropOf, type StageBackdropPreset } from "./stage-backdrop.ts";
import { followStageBudget, isLowSpecStage } from "./stage-conditions.ts";
import type { StageFigure, StageLayer } from "./stage-layer.ts";
import { drawStage } from "./stage-renderer.ts";

export interface Stage {
  stageId: string;
  botId: string;
  isPrimaryWindow: boolean;
  /** Missing where the bot's face stands before the stage. */
  figure?: "nebula" | "orb" | undefined;
  /**
   * A function, because it is asked anew for each picture. A change of work therefore needs no
   * restart of the stage.
   */
  isBusy: () => boolean;
}

const particles = { usual: 6000, lowSpec: 2500 };

/** Draws a stage into the canvas for as long as it stands there. Gives back what ends it. */
export function playStage(canvas: HTMLCanvasElement, { stageId, botId, isPrimaryWindow, figure: figureName, isBusy }: Stage): () => void {
  const context = canvas.getContext("2d");
  // A canvas gives null here when it already holds a context of another kind.
  if (!context) throw new Error("Nothing can be drawn here.");
  const scene = new Scene();
  const camera = new PerspectiveCamera();
  camera.position.z = cameraDistance;
  const followVoice = createAudioEnvelope();
  const figure = createFigure(figureName, canvas);
  if (figure) scene.add(figure.object);

  let backdrop: StageLayer | null = null;
  // The preset, with the URL added for a custom image. The empty start matches no preset, so the
  // first change always builds.
  let shownBackdrop = "";
  // Missing until followStageBudget tells the first one, and draw does nothing before that.
  let budget: StageRenderBudget | undefined;
  let wasSpeaking = false;
  let timeSec = 0;
  let drawnAt = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let request = 0;

  function changeBackdrop(preset: StageBackdropPreset): void {
    const { imageUrl } = stageBackdropOf(botId);
    // With the URL in the key, a new image under the same preset still rebuilds the layer.
    const wanted = preset === "custom_image" ? preset + imageUrl : preset;
    if (wanted === shownBackdrop) return;
    shownBackdrop = wanted;
    if (backdrop) scene.remove(backdrop.object);
    // Frees the old layer before its replacement is built, so graphics memory does not grow with
    // each change.
    backdrop?.dispose();
    // drawSoon serves as onReady, so even a paused stage shows the image once it has loaded.
    backdrop = createBackdrop(preset, imageUrl, drawSoon);
    if (backdrop) scene.add(backdrop.object);
    drawSoon();
  }

  function draw(now: number): void {
    // Cleared first, since drawSoon asks for no new frame while this is set.
    request = 0;
    // A canvas without width ends the loop here. The ResizeObserver starts it again when there is
    // a size.
    if (!context || !budget || canvas.clientWidth === 0) return;
    if (!hasItsSize()) takeSize();
    // It goes on where it stood.
    const dtSec = Math.min(0.1, (now - drawnAt) / 1000);
    // After a pause of five seconds the step is still at most 0.1 s, so movement neither jumps nor
    // catches up.
    drawnAt = now;
    timeSec += dtSec;
    const { isSpeaking } = botVoiceEngine.getStatus();
    const voice = followVoice(isSpeaking, isSpeaking ? botVoiceEngine.getBotOutputAudioFeatures() : null, timeSec);
    const moment = { timeSec, dtSec, isSpeaking, voice, isBusy: isBusy(), isStill: wantsStillPicture(), heightPx: canvas.height, aspect: camera.aspect };
    backdrop?.step(moment);
    figure?.step(moment);
    drawStage(scene, camera, context);
    // Has to come after drawStage, as it paints on the same 2D context, over the finished picture.
    figure?.paintOver?.(context, moment);
    drawNext(budget);
  }

  function drawNext({ pauseToStaticFrame, targetFpsCap }: StageRenderBudget): void {
    const isEmpty = !figure && !backdrop;
    // Ends the loop when nothing can change. A paused stage draws on until its figure has come to
    // rest, and having no figure counts as rest.
    if (isEmpty || wantsStillPicture() || (pauseToStaticFrame && (figure?.isAtRest() ?? true))) return;
    // The other pace waits about 30 ms before asking for a frame. A cap of 0 takes it too, while a
    // figure is still settling.
    if (targetFpsCap === 60) drawSoon();
    // The picture comes with the screen's next one.
    else timer = setTimeout(drawSoon, 1000 / 24 - 12);
  }

  function drawSoon(): void {
    clearTimeout(timer);
    // Keeps an open request instead of adding one, so many calls between two frames cost a single
    // picture.
    request ||= requestAnimationFrame(draw);
  }

  function sizeOnScreen(): [width: number, height: number] {
    // Caps the pixels: 400 by 300 at a device ratio of 3 becomes 800 by 600, and a weak machine
    // gets 400 by 300.
    const scale = isLowSpecStage() ? 1 : Math.min(2, devicePixelRatio);
    return [Math.round(canvas.clientWidth * scale), Math.round(canvas.clientHeight * scale)];
  }

  function hasItsSize(): boolean {
    const [width, height] = sizeOnScreen();
    return canvas.width === width && canvas.height === height;
  }

  function takeSize(): void {
    // Setting the size wipes the canvas, so this is done only from draw, right before the new
    // picture.
    [canvas.width, canvas.height] = sizeOnScreen();
    camera.aspect = canvas.width / canvas.height;
    // On narrow stages the view grows so that the sides are not cut: 1.4 at an aspect of 0.5
    // becomes 2.8, which leaves 1.4 to either side.
    const halfHeight = (figure?.halfHeight ?? 1.4) / Math.min(1, camera.aspect);
    // The camera wants the full vertical angle in degrees, hence twice the arctangent times 180 /
    // π.
    camera.fov = (360 / Math.PI) * Math.atan(halfHeight / cameraDistance);
    camera.updateProjectionMatrix();
  }

  const sizes = new ResizeObserver(() => hasItsSize() || drawSoon());
  sizes.observe(canvas);
  const ends = [
    followStageBudget({ element: canvas.parentElement ?? canvas, stageId, isPrimaryWindow, getPreset: () => stageBackdropOf(botId).preset }, (next) => {
      const { isSpeaking } = botVoiceEngine.getStatus();
      // Budgets arrive far more often than they change. Only a new reason, pace or state of speech
      // wakes the loop; a new backdrop asks for its own picture.
      const isNews = next.reason !== budget?.reason || next.targetFpsCap !== budget.targetFpsCap || isSpeaking !== wasSpeaking;
      budget = next;
      wasSpeaking = isSpeaking;
      // A hidden document's budget asks for the plain backdrop. Skipping it keeps the present
      // layer, which would otherwise be freed and built again on return.
      if (!document.hidden) changeBackdrop(next.effectivePreset);
      if (isNews) drawSoon();
    }),
    () => sizes.disconnect(),
  ];
  return () => {
    // The followers stop first, so that none can ask for another frame after the open one is
    // cancelled.
    for (const end of ends) end();
    clearTimeout(timer);
    cancelAnimationFrame(request);
    backdrop?.dispose();
    figure?.dispose();
  };
}

function createFigure(name: Stage["figure"], canvas: HTMLCanvasElement): StageFigure | null {
  // Decided once, when the stage starts. A machine that turns weak later keeps its particle count
  // until the stage is built anew.
  if (name === "nebula") return createNebula(isLowSpecStage() ? particles.lowSpec : particles.usual);
  return name === "orb" ? createOrb(canvas) : null;
}
