/*
 * Builds what stands behind a stage's figure: a three.js object, a step that moves it for each
 * picture, and a dispose that frees it. The preset picks one of several builders, and the plain
 * one gets no layer at all. Starfields turn and brighten as objects, while the flat ones share one
 * plane and vertex shader and are moved, if at all, through uniforms that their step writes. A
 * custom image stays invisible until its texture has loaded and then asks for another picture,
 * because a stage at rest would not draw one by itself.
 */
import { Group, Mesh, MeshBasicMaterial, PlaneGeometry, ShaderMaterial, type Object3D } from "three";
import type { StageBackdropPreset } from "./stage-backdrop.ts";
import type { StageLayer, StageMoment } from "./stage-layer.ts";
import { disposeOf } from "./dispose-of.ts";
import { loadStageTexture } from "./stage-textures.ts";
import { buildStarfieldLayer } from "./starfield.ts";

/** All of them stand behind the figure. */
const farZ = -2.5;
/** More than a stage shows at that depth; the widest stands above the chat. */
const farHeight = 7;
/**
 * Step of the custom image divides by this width and by farHeight to undo the plane's own size, so
 * all three have to change together.
 */
const farWidth = 90;
/**
 * The height a custom image has to fill at farZ, in the scene's units.
 */
const seenHeight = 6;

interface Backdrop {
  object: Object3D;
  step?: (moment: StageMoment) => void;
}

const backdrops: Record<Exclude<StageBackdropPreset, "pure_matte_minimal">, (imageUrl: string, onReady: () => void) => Backdrop> = {
  orbital_starfield() {
    const object = new Group();
    // Depths are -2.5, -1.7 and -1.1. Seeds lie 1000 apart so that the fields differ from each
    // other.
    const fields = [
      { count: 260, depthZ: farZ, size: 0.035, opacity: 0.55, color: "#f8fafc" },
      { count: 90, depthZ: farZ + 0.8, size: 0.05, opacity: 0.6, color: "#fde68a" },
      { count: 50, depthZ: farZ + 1.4, size: 0.055, opacity: 0.5, color: "#38bdf8" },
    ].map((field, index) => buildStarfieldLayer(object, { ...field, spread: 5, seedOffset: 1000 * index }));
    return {
      object,
      step({ timeSec, voice, aspect }) {
        // Widens the field only on stages more than twice as wide as high: an aspect of 3 gives
        // 1.5, an aspect of 1 stays at 1.
        object.scale.x = Math.max(1, aspect / 2);
        fields.forEach(({ pts, pMat, baseOpacity }, index) => {
          // Nearer fields turn faster, at 0.006, 0.012 and 0.018 radians a second, which gives the
          // sky depth. The angle comes from the stage's own time, so a pause does not make it
          // jump.
          pts.rotation.z = timeSec * 0.006 * (index + 1);
          // Computed from the base each time, so loudness never adds up. With an rms of 0.5 the
          // first field goes from 0.55 to 0.715.
          pMat.opacity = baseOpacity * (1 + 0.6 * voice.rms);
        });
      },
    };
  },

  voice_dots() {
    // Sixteen values, as many as the wave array declared in dotsFragment. Change both together.
    const uniforms = { wave: { value: Array.from({ length: 16 }, () => 0) }, time: { value: 0 } };
    const object = plane(new ShaderMaterial({ uniforms, vertexShader: flatVertex, fragmentShader: dotsFragment, depthWrite: false }));
    return {
      object,
      step({ timeSec, voice }) {
        uniforms.wave.value = [...voice.wave];
        uniforms.time.value = timeSec;
      },
    };
  },

  tactical_hud() {
    const uniforms = { time: { value: 0 } };
    const object = plane(new ShaderMaterial({ uniforms, vertexShader: flatVertex, fragmentShader: horizonFragment, depthWrite: false }));
    return { object, step: ({ timeSec }) => void (uniforms.time.value = timeSec) };
  },

  // It neither moves nor listens, so it has no step, and createBackdrop fills in an empty one.
  obsidian_studio: () => ({ object: plane(new ShaderMaterial({ vertexShader: flatVertex, fragmentShader: studioFragment, depthWrite: false })) }),

  custom_image(imageUrl, onReady) {
    // Without a map this material would show as a plain white plane, so it stays hidden until the
    // image is there. With no URL it is never shown.
    const material = new MeshBasicMaterial({ depthWrite: false, visible: false });
    const object = plane(material);
    let shape = 1;
    if (imageUrl) {
      material.map = loadStageTexture(imageUrl, ({ image }) => {
        const { width, height } = image as HTMLImageElement;
        shape = width / height;
        material.visible = true;
        onReady();
      });
    }
    return {
      object,
      // It covers the stage, and keeps its shape.
      step({ aspect }) {
        // For an image of shape 1.5 on a stage of aspect 3, the height doubles to 12 and the width
        // becomes 18, which just covers. On an aspect of 1 the height stays 6, the width is 9, and
        // the sides are cut off.
        const height = seenHeight * Math.max(1, aspect / shape);
        object.scale.set((height * shape) / farWidth, height / farHeight, 1);
      },
    };
  },
};

