/*
 * Fills three flat arrays, three numbers to a particle, that share one index, so a particle's
 * cloud place, face place and colour stay matched. Every particle gets a place on a spiral arm.
 * The first 70 percent then get a random place on the head, and the rest are laid out by index
 * along two shoulder rows. The cloud and the head draw from one seeded generator in turn, so
 * adding, removing or reordering a draw changes the particles after it.
 */
import { Color } from "three";

/**
 * Shared by all particles. `lerp` changes the colour that it is called on, hence the `clone()`
 * before each mix.
 */
const white = new Color("#F8FAFC");
const gold = new Color("#FDE68A");
const sky = new Color("#38BDF8");
const indigo = new Color("#6366F1");

type Place = [x: number, y: number, z: number];
type Random = () => number;

/** Three numbers for each particle: its place in the cloud, its place in the face, and its colour. The same on every run. */
export function buildNebulaParticleLayout(count: number) {
  const nebulaPos = new Float32Array(3 * count);
  const facePos = new Float32Array(3 * count);
  const colors = new Float32Array(3 * count);
  const random = seededRandom(42197);
  const faceCount = Math.floor(0.7 * count);
  for (let index = 0; index < count; index += 1) {
    nebulaPos.set(placeInCloud(index % 3, random), 3 * index);
    // The shoulder index starts again at 0: of 1000 particles, number 700 is shoulder particle 0
    // of 300.
    const [place, color] = index < faceCount ? placeInFace(random) : placeOnShoulders(index - faceCount, index % 2, count - faceCount);
    facePos.set(place, 3 * index);
    color.toArray(colors, 3 * index);
  }
  return { nebulaPos, facePos, colors };
}

function seededRandom(seed: number): Random {
  let state = seed;
  return () => {
    // `Math.imul` keeps the low 32 bits of the product, and `>>> 0` makes the sum unsigned, so the
    // result is at least 0 and below 1.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

/** On one of three spiral arms. */
function placeInCloud(arm: number, random: Random): Place {
  // An exponent below 1 pushes particles outwards: a draw of 0.5 gives a radius of about 1.18, not
  // 0.98.
  const radius = 1.95 * random() ** 0.72;
  const angle = (arm * 2 * Math.PI) / 3 + 1.85 * radius + 0.7 * (random() - 0.5);
  const height = 0.85 * (random() - 0.5) * (1 - 0.25 * radius);
  return [radius * Math.cos(angle), height, 0.75 * radius * Math.sin(angle)];
}

function placeInFace(random: Random): [Place, Color] {
  const part = random();
  // The limits add up: 62 percent skin, 12 percent eyes and brows, 7 percent the strip below, 19
  // percent hair.
  if (part < 0.62) return onSkin(random);
  if (part < 0.74) return onEyeOrBrow(random);
  if (part < 0.81) {
    const across = 2 * (random() - 0.5);
    return [[0.14 * across, -0.26 + 0.018 * Math.cos(1.5 * across), 0.54 - 0.05 * Math.abs(across)], gold.clone().lerp(white, 0.35)];
  }
  return inHair(random);
}

function onSkin(random: Random): [Place, Color] {
  const yaw = 0.92 * Math.PI * (random() - 0.5);
  const pitch = 0.86 * Math.PI * (random() - 0.5);
  // Pitch reaches about 1.35 either way, so the width shrinks to about 0.62 at the bottom but only
  // 0.89 at the top.
  const narrowing = pitch < 0 ? 1 + 0.28 * pitch : 1 - 0.08 * pitch;
  const x = 0.68 * Math.sin(yaw) * Math.cos(pitch) * Math.max(0.45, narrowing);
  const y = 0.92 * Math.sin(pitch) + 0.05;
  const nose = 0.14 * Math.exp(-(x ** 2 / 0.015 + (y - 0.04) ** 2 / 0.07));
  const cheek = (middle: number) => Math.exp(-((x - middle) ** 2 / 0.03 + (y - 0.06) ** 2 / 0.03));
  const z = 0.52 * Math.cos(yaw) * Math.cos(pitch) + nose + 0.09 * (cheek(0.26) + cheek(-0.26));
  return [[x, y, z], white.clone().lerp(gold, 0.32 + 0.25 * random())];
}

function onEyeOrBrow(random: Random): [Place, Color] {
  const side = random() < 0.5 ? -1 : 1;
  const across = 2 * (random() - 0.5);
  const isBrow = random() < 0.35;
  const y = isBrow ? 0.29 + 0.03 * Math.cos(1.3 * across) : 0.17 + 0.02 * Math.cos(1.5 * across);
  return [[side * (0.23 + 0.085 * across), y, 0.52 - 0.05 * Math.abs(across)], (isBrow ? gold : sky).clone().lerp(white, 0.45)];
}

function inHair(random: Random): [Place, Color] {
  const side = random() < 0.5 ? -1 : 1;
  const length = random();
  const x = side * (0.52 + 0.85 * length) + 0.22 * (random() - 0.5);
  const y = 0.65 - 1.55 * length + 0.18 * (random() - 0.5);
  const z = -0.15 - 0.55 * length + 0.25 * (random() - 0.5);
  return [[x, y, z], indigo.clone().lerp(sky, 0.65 * length).lerp(gold, 0.25)];
}

function placeOnShoulders(index: number, row: number, count: number): [Place, Color] {
  // Runs from -π up to just below π: of 300 particles, number 150 stands at 0, the middle.
  const along = (2 * Math.PI * index) / Math.max(1, count) - Math.PI;
  const y = (row === 0 ? -0.78 : -0.92) + 0.12 * Math.sin(2.5 * along + row);
  return [[0.55 * along, y, 0.45 * Math.cos(1.8 * along) - 0.15], gold.clone().lerp(sky, row === 0 ? 0.2 : 0.55)];
}
