/*
 * Builds one cloud of points in which each particle has two homes, one in the nebula and one in a
 * face, and lets the shader blend between them. The buffers are filled once; after that, step
 * changes only a few uniforms per picture. The coalesce uniform is also the memory of the figure:
 * each step reads the last value, moves it on and writes it back.
 */
import { AdditiveBlending, BufferAttribute, BufferGeometry, Points, ShaderMaterial } from "three";
import { disposeOf } from "../scene/dispose-of.ts";
import type { StageFigure } from "../scene/stage-layer.ts";
import { stepNebulaCoalesce } from "./nebula-coalesce.ts";
import { buildNebulaParticleLayout } from "./nebula-layout.ts";

/**
 * The seed staggers the particles: one with seed 0 is in the face at a coalesce of 0.71, while one
 * near 1 sets out only at 0.29 and arrives at 1. Lips are found by their place in the face, so a
 * layout that moves the mouth has to change that box, too. Of them, seeds under 0.6 go down with
 * the voice and the others slightly up.
 */
const vertexShader = `
uniform float coalesce, time, spin, drive, pointSize;
attribute vec3 facePos, tint;
attribute float seed;
varying vec4 light;

vec3 inCloud() {
  float c = cos(spin), s = sin(spin);
  float depth = position.z / 0.75;
  vec3 turned = 0.85 * vec3(position.x * c + depth * s, position.y, 0.75 * (depth * c - position.x * s));
  // It is a disc, which would be seen from its edge.
  const float tilt = 1.05;
  // The near half looks larger, so the middle lies a little higher.
  return vec3(turned.x, 0.18 + turned.y * cos(tilt) - turned.z * sin(tilt), turned.y * sin(tilt) + turned.z * cos(tilt));
}

vec3 inFace() {
  vec3 place = facePos;
  bool isLip = abs(place.x) < 0.15 && abs(place.y + 0.25) < 0.03 && place.z > 0.47;
  if (isLip) place.y += drive * (seed < 0.6 ? -0.12 : 0.04);
  float turn = 0.2 * sin(0.6 * time);
  return vec3(place.x * cos(turn) + place.z * sin(turn), place.y, place.z * cos(turn) - place.x * sin(turn));
}

void main() {
  float own = smoothstep(0.0, 1.0, clamp(1.4 * coalesce - 0.4 * seed, 0.0, 1.0));
  vec3 face = inFace();
  vec4 seen = modelViewMatrix * vec4(mix(inCloud(), face, own), 1.0);
  gl_Position = projectionMatrix * seen;
  gl_PointSize = pointSize * (0.5 + seed) / -seen.z;
  float twinkle = 0.75 + 0.25 * sin(time * (1.0 + seed) + 40.0 * seed);
  float isFront = mix(1.0, smoothstep(-1.3, 0.5, face.z), own);
  // Warm in the middle, cold at the rim.
  vec3 glow = mix(vec3(1.3, 0.85, 0.5), vec3(0.4, 0.6, 1.3), min(1.0, length(position.xz) / 1.6));
  light = vec4(tint * mix(glow, vec3(1.0), own), twinkle * isFront * mix(0.55, 0.45 + 0.35 * drive, own));
}`;

const fragmentShader = `
varying vec4 light;
void main() {
  float far = length(2.0 * gl_PointCoord - 1.0);
  gl_FragColor = vec4(light.rgb, light.a * smoothstep(1.0, 0.1, far));
  #include <colorspace_fragment>
}`;

/** The assistant: a cloud of particles that gathers into a face while it speaks. */
export function createNebula(particleCount: number): StageFigure {
  const { nebulaPos, facePos, colors } = buildNebulaParticleLayout(particleCount);
  // Steps of 0.618 give 0, 0.618, 0.236, 0.854 and so on: evenly spread for any count, and the
  // same each time.
  const seeds = Float32Array.from({ length: particleCount }, (_, index) => (index * 0.618_034) % 1);
  const geometry = new BufferGeometry()
    .setAttribute("position", new BufferAttribute(nebulaPos, 3))
    .setAttribute("facePos", new BufferAttribute(facePos, 3))
    .setAttribute("tint", new BufferAttribute(colors, 3))
    .setAttribute("seed", new BufferAttribute(seeds, 1));
  const uniforms = { coalesce: { value: 0 }, time: { value: 0 }, spin: { value: 0 }, drive: { value: 0 }, pointSize: { value: 1 } };
  // Light is only added, so the order of the particles doesn't matter and they need neither
  // sorting nor depth.
  const material = new ShaderMaterial({ uniforms, vertexShader, fragmentShader, transparent: true, depthTest: false, depthWrite: false, blending: AdditiveBlending });
  const object = new Points(geometry, material);
  // The particles aren't where the geometry has them.
  object.frustumCulled = false;
  // Before the first word the silence is endless, so the cloud doesn't linger.
  let spokeAt = -Infinity;

  return {
    object,
    halfHeight: 1.3,
    step({ timeSec, dtSec, isSpeaking, voice, isBusy, isStill, heightPx }) {
      if (isSpeaking) spokeAt = timeSec;
      const { nextCoalesce } = stepNebulaCoalesce({
        isBotAudioActive: isSpeaking, msSinceLastSpeech: 1000 * (timeSec - spokeAt), currentCoalesce: uniforms.coalesce.value, dtSec,
      });
      // A still picture skips the way between and shows either the whole face or the whole cloud.
      uniforms.coalesce.value = isStill ? Number(isSpeaking) : nextCoalesce;
      uniforms.time.value = timeSec;
      // A full turn takes about 18 seconds when busy and 90 otherwise.
      uniforms.spin.value -= dtSec * (isBusy ? 0.35 : 0.07);
      uniforms.drive.value = voice.spineDrive;
      uniforms.pointSize.value = 0.055 * heightPx;
    },
    // The way back only approaches 0, so a limit decides. From the lingering 0.72 it takes about
    // 2.4 seconds.
    isAtRest: () => uniforms.coalesce.value <= 0.01,
    dispose: () => disposeOf(object),
  };
}