/** Null for the plain one. `onReady` asks for another picture. */
export function createBackdrop(preset: StageBackdropPreset, imageUrl: string, onReady: () => void): StageLayer | null {
  if (preset === "pure_matte_minimal") return null;
  const { object, step = () => {} } = backdrops[preset](imageUrl, onReady);
  // Lower orders are drawn first among parts of the same kind, opaque or transparent. On a group
  // this holds for its children too.
  object.renderOrder = -1;
  return { object, step, dispose: () => disposeOf(object) };
}

function plane(material: ShaderMaterial | MeshBasicMaterial): Mesh {
  const mesh = new Mesh(new PlaneGeometry(farWidth, farHeight), material);
  mesh.position.z = farZ;
  mesh.renderOrder = -1;
  return mesh;
}

/**
 * Hands on the position before any scaling or camera, so the fragment shaders draw in the plane's
 * own units: -45 to 45 across and -3.5 to 3.5 up.
 */
const flatVertex = `
varying vec2 place;
void main() {
  place = position.xy;
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}`;

/**
 * Splits the plane into cells of 0.28 with one dot each. Columns mirror around the middle and
 * repeat every sixteen, so columns 3 and -3 both show wave[3]. At level 1 a dot's size is 0.39 in
 * row 0 and about 0.22 four rows away. The idle term keeps dots faintly visible in silence.
 */
const dotsFragment = `
varying vec2 place;
uniform float wave[16];
uniform float time;
void main() {
  const float gap = 0.28;
  vec2 cell = floor(place / gap);
  vec2 inside = fract(place / gap) - 0.5;
  float level = abs(wave[int(mod(abs(cell.x), 16.0))]);
  float size = 0.09 + 0.3 * level * exp(-0.05 * cell.y * cell.y);
  float dot = smoothstep(size, size - 0.06, length(inside));
  float idle = 0.14 + 0.05 * sin(0.5 * time + 0.4 * cell.x + 0.3 * cell.y);
  gl_FragColor = vec4(vec3(0.99, 0.78, 0.25) * dot * (idle + level), 1.0);
  #include <colorspace_fragment>
}`;

/** A floor of lines that reaches to the horizon. */
const horizonFragment = `
varying vec2 place;
uniform float time;
void main() {
  float below = -0.4 - place.y;
  float depth = 1.0 / max(0.02, below);
  vec2 ground = vec2(1.6 * place.x * depth, 3.0 * depth + 0.12 * time);
  vec2 line = abs(fract(ground) - 0.5) / fwidth(ground);
  float lines = 1.0 - smoothstep(0.4, 1.4, min(line.x, line.y));
  float floorLight = step(0.02, below) * lines * smoothstep(0.0, 1.5, below) * 0.5;
  float horizon = 0.12 * exp(-9.0 * abs(below));
  gl_FragColor = vec4(vec3(0.04, 0.51, 0.94) * (floorLight + horizon), 1.0);
  #include <colorspace_fragment>
}`;

/**
 * A lamp at the upper left falls to half its light about 2.1 units away, and a weaker glow lies
 * along y = -1.7. The small constant added at the end keeps the darkest parts just above black.
 */
const studioFragment = `
varying vec2 place;
void main() {
  float lamp = exp(-0.16 * dot(place - vec2(-0.8, 1.4), place - vec2(-0.8, 1.4)));
  float below = place.y + 1.7;
  float floorLight = 0.35 * exp(-1.8 * below * below - 0.1 * place.x * place.x);
  gl_FragColor = vec4(vec3(0.062, 0.058, 0.075) * (lamp + floorLight) + vec3(0.0016), 1.0);
  #include <colorspace_fragment>
}`;
