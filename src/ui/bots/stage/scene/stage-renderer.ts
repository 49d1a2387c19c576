import { Color, WebGLRenderer, type Camera, type Scene } from "three";
import { stageContext } from "./stage-context.ts";

let renderer: WebGLRenderer | undefined;

/** Draws the scene into a stage's own canvas, before the colour of the window. */
export function drawStage(scene: Scene, camera: Camera, target: CanvasRenderingContext2D): void {
  renderer ??= createRenderer();
  const { width, height } = target.canvas;
  const { domElement } = renderer;
  // Stages of several sizes take turns, and a new size costs more than a picture.
  if (domElement.width < width || domElement.height < height) {
    renderer.setSize(Math.max(domElement.width, width), Math.max(domElement.height, height), false);
  }
  renderer.setViewport(0, 0, width, height);
  renderer.setScissor(0, 0, width, height);
  renderer.render(scene, camera);
  target.drawImage(domElement, 0, domElement.height - height, width, height, 0, 0, width, height);
}

function createRenderer(): WebGLRenderer {
  const context = stageContext();
  if (!context) throw new Error("Nothing can be drawn in 3D here.");
  const made = new WebGLRenderer({ canvas: context.canvas, context });
  const setUp = () => {
    made.setScissorTest(true);
    made.setClearColor(new Color(getComputedStyle(document.documentElement).getPropertyValue("--color-window")));
  };
  setUp();
  // A graphics card that was gone, as while the computer slept, knows nothing of it any more.
  made.domElement.addEventListener("webglcontextrestored", setUp);
  return made;
}
