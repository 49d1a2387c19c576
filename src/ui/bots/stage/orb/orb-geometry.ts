/** The orb is a sphere of radius 1 around the origin; the camera looks at it from the front. */
export const cameraDistance = 3.6;
/** The orb's radius on screen stands for this length at the depth of its centre. */
export const framing = 0.97;

/** How the orb is turned, and where it stands on screen, in pixels. */
export interface OrbView {
  spinAngle: number;
  camTiltX: number;
  camRollZ: number;
  cx: number;
  cy: number;
  spherePxR: number;
}

/** `wz` is greater than 0 for what is on the side of the camera. */
export function projectOrbPoint(x: number, y: number, z: number, { cx, cy, spherePxR, spinAngle, camTiltX, camRollZ }: OrbView) {
  const [z1, x1] = rotate(z, x, spinAngle);
  const [y2, wz] = rotate(y, z1, camTiltX);
  const [x3, y3] = rotate(x1, y2, camRollZ);
  const scale = cameraDistance / Math.max(0.4, cameraDistance - wz) / framing;
  return { sx: cx + x3 * spherePxR * scale, sy: cy - y3 * spherePxR * scale, wz, scale };
}

/** The point of the orb under a point of the screen: `w…` as the camera sees it, `l…` on the orb itself, however it is turned. */
export function orbRayHit({ sx, sy, cx, cy, spherePxR, spinAngle, camTiltX, camRollZ }: OrbView & { sx: number; sy: number }) {
  const across = (framing * (sx - cx)) / Math.max(1, spherePxR);
  const up = (framing * (cy - sy)) / Math.max(1, spherePxR);
  const length = Math.hypot(across, up, cameraDistance);
  const half = -(cameraDistance ** 2) / length;
  const inside = half ** 2 - (cameraDistance ** 2 - 1);
  if (inside < 0) return { hit: false, wx: 0, wy: 0, wz: 1, lx: 0, ly: 0, lz: 1 };

  const steps = (-half - Math.sqrt(inside)) / length;
  const [wx, wy, wz] = [across * steps, up * steps, cameraDistance * (1 - steps)];
  const [x1, y2] = rotate(wx, wy, -camRollZ);
  const [ly, z1] = rotate(y2, wz, -camTiltX);
  const [lz, lx] = rotate(z1, x1, -spinAngle);
  return { hit: true, wx, wy, wz, lx, ly, lz };
}

function rotate(a: number, b: number, angle: number): [number, number] {
  return [a * Math.cos(angle) - b * Math.sin(angle), a * Math.sin(angle) + b * Math.cos(angle)];
}
