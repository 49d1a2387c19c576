/*
 * Adds one layer of glowing points to a parent and hands back its parts. Places are computed from
 * each star's number and the layer's offset, not from chance, so the same input gives the same
 * sky.
 */
import { AdditiveBlending, BufferAttribute, BufferGeometry, Points, PointsMaterial, type Object3D } from "three";

interface StarfieldLayer {
  count: number;
  depthZ: number;
  /** From the middle to the sides. */
  spread: number;
  size: number;
  opacity: number;
  color: string;
  /** Another one for each layer. */
  seedOffset: number;
}

export function buildStarfieldLayer(parent: Object3D, { count, depthZ, spread, size, opacity, color, seedOffset }: StarfieldLayer) {
  const places = new Float32Array(3 * count);
  for (let index = 0; index < count; index += 1) {
    // Without the 1, the first star of a layer with offset 0 would get sine 0 twice and sit in the
    // corner at -spread.
    const seed = index + 1 + seedOffset;
    // Seven thin sheets, from -0.15 to 0.15 around depthZ.
    const slice = ((index % 7) - 3) * 0.05;
    places.set([spread * scatter(Math.sin(seed * 12.9898) * 43_758.5453), spread * scatter(Math.sin(seed * 78.233) * 24_634.6345), depthZ + slice], 3 * index);
  }
  const pGeom = new BufferGeometry().setAttribute("position", new BufferAttribute(places, 3));
  const pMat = new PointsMaterial({ color, size, sizeAttenuation: true, transparent: true, opacity, depthWrite: false, blending: AdditiveBlending });
  const pts = new Points(pGeom, pMat);
  parent.add(pts);
  // baseOpacity stays as it was given, even when the material's opacity is changed later.
  return { pts, pGeom, pMat, baseOpacity: opacity };
}

/** -1 to 1, by what stands behind the point. */
function scatter(value: number): number {
  return 2 * (value - Math.floor(value)) - 1;
}
