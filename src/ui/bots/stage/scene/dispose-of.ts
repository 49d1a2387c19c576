import type { BufferGeometry, Material, Object3D } from "three";

/** Frees what the graphics processor holds for all parts of an object. */
export function disposeOf(object: Object3D): void {
  object.traverse((part) => {
    const { geometry, material } = part as { geometry?: BufferGeometry; material?: Material };
    geometry?.dispose();
    material?.dispose();
  });
}
