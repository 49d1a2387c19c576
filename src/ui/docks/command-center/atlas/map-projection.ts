import type { SpherePoint } from "#workbench/atlas/sphere-point.ts";

export interface MapSize {
  width: number;
  height: number;
}

interface Spot {
  /** From the middle, in pixels; `y` grows downwards. */
  x: number;
  y: number;
  /** 1 for what stands in front, 0 for what stands behind the ball. */
  nearness: number;
}

const ringCard = { width: 144, height: 48 };
const crowdedCard = { width: 116, height: 30 };

const pitch = 0.42;
/** Of the heights that places have on the ball. */
const highestPlace = 0.42;
const margin = 8;
const widest = 380;

export interface MapLayout {
  /** The cards stand around the ball side by side. Otherwise they take its whole height, and those in front cover others. */
  isRing: boolean;
  card: MapSize;
  /** How far the cards stand from the middle. */
  reach: { x: number; y: number };
  ballRadius: number;
}

export function layOutMap(count: number, { width, height }: MapSize): MapLayout {
  const reachWith = (card: MapSize, highest: (x: number) => number) => {
    const x = Math.max(0, Math.min(widest, (width - card.width) / 2 - margin));
    return { x, y: Math.max(0, Math.min((height - card.height) / 2 - margin, highest(x))) };
  };
  const inRing = { ...ringCard, width: Math.min(ringCard.width, 0.3 * width) };
  const ring = reachWith(inRing, (x) => Math.max(1.2 * x, 2 * inRing.height));
  const isRing = count < 3 || 2 * Math.sin(Math.PI / count) * ring.x >= 0.98 * inRing.width;
  const card = isRing ? inRing : crowdedCard;
  const reach = isRing ? ring : reachWith(card, () => widest);
  return { isRing, card, reach, ballRadius: Math.min(reach.x * 0.62, Math.max(0, reach.y - card.height) * 0.72) };
}

/** Where the card of a place stands, the ball being turned by an angle. */
export function cardSpot(point: SpherePoint, turn: number, { isRing, reach }: MapLayout): Spot {
  const angle = angleOf(point) + turn;
  const x = Math.sin(angle) * reach.x;
  const nearness = (Math.cos(angle) + 1) / 2;
  const ring = Math.cos(angle) * reach.y;
  return { x, y: isRing ? ring : 0.3 * ring - (0.7 * reach.y * point.y) / highestPlace, nearness };
}

export function angleOf({ x, z }: SpherePoint): number {
  return Math.atan2(x, z);
}

/** A point of the ball as it is seen from somewhat above. */
export function ballSpot({ x, y, z }: SpherePoint, turn: number, radius: number): Spot {
  const across = x * Math.cos(turn) + z * Math.sin(turn);
  const near = z * Math.cos(turn) - x * Math.sin(turn);
  return {
    x: across * radius,
    y: (near * Math.sin(pitch) - y * Math.cos(pitch)) * radius,
    nearness: (near * Math.cos(pitch) + y * Math.sin(pitch) + 1) / 2,
  };
}

const [meridians, parallels, steps] = [12, [-0.75, -0.4, 0, 0.4, 0.75], 36];

/** The lines of the ball's net that can be seen, as an SVG path. */
export function ballNet(turn: number, radius: number): string {
  const around = Array.from({ length: steps + 1 }, (_, index) => (2 * Math.PI * index) / steps);
  const lines: SpherePoint[][] = [
    ...Array.from({ length: meridians / 2 }, (_, index) => (2 * Math.PI * index) / meridians).map((longitude) =>
      around.map((angle) => ({ x: Math.cos(angle) * Math.sin(longitude), y: Math.sin(angle), z: Math.cos(angle) * Math.cos(longitude) }))),
    ...parallels.map((y) => around.map((angle) => ({ x: Math.sin(angle) * Math.sqrt(1 - y * y), y, z: Math.cos(angle) * Math.sqrt(1 - y * y) }))),
  ];
  return lines.map((line) => {
    let isDrawing = false;
    return line.map((point) => {
      const spot = ballSpot(point, turn, radius);
      const command = isDrawing ? "L" : "M";
      isDrawing = spot.nearness >= 0.5;
      return isDrawing ? `${command}${spot.x.toFixed(1)} ${spot.y.toFixed(1)}` : "";
    }).join("");
  }).join("");
}
