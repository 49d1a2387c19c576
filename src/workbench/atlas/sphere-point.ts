const heights = [0.34, -0.26, 0.08, -0.38, 0.42, -0.12, 0.22, -0.32];
const firstAngle = -0.35;

export interface SpherePoint {
  x: number;
  y: number;
  z: number;
}

/** The place of one of several things on a ball of radius 1; `z` points to who looks at it. */
export function spherePointForIndex(index: number, count: number): SpherePoint {
  if (count <= 1) return { x: 0.34, y: 0.24, z: 0.9091 };
  const y = heights[index % heights.length] ?? 0;
  const radius = Math.sqrt(Math.max(0.04, 1 - y * y));
  const angle = firstAngle + (2 * Math.PI * index) / count;
  const x = Math.sin(angle) * radius;
  const z = Math.cos(angle) * radius;
  const length = Math.hypot(x, y, z) || 1;
  return { x: rounded(x / length), y: rounded(y / length), z: rounded(z / length) };
}

function rounded(value: number): number {
  return Number(value.toFixed(4));
}
