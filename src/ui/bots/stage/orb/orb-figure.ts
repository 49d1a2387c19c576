/*
 * Builds a three.js group from a shaded sphere, three fixed rings, a few stars and a ring of
 * points that follows the voice. One `view` object links the parts: dragging changes its angles,
 * `step` adds the spin and copies the angles to the group, and `paintOver` projects the centre
 * through it to place a 2D glint. The pixel fields of `view` hold only placeholders until
 * `placeOn` measures the canvas, so it runs before each use of them.
 */
import {
  AdditiveBlending, BufferAttribute, BufferGeometry, Group, LineBasicMaterial, LineLoop, Mesh, MeshBasicMaterial, ShaderMaterial, SphereGeometry, TorusGeometry,
} from "three";
import { disposeOf } from "../scene/dispose-of.ts";
import { buildStarfieldLayer } from "../scene/starfield.ts";
import type { StageFigure } from "../scene/stage-layer.ts";
import { framing, orbRayHit, projectOrbPoint, type OrbView } from "./orb-geometry.ts";
import { drawStarGlint } from "./star-glint.ts";

const halfHeight = 1.75;
const crimson = "#ef4444";
const gold = "#fde68a";
const ringPoints = 96;

/**
 * `rim` is 0 where the surface faces the camera and 1 at the outline.
 */
const vertexShader = `
varying float rim;
void main() {
  vec4 seen = modelViewMatrix * vec4(position, 1.0);
  rim = 1.0 - abs(dot(normalize(normalMatrix * normal), normalize(-seen.xyz)));
  gl_Position = projectionMatrix * seen;
}`;
/**
 * The high power keeps the red at the edge: a rim of 0.5 leaves about 9 percent. Without a voice,
 * 45 percent of the glow remains.
 */
const fragmentShader = `
varying float rim;
uniform float drive;
void main() {
  gl_FragColor = vec4(vec3(0.008) + vec3(0.86, 0.06, 0.06) * pow(rim, 3.5) * (0.45 + 0.55 * drive), 1.0);
  #include <colorspace_fragment>
}`;

/** A dark sphere with a star at its core and rings that the voice moves. The owner can turn it. */
export function createOrb(canvas: HTMLCanvasElement): StageFigure {
  const object = new Group();
  // Applies the spin first, then the tilt, then the roll, as `projectOrbPoint` does. Another order
  // would part the drawn orb from the projected one.
  object.rotation.order = "ZXY";
  // The material holds this same object, so a value written in `step` reaches the shader.
  const uniforms = { drive: { value: 0 } };
  object.add(new Mesh(new SphereGeometry(1, 48, 32), new ShaderMaterial({ uniforms, vertexShader, fragmentShader })));
  for (const { radius, color, turn } of [
    { radius: 1.18, color: crimson, turn: [1.2, 0.5] }, { radius: 1.3, color: gold, turn: [1.9, -0.4] }, { radius: 1.42, color: gold, turn: [1.45, 0.1] },
  ] as const) {
    const ring = new Mesh(new TorusGeometry(radius, 0.009, 6, 96), new MeshBasicMaterial({ color }));
    ring.rotation.set(turn[0], turn[1], 0);
    object.add(ring);
  }
  buildStarfieldLayer(object, { count: 60, depthZ: 0, spread: 1.6, size: 0.03, opacity: 0.7, color: "#fef3c7", seedOffset: 0 });
  const voiceRing = createVoiceRing();
  object.add(voiceRing.line);

  const view: OrbView = { spinAngle: 0, camTiltX: 0.25, camRollZ: -0.1, cx: 0, cy: 0, spherePxR: 1 };
  const endTurning = letTurn(canvas, view, () => placeOn(canvas, view));

  return {
    object,
    halfHeight,
    step({ dtSec, timeSec, isStill, voice }) {
      // Turns by 0.2 radians a second in silence and by 0.8 at an rms of 1. A still stage skips
      // this, but still takes over angles changed by dragging.
      if (!isStill) view.spinAngle += dtSec * (0.2 + 0.6 * voice.rms);
      object.rotation.set(view.camTiltX, view.spinAngle, view.camRollZ);
      uniforms.drive.value = voice.spineDrive;
      voiceRing.bend(voice.wave, timeSec);
    },
    isAtRest: () => true,
    paintOver(context, { voice }) {
      placeOn(canvas, view);
      const { sx, sy } = projectOrbPoint(0, 0, 0, view);
      const radius = view.spherePxR;
      drawStarGlint(context, {
        x: sx, y: sy, across: radius * (0.55 + 0.5 * voice.rms), upright: radius * (0.5 + 0.4 * voice.rms), diagonal: 0.2 * radius,
        coreRadius: Math.max(1.1, 0.06 * radius), alpha: 0.95,
      });
    },
    dispose() {
      endTurning();
      disposeOf(object);
    },
  };
}

function placeOn({ width, height }: HTMLCanvasElement, view: OrbView): void {
  view.cx = width / 2;
  view.cy = height / 2;
  // The shorter side shows 3.5 units: 700 pixels give a radius of 194.
  view.spherePxR = (framing * Math.min(width, height)) / (2 * halfHeight);
}

function createVoiceRing() {
  const places = new BufferAttribute(new Float32Array(3 * ringPoints), 3);
  const line = new LineLoop(
    new BufferGeometry().setAttribute("position", places),
    new LineBasicMaterial({ color: gold, transparent: true, opacity: 0.8, blending: AdditiveBlending }),
  );
  // three.js keeps the bounding sphere it has once computed, while `bend` goes on moving the
  // points. Culling by an outdated sphere could hide the ring.
  line.frustumCulled = false;
  return {
    line,
    bend(wave: readonly number[], timeSec: number): void {
      for (let index = 0; index < ringPoints; index += 1) {
        const angle = (2 * Math.PI * index) / ringPoints;
        // Eight crests run round the ring. A wave with fewer than 96 values repeats; an empty one
        // gives `undefined`, and so a flat ring.
        const lift = 0.35 * (wave[index % wave.length] ?? 0) * Math.sin(8 * angle + 4 * timeSec);
        places.setXYZ(index, 1.08 * Math.cos(angle), lift, 1.08 * Math.sin(angle));
      }
      places.needsUpdate = true;
    },
  };
}

/** Dragging the sphere turns it. */
function letTurn(canvas: HTMLCanvasElement, view: OrbView, place: () => void): () => void {
  // One abort removes both listeners.
  const end = new AbortController();
  const { signal } = end;
  canvas.addEventListener("pointerdown", (event) => {
    place();
    // Pointer offsets are in CSS pixels, but `view` is in canvas pixels.
    const scale = canvas.width / canvas.clientWidth;
    if (event.button !== 0 || !orbRayHit({ ...view, sx: event.offsetX * scale, sy: event.offsetY * scale }).hit) return;
    // The capture also marks the drag: `pointermove` ignores pointers without it, such as those
    // pressed beside the sphere.
    canvas.setPointerCapture(event.pointerId);
  }, { signal });
  canvas.addEventListener("pointermove", (event) => {
    if (!canvas.hasPointerCapture(event.pointerId)) return;
    const radius = view.spherePxR / (canvas.width / canvas.clientWidth);
    // Moving by one radius turns the orb by one radian; the tilt stops at one radian either way.
    view.spinAngle += event.movementX / radius;
    view.camTiltX = Math.max(-1, Math.min(1, view.camTiltX + event.movementY / radius));
  }, { signal });
  return () => end.abort();
}
